#pragma once
#include "platform/ui/group.h"

namespace ui {

/// A group with scrollable content, moved by touch or mouse wheel.
class Scroll : public Group {
   public:
    Scroll();
    /// The scroll position in UI units; 0,0 shows the beginning.
    Vec2 scrolled() const { return Vec2{} - mContentOffset; }
    void scrollTo(Vec2 position);  ///< clamps to the content
    virtual Vec2 contentSize() const;

    void paint(PaintList&, const PaintContext&) const override;
    void handleEvent(Event& event) override;
    bool tick(float dt) override;

   protected:
    void sizeChanged(Vec2 before) override;
    virtual void onScrolled() {}

   private:
    Vec2 scrollRange() const;  ///< largest scroll position
    Vec2 mTouchSpeed;          ///< of the touch in the last frame in which it moved, UI units per second
    Vec2 mSpeed;               ///< of the scrolling that continues after a touch, UI units per second
    double mLastMove = 0;      ///< unscaled time of the touch's last move
};
}  // namespace ui
