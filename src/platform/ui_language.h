#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// The language of everything flat.
namespace ui {
/// The font of all texts that name none.
void setFont(std::string name);
const std::string& font();

/// Takes the place of all translations: XML whose `<string name="component-element">` say what an element of a
/// package's component shows. Throws a FormatError and keeps the old ones when `xml` is none.
void setTexts(std::string_view xml, const std::string& file);
/// Null where the element keeps the text of its package.
const std::string* translation(const std::string& component, const std::string& element);
/// What is there already follows: the packages first, then every component that was made of them.
void refreshTexts();

/// What the game's tables say for a text id and a picture id (nothing: no such picture). Defined by the room of the
/// tables.
std::string textOf(int32_t id);
std::optional<std::string> iconOf(int32_t id);
}  // namespace ui
