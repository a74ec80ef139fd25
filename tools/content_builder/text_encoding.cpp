/*
 * Looks for byte order marks, then decodes the text up to the first character that is not valid
 * UTF-8.
 */
#include "content_builder/text_encoding.h"

#include "platform/text.h"

std::string_view findEncodingError(std::string_view text) {
    constexpr char32_t Replacement = 0xFFFD;  // for bytes that are no character
    if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF")) return "is saved as UTF-16; save it as UTF-8";
    if (text.starts_with("\uFEFF")) return "begins with a byte order mark; save it as UTF-8 without one";
    while (!text.empty())
        if (takeCharacter(text) == Replacement) return "has characters in another encoding; save it as UTF-8";
    // Reached by an empty text too, which counts as correct.
    return {};
}
