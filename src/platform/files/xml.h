#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct XmlElement {
    std::string name, text;
    std::map<std::string, std::string> attributes;
};
/// Returns the children of the document's root element, without their own children. Throws a FormatError with `file`
/// and the position for invalid XML.
std::vector<XmlElement> readXml(std::string_view text, const std::string& file);
