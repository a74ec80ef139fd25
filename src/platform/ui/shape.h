#pragma once
#include <optional>

#include "platform/ui/group.h"

namespace ui {

/// A rounded rectangle with a vertical gradient, a border and a shadow. Lengths are in UI units.
class Shape : public Element {
   public:
    Color top{0.913f, 0.882f, 0.808f, 1}, edge{0, 0, 0, 0}, shadow{0, 0, 0, 0};
    std::optional<Color> bottom;  ///< colour at the bottom; unset: `top` everywhere
    float radius = 0, border = 0, shadowY = 0, shadowSoft = 0;  ///< `edge` is the border's colour
    float fillAmount = 1;       ///< visible part of the width from the left, 0 to 1, for progress bars
    float from = 0, sweep = 1;  ///< visible sector, for cooldowns: start and size in turns, clockwise from the top
    void paint(PaintList&, const PaintContext&) const override;
};

/// A ring or an arc, for progress and waiting.
class Ring : public Element {
   public:
    Color color;
    float thickness = 3;
    float from = 0, sweep = 1;  ///< start and size in turns, clockwise from the top
    float turnTime = 0;         ///< seconds per rotation; 0 does not rotate
    bool fades = false;         ///< fades out towards the arc's start
    void paint(PaintList&, const PaintContext&) const override;
};

/// A progress bar: animates the `fillAmount` of its child "fill".
class Bar : public Group {
   public:
    float value() const { return mValue; }
    void setValue(float value);  ///< 0 to 1

   private:
    float mValue = 0;
    bool mWasFilled = false;  ///< false: the next value is set without an animation
};
}  // namespace ui
