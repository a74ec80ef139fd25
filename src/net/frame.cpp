#include "net/frame.h"

#include "platform/error.h"

std::string makeFrame(uint16_t id, std::string_view body) {
    const auto length = static_cast<uint32_t>(body.size());
    std::string frame;
    frame.reserve(FrameHeader::Size + body.size());
    for (const int shift : {8, 0}) frame += static_cast<char>(id >> shift);
    for (const int shift : {24, 16, 8, 0}) frame += static_cast<char>(length >> shift);
    return frame.append(body);
}

static Frames copyOf(std::string_view messages) {
    auto memory = std::make_unique_for_overwrite<char[]>(messages.size());
    std::ranges::copy(messages, memory.get());
    const char* at = memory.get();
    return {std::move(memory), {at, messages.size()}};
}

char* FrameReader::room() {
    if (mSize < mUsed + ReadSize) keep(unfinished(), 2 * mUsed + ReadSize);
    return mMemory.get() + mUsed;
}

void FrameReader::keep(std::string_view bytes, size_t size) {
    auto memory = std::make_unique_for_overwrite<char[]>(size);
    std::ranges::copy(bytes, memory.get());
    mMemory = std::move(memory);
    mSize = size;
    mUsed = bytes.size();
}

/// Many messages go on in the memory that they were read into. Few are copied, or a short answer would hold much of it.
Frames FrameReader::read(size_t count) {
    mUsed += count;
    std::string_view rest = unfinished();
    while (takeFrame(rest)) {}
    const std::string_view whole = unfinished().substr(0, mUsed - rest.size());
    if (whole.empty()) return {};
    if (whole.size() < ReadSize / 4) {
        Frames few = copyOf(whole);
        std::ranges::copy(rest, mMemory.get());
        mUsed = rest.size();
        return few;
    }
    std::unique_ptr<char[]> memory = std::move(mMemory);
    keep(rest, rest.size() + ReadSize);
    return {std::move(memory), whole};
}

void FrameReader::check() const {
    static constexpr uint32_t LongestBody = 16 << 20;
    if (mUsed < FrameHeader::Size) return;
    const FrameHeader next(unfinished());
    if (next.length > LongestBody)
        throw FormatError("message " + std::to_string(next.id) + " announces " + std::to_string(next.length) + " bytes");
}
