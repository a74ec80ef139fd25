#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// The packets of the TCP stream, in both directions: a 16-bit message id, the 32-bit length of the body (both
// big-endian), and the body. There is nothing between two packets.

/// A received packet. `body` points into the memory of the stream.
struct Packet {
    uint16_t id = 0;
    std::string_view body;
};

struct PacketHeader {
    static constexpr size_t Size = 6;
    uint16_t id;
    uint32_t length;  ///< of the body, in bytes

    explicit PacketHeader(std::string_view bytes) {
        const auto at = [&](size_t i) { return static_cast<uint32_t>(static_cast<uint8_t>(bytes[i])); };
        id = static_cast<uint16_t>(at(0) << 8 | at(1));
        length = at(2) << 24 | at(3) << 16 | at(4) << 8 | at(5);
    }
};

std::string makePacket(uint16_t id, std::string_view body);

/// Removes the first packet from `stream` and returns it, or nothing if it is incomplete.
inline std::optional<Packet> takePacket(std::string_view& stream) {
    if (stream.size() < PacketHeader::Size) return std::nullopt;
    const PacketHeader header(stream);
    if (stream.size() - PacketHeader::Size < header.length) return std::nullopt;
    const Packet packet{header.id, {stream.data() + PacketHeader::Size, header.length}};
    stream.remove_prefix(PacketHeader::Size + header.length);
    return packet;
}

/// Complete packets, one after the other, with the memory that contains them.
struct PacketBlock {
    std::unique_ptr<char[]> memory;
    std::string_view bytes;  ///< in `memory`
};

/// Assembles packets from the parts of the stream that single reads return.
class PacketReader {
   public:
    static constexpr size_t ReadSize = 8192;
    char* readBuffer();  ///< for the next read, which may write up to `ReadSize` bytes
    /// Takes the `count` bytes of the last read and returns all packets that are complete now.
    PacketBlock extractPackets(size_t count);
    /// Throws a FormatError if the next packet has an impossible length. The rest of the stream is unusable then.
    void checkNextLength() const;

   private:
    std::string_view pendingBytes() const { return {mMemory.get(), mUsed}; }
    void moveToNewBuffer(std::string_view bytes, size_t size);
    std::unique_ptr<char[]> mMemory;
    size_t mSize = 0;
    size_t mUsed = 0;  // bytes in the buffer: an incomplete packet and what was just read
};
