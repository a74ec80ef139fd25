#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct XmlElement {
    std::string name, text;
    std::map<std::string, std::string> attributes;
};
/// The children of the document's root. Throws a FormatError with `file` and the place.
std::vector<XmlElement> readXml(std::string_view text, const std::string& file);
