#include "platform/ui/input.h"

#include "platform/text.h"
#include "platform/ui/binding_helpers.h"
#include "platform/ui/font.h"
#include "platform/ui/root.h"

namespace ui {
static size_t previousCharacterStart(const std::string& text, size_t at) {
    while (at > 0 && (static_cast<uint8_t>(text[--at]) & 0xC0) == 0x80) {}
    return at;
}
static size_t nextCharacterStart(const std::string& text, size_t at) {
    if (at >= text.size()) return text.size();
    std::string_view rest = std::string_view(text).substr(at);
    takeCharacter(rest);
    return text.size() - rest.size();
}

std::string Input::displayedText() const {
    if (text().empty()) return prompt;
    if (!isSecret) return text();
    const std::string current = text();
    std::string dots;
    for (std::string_view rest = current; !rest.empty(); takeCharacter(rest)) dots += "●";
    return dots;
}

bool Input::focused() const { return Root::exists() && Root::get().focus() == this; }

void Input::setText(const std::string& text) {
    mIsAllSelected = false;
    Text::setText(text);
    mCaret = text.size();
}

void Input::replace(size_t from, size_t to, const std::string& insertion) {
    const std::string before = text();
    std::string changed = before;
    changed.replace(from, to - from, insertion);
    if (changed == before) return;
    Text::setText(changed);
    mCaret = from + insertion.size();
    dispatch("onChanged");
}

void Input::type(const std::string& typed) {
    int length = 0;
    const std::string current = mIsAllSelected ? "" : text();
    for (std::string_view rest = current; !rest.empty(); takeCharacter(rest)) ++length;
    std::string accepted;
    for (std::string_view rest = typed; !rest.empty();) {
        const std::string_view before = rest;
        const char32_t character = takeCharacter(rest);
        const bool isControl = character < ' ' || character == 0x7F;
        if (isControl || character == 0xFFFD || (maxLength > 0 && length >= maxLength)) continue;
        accepted += before.substr(0, before.size() - rest.size());
        ++length;
    }
    const bool replaces = std::exchange(mIsAllSelected, false);
    replaces ? replace(0, text().size(), accepted) : replace(mCaret, mCaret, accepted);
}

void Input::press(Key key) {
    const std::string current = text();
    const bool wasAllSelected = std::exchange(mIsAllSelected, key == Key::All && !current.empty());
    if (wasAllSelected && (key == Key::Backspace || key == Key::Delete)) return replace(0, current.size(), "");
    switch (key) {
        case Key::Backspace: return replace(previousCharacterStart(current, mCaret), mCaret, "");
        case Key::Delete: return replace(mCaret, nextCharacterStart(current, mCaret), "");
        case Key::Left: mCaret = previousCharacterStart(current, mCaret); return;
        case Key::Right: mCaret = nextCharacterStart(current, mCaret); return;
        case Key::Home: mCaret = 0; return;
        case Key::End: mCaret = current.size(); return;
        case Key::Enter: return dispatch("onSubmit");
        case Key::Space: case Key::Escape: case Key::All: case Key::Tab: return;  // spaces arrive through `type`
    }
}

float Input::widthBefore(size_t caret) const {
    size_t count = 0;
    const std::string current = text();
    for (std::string_view rest = std::string_view(current).substr(0, caret); !rest.empty(); takeCharacter(rest)) ++count;
    const std::string shown = displayedText();  // with the spaces at the end, which the layout lacks
    float sum = 0;
    for (std::string_view rest = shown; !rest.empty() && count-- > 0;)
        sum += Fonts::get().advance(takeCharacter(rest), textLayout().size, bold);
    return sum;
}

void Input::handleEvent(Event& event) {
    if (event.type != "onTouchBegin") return;
    mIsAllSelected = false;
    Root::get().setFocus(this);
    const float x = toLocal({event.x, event.y}).x - lineStart(textLayout().lines[0], 0).x;
    const std::string current = text();
    for (mCaret = current.size(); mCaret > 0;) {  // finds the gap between characters that is nearest to the touch
        const size_t before = previousCharacterStart(current, mCaret);
        if ((widthBefore(before) + widthBefore(mCaret)) / 2 < x) break;
        mCaret = before;
    }
}

void Input::paint(PaintList& list, const PaintContext& context) const {
    if (focused() && mIsAllSelected) {
        const Vec2 from = lineStart(textLayout().lines[0], 0);
        Quad highlight = context.quad({from.x, from.y - size * 0.6f, widthBefore(text().size()), size * 1.2f});
        highlight.top = highlight.bottom = context.withOpacity({color.r, color.g, color.b, color.a * 0.25f});
        list.push_back(highlight);
    }
    Text::paint(list, context);
    if (!focused()) return;
    const Vec2 start = lineStart(textLayout().lines[0], 0);
    constexpr float CaretWidth = 2;
    Quad caret = context.quad({start.x + widthBefore(mCaret), start.y - size * 0.6f, CaretWidth, size * 1.2f});
    caret.top = caret.bottom = context.withOpacity(color);
    list.push_back(caret);
}
}  // namespace ui

using namespace ui;

static ClassBinding<Input, Text> input("UI.Input", {
    {"new", &ui::createElement<Input>},
    {"prompt", watched<&Input::prompt, &Text::updateLayout>()},
    {"promptColor", &Input::promptColor},
    {"maxLength", &Input::maxLength},
    {"isSecret", watched<&Input::isSecret, &Text::updateLayout>()},
    {"focused", property(&Input::focused)},
    {"Focus", method([](Input& field) {
         Root::get().setFocus(&field);
         field.press(Key::All);  // typing replaces a suggested or refused text
     })},
    UI_EVENT(onChanged),
    UI_EVENT(onSubmit),
});
