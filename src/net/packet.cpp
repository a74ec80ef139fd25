#include "net/packet.h"

#include "platform/error.h"

std::string makePacket(uint16_t id, std::string_view body) {
    const auto length = static_cast<uint32_t>(body.size());
    std::string packet;
    packet.reserve(PacketHeader::Size + body.size());
    for (const int shift : {8, 0}) packet += static_cast<char>(id >> shift);
    for (const int shift : {24, 16, 8, 0}) packet += static_cast<char>(length >> shift);
    return packet.append(body);
}

static PacketBlock copyOf(std::string_view packets) {
    auto memory = std::make_unique_for_overwrite<char[]>(packets.size());
    std::ranges::copy(packets, memory.get());
    const char* start = memory.get();
    return {std::move(memory), {start, packets.size()}};
}

char* PacketReader::readBuffer() {
    if (mSize < mUsed + ReadSize) moveToNewBuffer(pendingBytes(), 2 * mUsed + ReadSize);
    return mMemory.get() + mUsed;
}

void PacketReader::moveToNewBuffer(std::string_view bytes, size_t size) {
    auto memory = std::make_unique_for_overwrite<char[]>(size);
    std::ranges::copy(bytes, memory.get());
    mMemory = std::move(memory);
    mSize = size;
    mUsed = bytes.size();
}

/// Large blocks take over the read buffer. Small ones are copied, because each would keep a whole buffer alive.
PacketBlock PacketReader::extractPackets(size_t count) {
    mUsed += count;
    std::string_view rest = pendingBytes();
    while (takePacket(rest)) {}
    const std::string_view complete = pendingBytes().substr(0, mUsed - rest.size());
    if (complete.empty()) return {};
    if (complete.size() < ReadSize / 4) {
        PacketBlock copy = copyOf(complete);
        std::ranges::copy(rest, mMemory.get());
        mUsed = rest.size();
        return copy;
    }
    std::unique_ptr<char[]> memory = std::move(mMemory);
    moveToNewBuffer(rest, rest.size() + ReadSize);
    return {std::move(memory), complete};
}

void PacketReader::checkNextLength() const {
    static constexpr uint32_t MaxBodySize = 16 << 20;  // bytes
    if (mUsed < PacketHeader::Size) return;
    const PacketHeader next(pendingBytes());
    if (next.length > MaxBodySize)
        throw FormatError("message " + std::to_string(next.id) + " is too long: " + std::to_string(next.length) + " bytes");
}
