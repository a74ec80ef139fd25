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
constexpr float MinSize = 10;  ///< of a paragraph that has too little room

/// A line may end after a blank and between Chinese characters, but no line begins with a closing mark.
bool forbidsBreak(char32_t before, char32_t next) {
    if (next == ' ' || closing.find(next) != closing.npos || opening.find(before) != opening.npos) return true;
    return before != ' ' && before < FirstChinese && next < FirstChinese;
}

std::string_view takeWord(std::string_view& text) {
    const std::string_view whole = text;
    for (char32_t letter = takeCharacter(text); !text.empty();) {
        std::string_view rest = text;
        const char32_t next = takeCharacter(rest);
        if (!forbidsBreak(letter, next)) break;
        letter = next;
        text = rest;
    }
    return whole.substr(0, whole.size() - text.size());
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
    const TextLayout& now = textLayout();
    const Vec2 needed{now.lines.empty() ? 0 : std::ranges::max_element(now.lines, {}, &Line::width)->width,
                      static_cast<float>(now.lines.size()) * now.size * LineHeight};
    if (growsWidth) setX(x() + (width() - needed.x) * static_cast<float>(align) / 2);
    setSize(growsWidth ? needed.x : width(), growsHeight ? needed.y : height());
}

std::vector<Text::Line> Text::breakLines(const std::string& text, float room, float letterSize, bool* splitsWord) const {
    std::vector<Line> lines;
    std::string line;
    float used = 0;
    const auto widthOf = [&](std::string_view part) { return Fonts::get().width(part, letterSize, bold); };
    const auto endLine = [&] {
        line = trimEnd(line);
        lines.push_back({line, widthOf(line)});
        line.clear();
        used = 0;
    };
    const auto put = [&](std::string_view piece) {
        if (used > 0 && used + widthOf(trimEnd(piece)) > room) endLine();
        line += piece;
        used += widthOf(piece);
    };
    for (std::string_view rest = text; !rest.empty() || lines.empty();) {
        std::string_view paragraph = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(paragraph.size() + 1, rest.size()));
        if (room <= 0) {
            line = paragraph;
            paragraph = {};
        }
        while (!paragraph.empty()) {
            std::string_view piece = takeWord(paragraph);
            if (widthOf(trimEnd(piece)) <= room) {
                put(piece);
                continue;
            }
            if (splitsWord) *splitsWord = true;
            while (!piece.empty()) {  // a word longer than a line
                const std::string_view before = piece;
                takeCharacter(piece);
                put(before.substr(0, before.size() - piece.size()));
            }
        }
        endLine();
    }
    return lines;
}

