#pragma once
#include "platform/ui/element.h"

namespace ui {

/// Shows a component above everything else, in the middle of the screen. A modal one darkens what lies behind and keeps
/// touches from it; onClickOutside tells of them. The component's motions "in" and "out" play when it comes and goes.
class Window : public Group {
   public:
    bool modal = true;
    Color veil{0.071f, 0.133f, 0.165f, 0.78f};
    Group* contentPane() const { return mContent.get(); }
    void setContentPane(Group* content);
    void show();
    void hide();      ///< it can be shown again
    bool isShowing() const { return parent() != nullptr && !mIsClosing; }
    void center();

    void paint(PaintList&, const PaintContext&) const override;
    Element* hitTest(Vec2 local) override;
    void handleEvent(Event& event) override;

   private:
    Ref<Group> mContent;
    bool mIsClosing = false;
};
}  // namespace ui
