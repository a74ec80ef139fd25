#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

/// The language of everything flat.
namespace ui {
/// The font of all texts, by a name for which a package knows the file.
void setFont(std::string name);
const std::string& font();
void registerFont(const std::string& name, const std::string& file);

/// Takes the place of all translations: XML whose `<string name="component-element">` say what an element of a
/// package's component shows. Throws a FormatError and keeps the old ones when `xml` is none.
void loadTranslations(std::string_view xml, const std::string& file);
/// The translated texts of a component by the paths of its elements.
using Translations = std::unordered_map<std::string, std::string>;
const Translations& translationsOf(const std::string& component);
/// The number of a child in such a path; -1 for a name.
int childIndex(std::string_view step);
/// What is there already follows: the packages first, then every component that was made of them.
void applyTranslations();

/// What the game's tables say for a text id and a picture id (nothing: no such picture). Defined by the room of the
/// tables.
std::string textOf(int32_t id);
std::optional<std::string> tableIcon(int32_t id);
}  // namespace ui
