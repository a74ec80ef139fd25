/*
 * Holds the current font, the font files by name, and two generations of translations. Loading
 * only swaps the tables; `applyTranslations` then walks the elements on screen and the detached
 * ones, and hands each group the new text together with the previous one, by which it can tell
 * whether a script has changed the text since.
 */
#include "platform/ui/localisation.h"

#include <tinyxml2.h>

#include <charconv>
#include <utility>

#include "platform/ui/definition.h"
#include "platform/ui/font.h"
#include "platform/ui/root.h"

namespace ui {
namespace {
using Texts = std::unordered_map<std::string, Translations>;  // by component
std::string sFont;
std::unordered_map<std::string, std::string> sFontFiles;
Texts sTexts, sPreviousTexts;  // an element that still shows its previous text is translated again
}  // namespace

static void useFont() {
    if (const auto found = sFontFiles.find(sFont); found != sFontFiles.end()) Fonts::get().loadFont(found->second);
}
void setFont(std::string name) {
    sFont = std::move(name);
    useFont();
}
const std::string& font() { return sFont; }
void registerFont(const std::string& name, const std::string& file) {
    sFontFiles[name] = file;
    useFont();
}

void loadTranslations(std::string_view xml, const std::string& file) {
    tinyxml2::XMLDocument document;
    if (document.Parse(xml.data(), xml.size()) != tinyxml2::XML_SUCCESS) throw FormatError(file + ": " + document.ErrorStr());
    const auto* const root = document.RootElement();
    if (!root) throw FormatError(file + ": there is no element");
    const auto orEmpty = [](const char* text) { return std::string(text ? text : ""); };
    // Filled apart from `sTexts`, so an exception leaves the current translations as they were.
    Texts read;
    for (const auto* element = root->FirstChildElement("string"); element; element = element->NextSiblingElement("string")) {
        const std::string name = orEmpty(element->Attribute("name"));
        // Splits at the first hyphen: "shop.Window-title.0" is the path "title.0" in the component
        // "shop.Window". Names without a hyphen are skipped.
        const size_t hyphen = name.find('-');
        if (hyphen != name.npos) read[name.substr(0, hyphen)][name.substr(hyphen + 1)] = orEmpty(element->GetText());
    }
    // Only one earlier generation is kept, so call `applyTranslations` after each load, before the
    // next one replaces the texts that elements are compared with.
    sPreviousTexts = std::exchange(sTexts, std::move(read));
}

static const Translations& find(const Texts& texts, const std::string& component) {
    static const Translations none;
    const auto found = texts.find(component);
    return found == texts.end() ? none : found->second;
}
const Translations& translationsOf(const std::string& component) { return find(sTexts, component); }

int childIndex(std::string_view step) {
    int number = -1;
    const auto [end, error] = std::from_chars(step.data(), step.data() + step.size(), number);
    // The whole step must be a number: "12" gives 12, but "2a" gives -1, as does a number too
    // large for an int.
    return error == std::errc() && end == step.data() + step.size() ? number : -1;
}

/// Translates an element and its children again. Texts that a script has changed since stay.
static void refresh(Element& element) {
    element.refreshText();
    if (auto* text = dynamic_cast<Text*>(&element)) text->updateLayout();  // the font may have changed
    auto* group = dynamic_cast<Group*>(&element);
    if (!group) return;
    // Children come first, so that the texts of an enclosing component override those that a
    // nested component sets for itself, as when they are built.
    for (int i = 0; i < group->childCount(); ++i) refresh(*group->childAt(i));
    for (const auto& definition : group->definitions()) {
        const Translations& before = find(sPreviousTexts, definition->key);
        for (const auto& [path, text] : translationsOf(definition->key)) {
            const auto old = before.find(path);
            group->applyTranslation(path, text, old == before.end() ? "" : old->second);
        }
    }
}

void applyTranslations() {
    refresh(Root::get());
    std::vector<Ref<Element>> detached;  // a copy of the list: lists call scripts, which may create elements
    for (const auto& element : Root::get().detached()) detached.emplace_back(element.get());
    // A reference is empty if a script called for an earlier element has destroyed this one.
    for (const Ref<Element>& element : detached)
        if (element) refresh(*element);
}
}  // namespace ui
