#include "net/frame.h"

#include "platform/error.h"

static constexpr size_t HeaderSize = 6;

static uint32_t readNumber(std::string_view bytes) {
    uint32_t number = 0;
    for (const char byte : bytes) number = number << 8 | static_cast<uint8_t>(byte);
    return number;
}

std::string makeFrame(uint16_t id, std::string_view body) {
    const auto length = static_cast<uint32_t>(body.size());
    std::string frame;
    frame.reserve(HeaderSize + body.size());
    for (const int shift : {8, 0}) frame += static_cast<char>(id >> shift);
    for (const int shift : {24, 16, 8, 0}) frame += static_cast<char>(length >> shift);
    return frame.append(body);
}

void FrameReader::read(std::string_view bytes,
                       const std::function<void(uint16_t id, std::string_view body)>& onMessage) {
    const bool continues = !mRest.empty();
    if (continues) bytes = mRest.append(bytes);
    while (bytes.size() >= HeaderSize) {
        const auto id = static_cast<uint16_t>(readNumber(bytes.substr(0, 2)));
        const uint32_t length = readNumber(bytes.substr(2, 4));
        if (length > MaxBody)
            throw FormatError("message " + std::to_string(id) + " announces " + std::to_string(length) + " bytes");
        if (bytes.size() - HeaderSize < length) break;
        onMessage(id, bytes.substr(HeaderSize, length));
        bytes.remove_prefix(HeaderSize + length);
    }
    if (continues)
        mRest.erase(0, mRest.size() - bytes.size());
    else
        mRest = bytes;
}