Text::TextLayout Text::computeLayout() const {
    const std::string text = displayedText();
    const float room = growsWidth ? mMaxWidth : width();
    TextLayout made{breakLines(text, wraps ? room : 0, size), size};
    if (room <= 0) return made;
    if (!wraps) {
        const float widest = std::ranges::max_element(made.lines, {}, &Line::width)->width;
        if (widest <= room) return made;
        made.size = size * room / widest;
        for (Line& line : made.lines) line.width *= room / widest;
        return made;
    }
    const auto tooHigh = [&] { return static_cast<float>(made.lines.size()) * made.size * LineHeight > height() + 0.5f; };
    while (!growsHeight && height() > 0 && made.size > MinSize && tooHigh())
        made = {breakLines(text, room, made.size - 1), made.size - 1};
    // Narrower until there would be one line more: the lines get like lengths, and no letter stands alone.
    for (float narrower = room - size / 2; made.lines.size() > 1 && narrower > room / 2; narrower -= size / 2) {
        bool splitsWord = false;
        auto lines = breakLines(text, narrower, made.size, &splitsWord);
        if (splitsWord || lines.size() > made.lines.size()) break;
        made.lines = std::move(lines);
    }
    return made;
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

void Text::paint(PaintList& list, const PaintContext& place) const {
    const TextLayout& all = textLayout();
    const auto write = [&](Color ink, float thicker) {
        for (size_t i = 0; i < all.lines.size(); ++i) {
            Vec2 at = lineStart(all.lines[i], i);
            for (std::string_view rest = all.lines[i].text; !rest.empty();) {
                const char32_t letter = takeCharacter(rest);
                const float advance = Fonts::get().advance(letter, all.size, bold);
                Quad quad = place.quad({at.x, at.y - all.size * LineHeight / 2, advance, all.size * LineHeight});
                quad.kind = Quad::Glyph;
                quad.glyph = letter;
                quad.radius = all.size * place.pixelsPerUnit();
                quad.bold = bold;
                quad.border = thicker * place.pixelsPerUnit();
                quad.top = quad.bottom = place.withOpacity(ink);
                list.push_back(quad);
                at.x += advance;
            }
        }
    };
    if (halo.a > 0) write(halo, haloWidth);
    write(displayedColor(), 0);
}

Element* Text::hitTest(Vec2 local) { return hasHandlers("onClick") || hasHandlers("onTouchBegin") ? Element::hitTest(local) : nullptr; }

// ------------------------------------------------------------------ input

std::string Input::displayedText() const {
    if (text().empty()) return prompt;
    if (!isSecret) return text();
    const std::string now = text();
    std::string dots;
    for (std::string_view rest = now; !rest.empty(); takeCharacter(rest)) dots += "●";
    return dots;
}

bool Input::focused() const { return Root::exists() && Root::get().focus() == this; }

void Input::setText(const std::string& text) {
    mIsAllSelected = false;
    Text::setText(text);
    mCaret = text.size();
}

void Input::replace(size_t from, size_t to, const std::string& by) {
    const std::string before = text();
    std::string changed = before;
    changed.replace(from, to - from, by);
    if (changed == before) return;
    Text::setText(changed);
    mCaret = from + by.size();
    dispatch("onChanged");
}

void Input::type(const std::string& typed) {
    int length = 0;
    const std::string now = mIsAllSelected ? "" : text();
    for (std::string_view rest = now; !rest.empty(); takeCharacter(rest)) ++length;
    std::string taken;
    for (std::string_view rest = typed; !rest.empty();) {
        const std::string_view before = rest;
        const char32_t letter = takeCharacter(rest);
        if (letter < ' ' || letter == 0x7F || letter == 0xFFFD || (maxLength > 0 && length >= maxLength)) continue;
        taken += before.substr(0, before.size() - rest.size());
        ++length;
    }
    const bool replaces = std::exchange(mIsAllSelected, false);
    replaces ? replace(0, text().size(), taken) : replace(mCaret, mCaret, taken);
}

void Input::press(Key key) {
    const std::string now = text();
    const bool wasChosen = std::exchange(mIsAllSelected, key == Key::All && !now.empty());
    if (wasChosen && (key == Key::Backspace || key == Key::Delete)) return replace(0, now.size(), "");
    switch (key) {
        case Key::Backspace: return replace(previousCharacter(now, mCaret), mCaret, "");
        case Key::Delete: return replace(mCaret, nextCharacterStart(now, mCaret), "");
        case Key::Left: mCaret = previousCharacter(now, mCaret); return;
        case Key::Right: mCaret = nextCharacterStart(now, mCaret); return;
        case Key::Home: mCaret = 0; return;
        case Key::End: mCaret = now.size(); return;
        case Key::Enter: return dispatch("onSubmit");
        case Key::Space: case Key::Escape: case Key::All: case Key::Tab: return;  // a space comes as text
    }
}

float Input::widthBefore(size_t caret) const {
    size_t count = 0;
    const std::string now = text();
    for (std::string_view rest = std::string_view(now).substr(0, caret); !rest.empty(); takeCharacter(rest)) ++count;
    const TextLayout& all = textLayout();
    float sum = 0;
    for (std::string_view rest = all.lines[0].text; !rest.empty() && count-- > 0;)
        sum += Fonts::get().advance(takeCharacter(rest), all.size, bold);
    return sum;
}

void Input::handleEvent(Event& event) {
    if (event.type != "onTouchBegin") return;
    mIsAllSelected = false;
    Root::get().setFocus(this);
    const float x = toLocal({event.x, event.y}).x - lineStart(textLayout().lines[0], 0).x;
    const std::string now = text();
    for (mCaret = now.size(); mCaret > 0;) {  // the gap between letters that is nearest to the finger
        const size_t before = previousCharacter(now, mCaret);
        if ((widthBefore(before) + widthBefore(mCaret)) / 2 < x) break;
        mCaret = before;
    }
}

void Input::paint(PaintList& list, const PaintContext& place) const {
    if (focused() && mIsAllSelected) {
        const Vec2 from = lineStart(textLayout().lines[0], 0);
        Quad plate = place.quad({from.x, from.y - size * 0.6f, widthBefore(text().size()), size * 1.2f});
        plate.top = plate.bottom = place.withOpacity({color.r, color.g, color.b, color.a * 0.25f});
        list.push_back(plate);
    }
    Text::paint(list, place);
    if (!focused()) return;
    const Vec2 start = lineStart(textLayout().lines[0], 0);
    constexpr float CaretWidth = 2;
    Quad caret = place.quad({start.x + widthBefore(mCaret), start.y - size * 0.6f, CaretWidth, size * 1.2f});
    caret.top = caret.bottom = place.withOpacity(color);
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
