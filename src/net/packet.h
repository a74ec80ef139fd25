#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// One message on the wire, in both directions: a 16-bit id and the 32-bit length of the body, both big-endian, then the
// body. Nothing stands between two messages.

struct Packet {
    uint16_t id = 0;
    std::string_view body;
};

struct PacketHeader {
    static constexpr size_t Size = 6;
    uint16_t id;
    uint32_t length;

    explicit PacketHeader(std::string_view bytes) {
        const auto at = [&](size_t i) { return static_cast<uint32_t>(static_cast<uint8_t>(bytes[i])); };
        id = static_cast<uint16_t>(at(0) << 8 | at(1));
        length = at(2) << 24 | at(3) << 16 | at(4) << 8 | at(5);
    }
};

std::string makePacket(uint16_t id, std::string_view body);

/// Cuts the first message off `stream`; nothing while it is not whole.
inline std::optional<Packet> takePacket(std::string_view& stream) {
    if (stream.size() < PacketHeader::Size) return std::nullopt;
    const PacketHeader header(stream);
    if (stream.size() - PacketHeader::Size < header.length) return std::nullopt;
    const Packet frame{header.id, {stream.data() + PacketHeader::Size, header.length}};
    stream.remove_prefix(PacketHeader::Size + header.length);
    return frame;
}

/// Whole messages, and the memory they lie in.
struct PacketBlock {
    std::unique_ptr<char[]> memory;
    std::string_view bytes;
};

/// Puts together what the reads have split.
class PacketReader {
   public:
    static constexpr size_t ReadSize = 8192;
    char* readBuffer();  ///< where the next read puts so many bytes or fewer
    /// So many have come. Gives all messages that are whole by now.
    PacketBlock extractPackets(size_t count);
    /// Throws a FormatError with id and length when the next message announces more than any message has: the stream is
    /// of no use from there on.
    void checkNextLength() const;

   private:
    std::string_view pendingBytes() const { return {mMemory.get(), mUsed}; }
    void moveToNewBuffer(std::string_view bytes, size_t size);  // in memory of this size
    std::unique_ptr<char[]> mMemory;
    size_t mSize = 0;
    size_t mUsed = 0;  // by an unfinished message, or what was just read
};
