#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/value.h"

struct StringUtils {
    static constexpr const char* NewLineWins = "\r\n";
    static constexpr const char* NewLineUnix = "\n";

    /// One field of a version: "007" is 7. Empty ones and letters throw.
    static int32_t ToVersionCode(std::string_view verField);
    /// "1.0.12" is {1, 0, 12}; empty fields are left out.
    static std::vector<int32_t> ToVersionCodeArray(std::string_view version);
    /// Fills the slots that are there: fields without one are ignored, slots without a field stay.
    static void ToVersionCodeArray(std::string_view version, std::vector<int32_t>& codeFields);
    /// Puts the arguments into "{0}", "{1}" and so on, which must stand there once each and in this order.
    static std::string Format(std::string_view fmt, const Args& args);
    /// The text behind the mark that some editors put before it.
    static std::string_view RemoveUTF8BOM(std::string_view text);
};
