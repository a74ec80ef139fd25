#include "foundation/string_utils.h"

#include "platform/text.h"

int32_t StringUtils::ToVersionCode(std::string_view verField) {
    if (verField.empty()) throw ArgumentError("verField is empty");
    const auto code = parseNumber<int32_t>(verField);
    if (code < 0) throw FormatError("a version has no negative fields");
    return code;
}

std::vector<int32_t> StringUtils::ToVersionCodeArray(std::string_view version) {
    std::vector<int32_t> codes;
    while (!version.empty()) {
        const size_t dot = std::min(version.find('.'), version.size());
        if (dot > 0) codes.push_back(ToVersionCode(version.substr(0, dot)));
        version.remove_prefix(std::min(dot + 1, version.size()));
    }
    return codes;
}

void StringUtils::ToVersionCodeArray(std::string_view version, std::vector<int32_t>& codeFields) {
    const auto codes = ToVersionCodeArray(version);
    std::copy_n(codes.begin(), std::min(codes.size(), codeFields.size()), codeFields.begin());
}

std::string StringUtils::Format(std::string_view fmt, const Args& args) {
    std::string result;
    size_t index = 0, at = 0;
    for (;; ++index) {
        const std::string placeholder = "{" + std::to_string(index) + "}";
        const size_t found = fmt.find(placeholder, at);
        if (found == std::string_view::npos) break;
        if (index >= args.size()) throw RangeError("there is no argument for " + placeholder);
        result += fmt.substr(at, found - at);
        result += toText(args[index]);
        at = found + placeholder.size();
    }
    if (index == 0 || index != args.size())
        throw FormatError("placeholders and arguments do not match in \"" + std::string(fmt) + "\"");
    return result.append(fmt.substr(at));
}

std::string_view StringUtils::RemoveUTF8BOM(std::string_view text) {
    return text.substr(text.starts_with("\xEF\xBB\xBF") ? 3 : 0);
}
