/*
 * Breaks texts into lines, fits them to the element or the element to them, and paints one quad
 * per character. The layout is cached: `updateLayout` and a changed size drop it, and `textLayout`
 * computes it at the next use. Only for an element that grows does `updateLayout` compute it at
 * once, because the element's size depends on it.
 */
#include "platform/ui/text.h"

#include <algorithm>

#include "platform/text.h"
#include "platform/ui/binding_helpers.h"
#include "platform/ui/font.h"
#include "platform/ui/root.h"

namespace ui {
namespace {
constexpr std::u32string_view Closing = U"，。、！？：；）》」』”’…", Opening = U"（《「『“‘";
constexpr char32_t FirstChinese = 0x2E80;
constexpr float MinWrappedSize = 10;  ///< font size below which a wrapped text is not reduced to fit

/// Lines break after spaces and between Chinese characters, but neither before closing nor after opening punctuation.
bool forbidsBreak(char32_t before, char32_t next) {
    // A space stays with the word before it. Punctuation must be tested first, because the next
    // line would allow a break beside a character such as '，', which is above `FirstChinese`.
    if (next == ' ' || Closing.find(next) != Closing.npos || Opening.find(before) != Opening.npos) return true;
    return before != ' ' && before < FirstChinese && next < FirstChinese;
}

/// Removes the text up to the next possible line break and returns it.
std::string_view takeWord(std::string_view& text) {
    const std::string_view before = text;
    // The first character is taken unconditionally, so a text that is not empty gets shorter with
    // each call and the caller's loop ends. "ab cd" returns "ab " and leaves "cd".
    for (char32_t character = takeCharacter(text); !text.empty();) {
        std::string_view rest = text;
        const char32_t next = takeCharacter(rest);
        if (!forbidsBreak(character, next)) break;
        character = next;
        text = rest;
    }
    return before.substr(0, before.size() - text.size());
}

// If there are only spaces, `npos + 1` wraps to 0 and the result is empty.
std::string_view trimEnd(std::string_view text) { return text.substr(0, text.find_last_not_of(' ') + 1); }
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
    // Moves the element so that `x` becomes the anchor of the new alignment. From value 0 to value
    // 2 at width 100, it moves left by 100: the former left edge is now the right edge.
    if (growsWidth) setX(x() - width() * (static_cast<float>(newAlign) - static_cast<float>(align)) / 2);
    align = newAlign;
}

void Text::updateLayout() {
    mTextLayout.reset();
    if (!growsWidth && !growsHeight) return;
    const TextLayout& layout = textLayout();
    // Copies the measurements out of the layout, because `sizeChanged` drops it: do not use
    // `layout` after `setSize`.
    const Vec2 needed{layout.lines.empty() ? 0 : std::ranges::max_element(layout.lines, {}, &Line::width)->width,
                      static_cast<float>(layout.lines.size()) * layout.size * LineHeight};
    // Keeps the aligned edge or the centre in place. If the width shrinks from 100 to 60 at align
    // value 1, `x` grows by 20.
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
        // Spaces at the end of a word may exceed the width, since `endLine` removes them. The test
        // of `used` prevents an empty line before a word that is itself too wide.
        if (used > 0 && used + widthOf(trimEnd(word)) > maxWidth) endLine();
        line += word;
        used += widthOf(word);
    };
    // Runs at least once, so even an empty text has one line and `computeLayout` can take the
    // widest line without a check. A line feed at the very end adds no line.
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
            // The characters continue on the current line behind earlier words, and `append`
            // starts a new line whenever the next one does not fit.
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
    // The width of an element that grows is a result of the layout, so it cannot serve as the
    // limit here.
    const float maxWidth = growsWidth ? mMaxWidth : width();
    TextLayout layout{breakLines(text, wraps ? maxWidth : 0, size), size};
    if (maxWidth <= 0) return layout;
    if (!wraps) {
        const float widest = std::ranges::max_element(layout.lines, {}, &Line::width)->width;
        if (widest <= maxWidth) return layout;
        // Size 18 with a widest line of 120 in a width of 90 gives 13.5. The line widths are
        // scaled by the same factor instead of being measured again.
        layout.size = size * maxWidth / widest;
        for (Line& line : layout.lines) line.width *= maxWidth / widest;
        return layout;
    }
    const auto tooHigh = [&] { return static_cast<float>(layout.lines.size()) * layout.size * LineHeight > height() + 0.5f; };
    // Each smaller size needs new line breaks, as more words may fit on a line. At the minimum
    // size the text may still be too high.
    while (!growsHeight && height() > 0 && layout.size > MinWrappedSize && tooHigh())
        layout = {breakLines(text, maxWidth, layout.size - 1), layout.size - 1};
    // Balances the lines: reduces the width as long as that needs no
    // additional line, so that no single word remains at the end.
    const float step = std::max(size / 2, maxWidth / 200);
    // Width 300 and size 18 give a step of 9, so this tries 291, 282 and so on while above 150. A
    // width that would split a word is rejected. The step of at least `maxWidth / 200` limits this
    // to about 100 attempts.
    for (float narrower = maxWidth - step; layout.lines.size() > 1 && narrower > maxWidth / 2; narrower -= step) {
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
    // Height 100 with two lines of 30 leaves 40 spare. At vertical align value 1, the first line's
    // middle is at 20 + 15 = 35.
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
                // For a glyph, `radius` carries the font size and `border` the width of the
                // outline, both in pixels.
                quad.radius = layout.size * context.pixelsPerUnit();
                quad.bold = bold;
                quad.border = outlineWidth * context.pixelsPerUnit();
                quad.top = quad.bottom = context.withOpacity(glyphColor);
                list.push_back(quad);
                at.x += advance;
            }
        }
    };
    // All halos come before the first character of the text itself, so that no halo covers a
    // neighbouring character.
    if (halo.a > 0) addGlyphs(halo, haloWidth);
    addGlyphs(displayedColor(), 0);
}

Element* Text::hitTest(Vec2 local) {
    const bool takesTouches = hasHandlers("onClick") || hasHandlers("onTouchBegin");
    return takesTouches ? Element::hitTest(local) : nullptr;
}
}  // namespace ui

using namespace ui;

// Properties that affect line breaks or size are watched and update the layout. Colours,
// `haloWidth` and `verticalAlign` are only read while painting, so they are bound directly.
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
