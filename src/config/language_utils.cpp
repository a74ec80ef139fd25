/*
 * Picks the text column, UI file and font that belong to the current language, and applies them.
 * `languageOf` maps the number in the static `LanguageType` to these three, and look-ups, font and
 * loading all go through it. A switch of language sets the number first, then notifies, loads and
 * stores. UI elements reach the tables through two hooks that are set during static
 * initialisation.
 */
#include "config/language_utils.h"

#include "config/config_reader.h"
#include "config/tables/resources.h"
#include "foundation/notify_mgr.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"
#include "platform/ui/localisation.h"
#include "platform/system/device.h"

namespace {
struct Language {
    column::Text LanguageCfgItem::*text;  ///< column of the texts; null for an unsupported language
    const char *file, *font;
};
Language languageOf(int32_t type) {
    switch (type) {
        case 0: return {&LanguageCfgItem::en, "ui_en.xml", "syht"};
        case 1: return {&LanguageCfgItem::tw, "ui_tw.xml", "syht"};
        case 2: return {&LanguageCfgItem::cn, "ui_cn.xml", "jxzk"};
        default: return {nullptr, "ui_en.xml", "syht"};
    }
}
}  // namespace

int32_t LanguageUtils::LanguageType = 0;

std::optional<std::string> LanguageUtils::GetStr(int32_t id) {
    const auto text = languageOf(LanguageType).text;
    const auto row = LanguageConfig::GetInstance().GetConfigItem(id);
    // The id is also returned for an unsupported language: with type 7, id 120 gives "120" even if
    // the table has that row.
    return row && text ? (*row).*text : std::to_string(id);
}

std::string LanguageUtils::FontName() { return languageOf(LanguageType).font; }

std::optional<std::string> LanguageUtils::loadXmlConfig(const std::string& fileName) { return readConfigFile(fileName); }

void LanguageUtils::LoadLanguageConfig(bool change) {
    const Language language = languageOf(LanguageType);
    ui::setFont(language.font);
    const auto text = loadXmlConfig(language.file);
    // If the file is missing or `tryRun` returns false, the new font is already set, but open
    // screens are not updated and `LanguageChanged` is not sent.
    if (!text || !tryRun("LoadLanguageConfig", [&] { ui::loadTranslations(*text, language.file); })) return;
    Log::d("LoadLanguageConfig  fileName=", language.file, " fontName=", language.font, " type=", LanguageType);
    if (!change) return;
    ui::applyTranslations();
    NotifyMgr::GetInstance().SendMsg(GameEvent::LanguageChanged);
}

void LanguageUtils::ChangeLanguage(int32_t type) {
    if (type == LanguageType) return;
    // Must come before the load, which reads this number to choose file and font.
    LanguageType = type;
    Log::d("LanguageType=", type);
    NotifyMgr::GetInstance().SendMsg(GameEvent::ChangeLanguage);
    LoadLanguageConfig(true);
    settings().set("Language", int64_t{type});
    settings().save();
}

// Only returns the number. It takes effect when the caller assigns it to `LanguageType`.
int32_t LanguageUtils::GetLanguageType() {
    if (settings().has("Language")) return static_cast<int32_t>(settings().number("Language"));
    switch (device().language) {  // see Device::language
        case 6: case 40: return 2;
        case 41: return 1;
        default: return 0;
    }
}

/// Lets UI elements look up texts and icons in the tables.
[[maybe_unused]] static const bool isLookupSet = [] {
    // A row without a cell for the language shows as empty text, whereas a missing row shows as
    // its id.
    ui::tableText = [](int32_t id) { return LanguageUtils::GetStr(id).value_or(""); };
    ui::tableIcon = [](int32_t id) {
        const auto row = UIResConfig::GetInstance().GetConfigItem(id);
        return row ? std::optional(row->icon.value_or("")) : std::nullopt;
    };
    return true;
}();

static ClassBinding<LanguageUtils> languageUtils("LanguageUtils", {
    {"LanguageType", &LanguageUtils::LanguageType},
    {"GetStr", &LanguageUtils::GetStr},
    {"LoadLanguageConfig", &LanguageUtils::LoadLanguageConfig},
    {"loadXmlConfig", &LanguageUtils::loadXmlConfig},
    {"ChangeLanguage", &LanguageUtils::ChangeLanguage},
    {"GetLanguageType", &LanguageUtils::GetLanguageType},
});
