#include "net/packet.h"

#include "platform/error.h"

std::string makePacket(uint16_t id, std::string_view body) {
    const auto length = static_cast<uint32_t>(body.size());
    std::string frame;
    frame.reserve(PacketHeader::Size + body.size());
    for (const int shift : {8, 0}) frame += static_cast<char>(id >> shift);
    for (const int shift : {24, 16, 8, 0}) frame += static_cast<char>(length >> shift);
    return frame.append(body);
}

static PacketBlock copyOf(std::string_view messages) {
    auto memory = std::make_unique_for_overwrite<char[]>(messages.size());
    std::ranges::copy(messages, memory.get());
    const char* at = memory.get();
    return {std::move(memory), {at, messages.size()}};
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

/// Many messages go on in the memory that they were read into. Few are copied, or a short answer would hold much of it.
PacketBlock PacketReader::extractPackets(size_t count) {
    mUsed += count;
    std::string_view rest = pendingBytes();
    while (takePacket(rest)) {}
    const std::string_view whole = pendingBytes().substr(0, mUsed - rest.size());
    if (whole.empty()) return {};
    if (whole.size() < ReadSize / 4) {
        PacketBlock few = copyOf(whole);
        std::ranges::copy(rest, mMemory.get());
        mUsed = rest.size();
        return few;
    }
    std::unique_ptr<char[]> memory = std::move(mMemory);
    moveToNewBuffer(rest, rest.size() + ReadSize);
    return {std::move(memory), whole};
}

void PacketReader::checkNextLength() const {
    static constexpr uint32_t MaxBodySize = 16 << 20;
    if (mUsed < PacketHeader::Size) return;
    const PacketHeader next(pendingBytes());
    if (next.length > MaxBodySize)
        throw FormatError("message " + std::to_string(next.id) + " announces " + std::to_string(next.length) + " bytes");
}
