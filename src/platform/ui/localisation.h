#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

// Fonts and translations of the user interface.
namespace ui {
/// Selects the font of all texts by name. Packages register the file for a name, before or after this call.
void setFont(std::string name);
const std::string& font();
void registerFont(const std::string& name, const std::string& file);

/// Replaces all translations by those in `xml`, where `<string name="package.Component-path.to.child">` contains the
/// text of a component's child. Throws a FormatError for invalid XML and keeps the old translations.
/// `applyTranslations` displays the new ones.
void loadTranslations(std::string_view xml, const std::string& file);
/// Translated texts of one component: text by the child's path.
using Translations = std::unordered_map<std::string, std::string>;
const Translations& translationsOf(const std::string& component);
/// Parses one step of such a path: returns the index of a child, or -1 if the step is a name.
int childIndex(std::string_view step);
/// Applies the current translations and font to all elements, on the screen and detached. An element that no longer
/// shows its earlier translation keeps its text.
void applyTranslations();

// Text and icon URL by their ids in the game's tables; an unknown icon returns nullopt. The game replaces these functions,
// which know no ids, during static initialisation.
inline std::string (*tableText)(int32_t id) = [](int32_t) { return std::string(); };
inline std::optional<std::string> (*tableIcon)(int32_t id) = [](int32_t) { return std::optional<std::string>(); };
}  // namespace ui
