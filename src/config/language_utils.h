#pragma once
#include <optional>
#include <string>

#include "platform/value.h"

/// The language that the player reads, and the texts in it.
struct LanguageUtils : Object {
    static int32_t LanguageType;  ///< 0 English, 1 traditional Chinese, 2 simplified Chinese

    /// The text of a text id; the number itself where there is no such text. Absent when its row has no cell for the
    /// language.
    static std::optional<std::string> GetStr(int32_t id);
    /// Font and texts of the screens in the current language. With `change`, what is on the screen follows, and the
    /// event `LanguageChanged` goes out. Without the file only the font changes.
    static void LoadLanguageConfig(bool change);
    static std::string FontName();  ///< of the current language
    static std::optional<std::string> loadXmlConfig(const std::string& fileName);
    /// Also remembered for the next start.
    static void ChangeLanguage(int32_t type);
    /// What the player chose in an earlier run, else the device's language.
    static int32_t GetLanguageType();
};
