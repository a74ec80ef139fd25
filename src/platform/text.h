#pragma once
#include <charconv>
#include <string>
#include <string_view>

#include "platform/error.h"

/// Returns the text without the white space around it.
inline std::string_view trimmed(std::string_view text) {
    constexpr std::string_view WhiteSpace = " \t\r\n\v\f";
    const size_t first = text.find_first_not_of(WhiteSpace);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(WhiteSpace) - first + 1);
}

/// Parses a number such as "0.25". Throws a FormatError for any other text, also for a number with white space around it.
template <class Number>
Number parseNumber(std::string_view text) {
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size())
        throw FormatError("\"" + std::string(text) + "\" is not a number");
    return number;
}

/// Removes the first character from a UTF-8 text, which must not be empty, and returns it. Invalid bytes return U+FFFD.
char32_t takeCharacter(std::string_view& text);
/// Replaces invalid UTF-8 by U+FFFD. For texts that players enter.
std::string toValidUtf8(std::string_view bytes);
