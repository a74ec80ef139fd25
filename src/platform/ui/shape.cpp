/*
 * Turns rounded rectangles and rings into quads for the paint list, and animates progress bars.
 * The shapes compute their quads from their fields at each paint, with lengths converted to
 * pixels. A bar has no drawing of its own: it tweens the `fillAmount` of a child, which
 * `Shape::paint` then reads.
 */
#include "platform/ui/shape.h"

#include <algorithm>

#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"
#include "platform/loop.h"

namespace ui {

void Shape::paint(PaintList& list, const PaintContext& context) const {
    if (fillAmount <= 0) return;
    // With width 100, height 10 and radius 5, an amount of 0.02 gives max(2, min(10, 10)) = 10
    // units.
    Rect filled = bounds();
    // At least as wide as its round ends, so that a small amount is visible as a dot.
    if (fillAmount < 1) filled.width = std::max(width() * fillAmount, std::min(2 * radius, height()));
    Quad quad = context.quad(filled);
    const float unit = context.pixelsPerUnit();
    // The shadow goes into the list before the shape, so it lies behind it. It has the filled
    // width and thus follows the progress.
    if (shadow.a > 0) {
        Quad below = context.quad({filled.x, filled.y + shadowY, filled.width, filled.height});
        below.radius = (radius + shadowSoft * 0.3f) * unit;
        below.top = below.bottom = context.withOpacity(shadow);
        below.edgeFade = shadowSoft * unit;
        list.push_back(below);
    }
    quad.radius = radius * unit;
    quad.top = context.withOpacity(top);
    quad.bottom = context.withOpacity(bottom.value_or(top));
    quad.edge = context.withOpacity(edge);
    quad.border = border * unit;
    quad.from = from;
    quad.sweep = sweep;
    list.push_back(quad);
}

void Ring::paint(PaintList& list, const PaintContext& context) const {
    const int parts = fades ? 16 : 1;
    // The remainder is taken in double precision, before the cast, so the rotation stays smooth at
    // large times. With `turnTime` 2, time 7 gives 3.5 turns, so 0.5.
    const float rotation = turnTime > 0 ? static_cast<float>(std::fmod(Loop::get().time().unscaledNow / turnTime, 1)) : 0;
    for (int i = 0; i < parts; ++i) {
        Quad quad = context.quad(bounds());
        quad.kind = Quad::Ring;
        quad.radius = quad.rect.width / 2;
        quad.border = thickness * context.pixelsPerUnit();
        quad.sweep = sweep / static_cast<float>(parts);
        quad.from = from + rotation + quad.sweep * static_cast<float>(i);
        quad.top = context.withOpacity(color);
        // A fading arc consists of 16 pieces: the first has 1/16 of the opacity, the last all of
        // it.
        quad.top.a *= static_cast<float>(i + 1) / static_cast<float>(parts);
        quad.bottom = quad.top;
        list.push_back(quad);
    }
}

void Bar::setValue(float value) {
    mValue = std::clamp(value, 0.0f, 1.0f);
    Element* bar = child("fill");
    // Without the child, `mWasFilled` stays false, so the first value after the child was added is
    // not animated either.
    if (!bar) return;
    const TweenField& amount = TweenField::find("fillAmount");
    constexpr float FillTime = 0.3f;
    const bool isAnimated = std::exchange(mWasFilled, true) && isOnScreen();
    // An animation starts at the amount shown now, so a new value during a running one causes no
    // jump.
    Root::get().tweens().start(*bar, amount, isAnimated ? amount.get(*bar) : mValue, mValue, FillTime);
}
}  // namespace ui

using namespace ui;

static ClassBinding<Shape, Element> shape("UI.Shape", {
    {"new", &ui::createElement<Shape>},
    {"top", &Shape::top},
    {"bottom", &Shape::bottom},
    {"edge", &Shape::edge},
    {"shadow", &Shape::shadow},
    {"radius", &Shape::radius},
    {"border", &Shape::border},
    {"shadowY", &Shape::shadowY},
    {"shadowSoft", &Shape::shadowSoft},
    {"fillAmount", &Shape::fillAmount},
    {"from", &Shape::from},
    {"sweep", &Shape::sweep},
});
static ClassBinding<Ring, Element> ring("UI.Ring", {
    {"new", &ui::createElement<Ring>},
    {"color", &Ring::color},
    {"thickness", &Ring::thickness},
    {"from", &Ring::from},
    {"sweep", &Ring::sweep},
    {"turnTime", &Ring::turnTime},
    {"fades", &Ring::fades},
});
static ClassBinding<Bar, Group> bar("UI.Bar", {
    {"new", &ui::createElement<Bar>},
    {"value", property(&Bar::value, &Bar::setValue)},
});
