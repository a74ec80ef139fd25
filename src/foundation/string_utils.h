#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/value.h"

struct StringUtils {
    static constexpr const char* NewLineWins = "\r\n";
    static constexpr const char* NewLineUnix = "\n";

    /// Parses one field of a version: "007" is 7. Throws if it is empty or not a number.
    static int32_t ToVersionCode(std::string_view verField);
    /// Parses a version: "1.0.12" is {1, 0, 12}. Empty fields are skipped.
    static std::vector<int32_t> ToVersionCodeArray(std::string_view version);
    /// Writes the fields into the existing elements of `codeFields`. Further fields are ignored, further elements stay.
    static void ToVersionCodeArray(std::string_view version, std::vector<int32_t>& codeFields);
    /// Replaces the placeholders "{0}", "{1}" and so on. Throws unless there is one for each argument, in this order.
    static std::string Format(std::string_view fmt, const Args& args);
    /// Returns the text without a leading byte order mark.
    static std::string_view RemoveUTF8BOM(std::string_view text);
};
