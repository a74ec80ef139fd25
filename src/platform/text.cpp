#include "platform/text.h"

char32_t takeCharacter(std::string_view& text) {
    const auto first = static_cast<uint8_t>(text[0]);
    const size_t length = first < 0x80 ? 1 : first >= 0xF0 && first < 0xF5 ? 4 : first >= 0xE0 ? 3 : first >= 0xC2 ? 2 : 0;
    char32_t character = length == 1 ? first : first & (0x7F >> length);
    bool isValid = length > 0 && first < 0xF5 && length <= text.size();
    for (size_t i = 1; isValid && i < length; ++i) {
        const auto next = static_cast<uint8_t>(text[i]);
        isValid = (next & 0xC0) == 0x80;
        character = character << 6 | (next & 0x3F);
    }
    text.remove_prefix(isValid ? length : 1);
    return isValid ? character : 0xFFFD;
}

std::string toValidUtf8(std::string_view bytes) {
    std::string text;
    text.reserve(bytes.size());
    while (!bytes.empty()) {
        const char* start = bytes.data();
        if (takeCharacter(bytes) == 0xFFFD)
            text += "\uFFFD";
        else
            text.append(start, bytes.data());
    }
    return text;
}
