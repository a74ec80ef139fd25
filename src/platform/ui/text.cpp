#include "platform/ui/text.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/ui/font.h"
#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"

namespace ui {
namespace {
constexpr std::u32string_view closing = U"，。、！？：；）》」』”’…", opening = U"（《「『“‘";
constexpr char32_t FirstChinese = 0x2E80;
constexpr float MinSize = 10;  ///< smallest font size of a wrapped text that does not fit

/// Lines break after spaces and between Chinese characters, but neither before closing nor after opening punctuation.
bool forbidsBreak(char32_t before, char32_t next) {
    if (next == ' ' || closing.find(next) != closing.npos || opening.find(before) != opening.npos) return true;
    return before != ' ' && before < FirstChinese && next < FirstChinese;
}

/// Removes the text up to the next possible line break and returns it.
std::string_view takeWord(std::string_view& text) {
    const std::string_view before = text;
    for (char32_t character = takeCharacter(text); !text.empty();) {
        std::string_view rest = text;
        const char32_t next = takeCharacter(rest);
        if (!forbidsBreak(character, next)) break;
        character = next;
        text = rest;
    }
    return before.substr(0, before.size() - text.size());
}

std::string_view trimEnd(std::string_view text) { return text.substr(0, text.find_last_not_of(' ') + 1); }

size_t previousCharacter(const std::string& text, size_t at) {
    while (at > 0 && (static_cast<uint8_t>(text[--at]) & 0xC0) == 0x80) {}
    return at;
}
size_t nextCharacterStart(const std::string& text, size_t at) {
    if (at >= text.size()) return text.size();
    std::string_view rest = std::string_view(text).substr(at);
    takeCharacter(rest);
    return text.size() - rest.size();
}
}  // namespace

void Text::setText(const std::string& text) {
    if (text == mText) return;
    mText = text;
    updateLayout();
    contentChanged();
}

void Text::setMaxWidth(float width) {
    if (width == mMaxWidth) return;
    mMaxWidth = width;
    updateLayout();
}

void Text::setAlign(Align newAlign) {
    if (growsWidth) setX(x() - width() * (static_cast<float>(newAlign) - static_cast<float>(align)) / 2);
    align = newAlign;
}

void Text::updateLayout() {
    mTextLayout.reset();
    if (!growsWidth && !growsHeight) return;
    const TextLayout& layout = textLayout();
    const Vec2 needed{layout.lines.empty() ? 0 : std::ranges::max_element(layout.lines, {}, &Line::width)->width,
                      static_cast<float>(layout.lines.size()) * layout.size * LineHeight};
    if (growsWidth) setX(x() + (width() - needed.x) * static_cast<float>(align) / 2);
    setSize(growsWidth ? needed.x : width(), growsHeight ? needed.y : height());
}

/// Breaks a text into lines, at line feeds only if `maxWidth` is 0. Sets `splitsWord` if a word is longer than a line.
std::vector<Text::Line> Text::breakLines(const std::string& text, float maxWidth, float fontSize, bool* splitsWord) const {
    std::vector<Line> lines;
    std::string line;
    float used = 0;
    const auto widthOf = [&](std::string_view part) { return Fonts::get().width(part, fontSize, bold); };
    const auto endLine = [&] {
        line = trimEnd(line);
        lines.push_back({line, widthOf(line)});
        line.clear();
        used = 0;
    };
    const auto append = [&](std::string_view word) {
        if (used > 0 && used + widthOf(trimEnd(word)) > maxWidth) endLine();
        line += word;
        used += widthOf(word);
    };
    for (std::string_view rest = text; !rest.empty() || lines.empty();) {
        std::string_view paragraph = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(paragraph.size() + 1, rest.size()));
        if (maxWidth <= 0) {
            line = paragraph;
            paragraph = {};
        }
        while (!paragraph.empty()) {
            std::string_view word = takeWord(paragraph);
            if (widthOf(trimEnd(word)) <= maxWidth) {
                append(word);
                continue;
            }
            if (splitsWord) *splitsWord = true;
            while (!word.empty()) {  // appends it character by character
                const std::string_view before = word;
                takeCharacter(word);
                append(before.substr(0, before.size() - word.size()));
            }
        }
        endLine();
    }
    return lines;
}

Text::TextLayout Text::computeLayout() const {
    const std::string text = displayedText();
    const float maxWidth = growsWidth ? mMaxWidth : width();
    TextLayout layout{breakLines(text, wraps ? maxWidth : 0, size), size};
    if (maxWidth <= 0) return layout;
    if (!wraps) {
        const float widest = std::ranges::max_element(layout.lines, {}, &Line::width)->width;
        if (widest <= maxWidth) return layout;
        layout.size = size * maxWidth / widest;
        for (Line& line : layout.lines) line.width *= maxWidth / widest;
        return layout;
    }
    const auto tooHigh = [&] { return static_cast<float>(layout.lines.size()) * layout.size * LineHeight > height() + 0.5f; };
    while (!growsHeight && height() > 0 && layout.size > MinSize && tooHigh())
        layout = {breakLines(text, maxWidth, layout.size - 1), layout.size - 1};
    // Balances the lines: reduces the width as long as that needs no
    // additional line, so that no single word remains at the end.
    for (float narrower = maxWidth - size / 2; layout.lines.size() > 1 && narrower > maxWidth / 2; narrower -= size / 2) {
        bool splitsWord = false;
        auto lines = breakLines(text, narrower, layout.size, &splitsWord);
        if (splitsWord || lines.size() > layout.lines.size()) break;
        layout.lines = std::move(lines);
    }
    return layout;
}

