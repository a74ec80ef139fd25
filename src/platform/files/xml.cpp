/*
 * Parses a text with TinyXML-2 and copies name, text and attributes of the root's direct children
 * into plain structures, which stay valid when the parsed document is gone.
 */
#include "platform/files/xml.h"

#include <tinyxml2.h>

#include "platform/error.h"

std::vector<XmlElement> readXml(std::string_view text, const std::string& file) {
    tinyxml2::XMLDocument document;
    if (document.Parse(text.data(), text.size()) != tinyxml2::XML_SUCCESS)
        throw FormatError(file + ": " + document.ErrorStr());
    const auto* root = document.RootElement();
    if (!root) throw FormatError(file + ": there is no element");
    std::vector<XmlElement> children;
    for (const auto* element = root->FirstChildElement(); element; element = element->NextSiblingElement()) {
        XmlElement& child = children.emplace_back();
        child.name = element->Name();
        // `GetText` returns null for an element that does not begin with text, and a string cannot
        // be made from null.
        if (element->GetText()) child.text = element->GetText();
        for (const auto* at = element->FirstAttribute(); at; at = at->Next()) child.attributes[at->Name()] = at->Value();
    }
    return children;
}
