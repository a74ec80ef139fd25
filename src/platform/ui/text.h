#pragma once
#include <optional>

#include "platform/ui/element.h"

namespace ui {

/// Lines of text in its own rectangle. Letters that find no room get smaller, nothing is cut. It lets touches through
/// unless somebody listens for them.
class Text : public Element {
   public:
    static constexpr float LineHeight = 1.5f;  ///< in letter sizes

    // After a change in code call `restyle`; scripts and packages need not.
    Color color{0.141f, 0.204f, 0.227f, 1}, halo{0, 0, 0, 0};
    float haloWidth = 2;
    float size = 18;
    bool bold = false;
    bool wraps = false;                             ///< into lines of like length
    bool growsWidth = false, growsHeight = false;   ///< as large as its letters need
    Align align = Align::Start, verticalAlign = Align::Middle;
    void updateLayout();
    void setMaxWidth(float width);  ///< for one that grows: no wider than this, 0 for any
    void setAlign(Align align);  ///< also which side stays in place when the text grows

    std::string text() const override { return mText; }
    void setText(const std::string& text) override;
    void paint(PaintList&, const PaintContext&) const override;
    Element* hitTest(Vec2 local) override;

   protected:
    struct Line {
        std::string text;
        float width;
    };
    struct TextLayout {
        std::vector<Line> lines;
        float size;
    };
    const TextLayout& textLayout() const;
    virtual std::string displayedText() const { return mText; }
    virtual Color displayedColor() const { return color; }
    Vec2 lineStart(const Line& line, size_t index) const;  ///< of its middle's left end
    void sizeChanged(Vec2) override { mTextLayout.reset(); }

   private:
    TextLayout computeLayout() const;
    std::vector<Line> breakLines(const std::string& text, float room, float letterSize, bool* splitsWord = nullptr) const;
    std::string mText;
    float mMaxWidth = 0;
    mutable std::optional<TextLayout> mTextLayout;
};

enum class Key { Backspace, Delete, Left, Right, Home, End, Enter, Space, Escape, All, Tab };

/// A line that the player writes.
class Input : public Text {
   public:
    std::string prompt;  ///< shown while it is empty
    Color promptColor{0.306f, 0.373f, 0.392f, 0.7f};
    int maxLength = 0;   ///< in letters, 0 for any
    bool isSecret = false;

    void setText(const std::string& text) override;
    void type(const std::string& text);
    void press(Key key);
    bool focused() const;
    void paint(PaintList&, const PaintContext&) const override;
    Element* hitTest(Vec2 local) override { return Element::hitTest(local); }
    void handleEvent(Event& event) override;

   protected:
    std::string displayedText() const override;
    Color displayedColor() const override { return text().empty() ? promptColor : color; }

   private:
    void replace(size_t from, size_t to, const std::string& by);
    float widthBefore(size_t caret) const;
    size_t mCaret = 0;  ///< in bytes
    bool mIsAllSelected = false;  ///< the whole text, which the next letter replaces
};
}  // namespace ui
