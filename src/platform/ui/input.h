#pragma once
#include "platform/ui/text.h"

namespace ui {

enum class Key { Backspace, Delete, Left, Right, Home, End, Enter, Space, Escape, All, Tab };  ///< `All` is Ctrl+A

/// A text field with one line.
class Input : public Text {
   public:
    std::string prompt;  ///< displayed while the field is empty
    Color promptColor{0.306f, 0.373f, 0.392f, 0.7f};
    int maxLength = 0;      ///< in characters, 0 for no limit
    bool isSecret = false;  ///< displays dots, for passwords

    void setText(const std::string& text) override;
    void type(const std::string& text);  ///< inserts text at the caret
    void press(Key key);
    bool focused() const;
    void paint(PaintList&, const PaintContext&) const override;
    Element* hitTest(Vec2 local) override { return Element::hitTest(local); }
    void handleEvent(Event& event) override;

   protected:
    std::string displayedText() const override;
    Color displayedColor() const override { return text().empty() ? promptColor : color; }

   private:
    void replace(size_t from, size_t to, const std::string& insertion);
    float widthBefore(size_t caret) const;
    size_t mCaret = 0;            ///< byte offset in the text
    bool mIsAllSelected = false;  ///< the next input replaces the whole text; there are no partial selections
};
}  // namespace ui
