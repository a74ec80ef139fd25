#pragma once
#include <optional>
#include <string>

#include "platform/value.h"

/// The player's language, and texts and font in this language.
struct LanguageUtils : Object {
    static int32_t LanguageType;  ///< 0 English, 1 traditional Chinese, 2 simplified Chinese

    /// Returns the text with this id, or the id as a string if there is no such text. Returns nothing if the row has no
    /// cell for the current language.
    static std::optional<std::string> GetStr(int32_t id);
    /// Loads font and UI texts of the current language. With `change`, also updates the open screens and raises
    /// `LanguageChanged`. If the file of texts is missing, only the font changes.
    static void LoadLanguageConfig(bool change);
    static std::string FontName();  ///< font of the current language
    static std::optional<std::string> loadXmlConfig(const std::string& fileName);  ///< `readConfigFile` for scripts
    /// Switches to another language and stores it for the next start.
    static void ChangeLanguage(int32_t type);
    /// Returns the stored language, or that of the device if the player has not chosen one.
    static int32_t GetLanguageType();
};
