#include "net/frame.h"

#include "platform/error.h"

static constexpr size_t HeaderSize = 6;
static constexpr uint32_t MaxBody = 16 << 20;

static uint32_t byteAt(std::string_view bytes, size_t at) { return static_cast<uint8_t>(bytes[at]); }

std::string makeFrame(uint16_t id, std::string_view body) {
    const auto length = static_cast<uint32_t>(body.size());
    std::string frame;
    frame.reserve(HeaderSize + body.size());
    for (const int shift : {8, 0}) frame += static_cast<char>(id >> shift);
    for (const int shift : {24, 16, 8, 0}) frame += static_cast<char>(length >> shift);
    return frame.append(body);
}

std::optional<Frame> takeFrame(std::string_view& stream) {
    if (stream.size() < HeaderSize) return std::nullopt;
    const auto id = static_cast<uint16_t>(byteAt(stream, 0) << 8 | byteAt(stream, 1));
    const uint32_t length =
        byteAt(stream, 2) << 24 | byteAt(stream, 3) << 16 | byteAt(stream, 4) << 8 | byteAt(stream, 5);
    if (length > MaxBody)
        throw FormatError("message " + std::to_string(id) + " announces " + std::to_string(length) + " bytes");
    if (stream.size() - HeaderSize < length) return std::nullopt;
    const Frame frame{id, stream.substr(HeaderSize, length)};
    stream.remove_prefix(HeaderSize + length);
    return frame;
}

std::string FrameReader::read(std::string_view bytes) {
    std::string block = std::move(mRest.append(bytes));
    std::string_view left = block;
    try {
        while (takeFrame(left)) {}
    } catch (const FormatError&) {
        if (left.size() == block.size()) throw;
    }
    if (left.size() == block.size()) {  // nothing is whole: a large message grows where it is
        mRest = std::move(block);
        return {};
    }
    mRest = left;
    block.resize(block.size() - left.size());
    return block;
}
