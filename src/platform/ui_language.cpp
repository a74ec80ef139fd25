#include "platform/ui_language.h"

#include <unordered_map>

#include "platform/codec.h"

namespace ui {
namespace {
using Texts = std::unordered_map<std::string, std::unordered_map<std::string, std::string>>;
std::string sFont;
Texts sTexts;
}  // namespace

void setFont(std::string name) { sFont = std::move(name); }
const std::string& font() { return sFont; }

void setTexts(std::string_view xml, const std::string& file) {
    Texts read;
    for (XmlElement& element : readXml(xml, file)) {
        const std::string& name = element.attributes["name"];
        const size_t hyphen = name.find('-');
        if (element.name != "string" || hyphen == name.npos) continue;
        read[name.substr(0, hyphen)][name.substr(hyphen + 1)] = std::move(element.text);
    }
    sTexts = std::move(read);
}

const std::string* translation(const std::string& component, const std::string& element) {
    const auto elements = sTexts.find(component);
    if (elements == sTexts.end()) return nullptr;
    const auto text = elements->second.find(element);
    return text == elements->second.end() ? nullptr : &text->second;
}

void refreshTexts() {}
}  // namespace ui
