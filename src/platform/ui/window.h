#pragma once
#include "platform/ui/group.h"

namespace ui {

/// A dialog: displays a component in the centre of the screen, above everything else. A modal window darkens the screen
/// behind it and catches the touches there; clicks raise onClickOutside. The component's transitions "in" and "out"
/// play when the window opens and closes.
class Window : public Group {
   public:
    bool modal = true;
    Color veil{0.071f, 0.133f, 0.165f, 0.78f};  ///< drawn over the screen behind a modal window
    Group* contentPane() const { return mContent.get(); }
    void setContentPane(Group* content);
    void show();
    void hide();      ///< `show` can open the window again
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