const Text::TextLayout& Text::textLayout() const {
    if (!mTextLayout) mTextLayout = computeLayout();
    return *mTextLayout;
}

Vec2 Text::lineStart(const Line& line, size_t index) const {
    const float lineHeight = textLayout().size * LineHeight;
    const float spare = height() - lineHeight * static_cast<float>(textLayout().lines.size());
    return {(width() - line.width) * static_cast<float>(align) / 2,
            spare * static_cast<float>(verticalAlign) / 2 + lineHeight * (static_cast<float>(index) + 0.5f)};
}

void Text::paint(PaintList& list, const PaintContext& context) const {
    const TextLayout& layout = textLayout();
    const auto addGlyphs = [&](Color glyphColor, float outlineWidth) {
        for (size_t i = 0; i < layout.lines.size(); ++i) {
            Vec2 at = lineStart(layout.lines[i], i);
            for (std::string_view rest = layout.lines[i].text; !rest.empty();) {
                const char32_t character = takeCharacter(rest);
                const float advance = Fonts::get().advance(character, layout.size, bold);
                Quad quad = context.quad({at.x, at.y - layout.size * LineHeight / 2, advance, layout.size * LineHeight});
                quad.kind = Quad::Glyph;
                quad.glyph = character;
                quad.radius = layout.size * context.pixelsPerUnit();
                quad.bold = bold;
                quad.border = outlineWidth * context.pixelsPerUnit();
                quad.top = quad.bottom = context.withOpacity(glyphColor);
                list.push_back(quad);
                at.x += advance;
            }
        }
    };
    if (halo.a > 0) addGlyphs(halo, haloWidth);
    addGlyphs(displayedColor(), 0);
}

Element* Text::hitTest(Vec2 local) { return hasHandlers("onClick") || hasHandlers("onTouchBegin") ? Element::hitTest(local) : nullptr; }

// ------------------------------------------------------------------ input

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
        case Key::Backspace: return replace(previousCharacter(current, mCaret), mCaret, "");
        case Key::Delete: return replace(mCaret, nextCharacterStart(current, mCaret), "");
        case Key::Left: mCaret = previousCharacter(current, mCaret); return;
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
    const TextLayout& layout = textLayout();
    float sum = 0;
    for (std::string_view rest = layout.lines[0].text; !rest.empty() && count-- > 0;)
        sum += Fonts::get().advance(takeCharacter(rest), layout.size, bold);
    return sum;
}

void Input::handleEvent(Event& event) {
    if (event.type != "onTouchBegin") return;
    mIsAllSelected = false;
    Root::get().setFocus(this);
    const float x = toLocal({event.x, event.y}).x - lineStart(textLayout().lines[0], 0).x;
    const std::string current = text();
    for (mCaret = current.size(); mCaret > 0;) {  // finds the gap between characters that is nearest to the touch
        const size_t before = previousCharacter(current, mCaret);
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

static ClassBinding<Text, Element> textClass("UI.Text", {
    {"new", &ui::createElement<Text>},
    UI_TEXT(text, &Element::text, &Element::setText),
    {"textlanguage", property(&Element::textId, &Element::setTextId)},
    {"color", &Text::color},
    {"halo", &Text::halo},
    {"haloWidth", &Text::haloWidth},
    {"size", watched<&Text::size, &Text::updateLayout>()},
    {"bold", watched<&Text::bold, &Text::updateLayout>()},
    {"wraps", watched<&Text::wraps, &Text::updateLayout>()},
    {"growsWidth", watched<&Text::growsWidth, &Text::updateLayout>()},
    {"growsHeight", watched<&Text::growsHeight, &Text::updateLayout>()},
    {"align", property(+[](Text& t) { return t.align; }, &Text::setAlign)},
    {"verticalAlign", &Text::verticalAlign},
});
static ClassBinding<Input, Text> input("UI.Input", {
    {"new", &ui::createElement<Input>},
    {"prompt", watched<&Input::prompt, &Text::updateLayout>()},
    {"promptColor", &Input::promptColor},
    {"maxLength", &Input::maxLength},
    {"isSecret", watched<&Input::isSecret, &Text::updateLayout>()},
    {"focused", property(&Input::focused)},
    {"Focus", method([](Input& field) { Root::get().setFocus(&field); })},
    UI_EVENT(onChanged),
    UI_EVENT(onSubmit),
});
