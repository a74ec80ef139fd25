#pragma once
#include <optional>

#include "platform/ui/element.h"

namespace ui {

/// A label or paragraph. A text that does not fit into the element's rectangle is drawn smaller, never cut off. Touches
/// pass through unless there are handlers for onClick or onTouchBegin.
class Text : public Element {
   public:
    static constexpr float LineHeight = 1.5f;  ///< in font sizes

    // C++ code calls `updateLayout` after it changed one of these. Scripts and packages do not need to.
    Color color{0.141f, 0.204f, 0.227f, 1}, halo{0, 0, 0, 0};
    float haloWidth = 2;  ///< UI units on each side of a character
    float size = 18;      ///< font size in UI units
    bool bold = false;
    bool wraps = false;                             ///< breaks lines, balanced to similar lengths
    bool growsWidth = false, growsHeight = false;   ///< resizes the element to its text
    Align align = Align::Start, verticalAlign = Align::Middle;
    void updateLayout();
    void setMaxWidth(float width);  ///< limits `growsWidth`; 0 for no limit
    void setAlign(Align align);  ///< with `growsWidth`, also the edge that stays in place

    std::string text() const override { return mText; }
    void setText(const std::string& text) override;
    void paint(PaintList&, const PaintContext&) const override;
    Element* hitTest(Vec2 local) override;

   protected:
    struct Line {
        std::string text;
        float width;  ///< in UI units
    };
    struct TextLayout {
        std::vector<Line> lines;
        float size;  ///< font size after shrinking
    };
    const TextLayout& textLayout() const;
    virtual std::string displayedText() const { return mText; }
    virtual Color displayedColor() const { return color; }
    Vec2 lineStart(const Line& line, size_t index) const;  ///< left end of the line, at half of its height
    void sizeChanged(Vec2) override { mTextLayout.reset(); }

   private:
    TextLayout computeLayout() const;
    std::vector<Line> breakLines(const std::string& text, float maxWidth, float fontSize, bool* splitsWord = nullptr) const;
    std::string mText;
    float mMaxWidth = 0;
    mutable std::optional<TextLayout> mTextLayout;  // computed at the next use after a change
};
}  // namespace ui
