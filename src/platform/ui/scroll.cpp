/*
 * Scrolls a group's children by an offset that touches, the wheel and scripts change, and draws a
 * bar for the vertical position. The input handlers set the offset through `scrollTo`, which
 * clamps it to the hidden part of the content. While a touch moves, its speed is measured; its end
 * hands that speed to `tick`, which continues the movement until it is slow or reaches an edge.
 */
#include "platform/ui/scroll.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"
#include "platform/loop.h"

namespace ui {
namespace {
constexpr float WheelStep = 80;       ///< UI units per step of the wheel
constexpr float Friction = 4;         ///< decay rate of the speed after the touch ended, per second
constexpr float MinSpeed = 20;        ///< UI units per second; slower scrolling stops
constexpr double RestTime = 0.05;     ///< seconds; a touch that rests this long before its end leaves no speed
}  // namespace

Scroll::Scroll() {
    clips = opaque = true;
    bleed = 8;  // keeps shadows and borders of children at the edge visible
}

Vec2 Scroll::contentSize() const {
    Vec2 size;
    for (const auto& child : mChildren) {
        if (!child->isShown()) continue;
        size = {std::max(size.x, child->x() + child->width()), std::max(size.y, child->y() + child->height())};
    }
    return size;
}

Vec2 Scroll::scrollRange() const {
    const Vec2 size = contentSize();
    return {std::max(0.0f, size.x - width()), std::max(0.0f, size.y - height())};
}

void Scroll::scrollTo(Vec2 position) {
    const Vec2 range = scrollRange();
    // The offset is the negated position. Content 500 high in a height of 200 has a range of 300,
    // so position 350 becomes offset -300.
    const Vec2 offset{-std::clamp(position.x, 0.0f, range.x), -std::clamp(position.y, 0.0f, range.y)};
    if (offset == mContentOffset) return;
    mContentOffset = offset;
    onScrolled();
}

void Scroll::sizeChanged(Vec2 before) {
    Group::sizeChanged(before);
    // The range may have shrunk, so this clamps the current position again.
    scrollTo(scrolled());
}

/// Adds a thin vertical scroll bar beside the content.
void Scroll::paint(PaintList& list, const PaintContext& context) const {
    Group::paint(list, context);
    const float hidden = scrollRange().y;
    if (hidden < 1) return;
    constexpr float Distance = 5, Thickness = 4;
    constexpr Color Soft{0.306f, 0.373f, 0.392f, 0.35f};
    // At height 200 with 300 hidden, the bar is 200 * 200 / 500 = 80 long. Scrolled to 300, it
    // starts at 120 and so ends exactly at 200.
    const float contentHeight = height() + hidden, top = scrolled().y / contentHeight * height();
    Quad bar = context.quad({width() + Distance, top, Thickness, height() * height() / contentHeight});
    bar.radius = Thickness / 2 * context.pixelsPerUnit();
    bar.top = bar.bottom = context.withOpacity(Soft);
    list.push_back(bar);
}

void Scroll::handleEvent(Event& event) {
    Group::handleEvent(event);
    const Vec2 range = scrollRange();
    const auto onScrollAxes = [range](Vec2 offset) { return Vec2{range.x > 0 ? offset.x : 0, range.y > 0 ? offset.y : 0}; };
    const double now = Loop::get().time().unscaledNow;
    const Touch* touch = Root::get().touch(event.touchId);
    const bool scrolls = touch && touch->claimedBy.get() == this;
    if (event.type == "onTouchBegin") {
        mSpeed = mTouchSpeed = {};
        event.captureTouch();
    } else if (event.type == "onTouchMove") {
        const Vec2 total = onScrollAxes(event.totalDelta);
        // The threshold applies only until the touch is claimed. After that, small moves scroll
        // too, even back near the start.
        if (!scrolls && std::max(std::abs(total.x), std::abs(total.y)) < DragDistance) return;
        if (!event.claimTouch()) return;
        const Vec2 delta = onScrollAxes(event.delta);
        scrollTo(scrolled() - delta);
        if (now != mLastMove) mTouchSpeed = {};  // the moves within one frame add up
        // Moves of 5 and 3 units in a frame of 0.02 s give 250 + 150 = 400 units per second. The
        // lower bound avoids a division by zero.
        mTouchSpeed = mTouchSpeed + delta * (1 / std::max(Loop::get().time().unscaledDt, 0.001f));
        mLastMove = now;
    } else if (event.type == "onTouchEnd" && scrolls) {
        mSpeed = now - mLastMove > RestTime ? Vec2{} : mTouchSpeed;
        Root::get().keepTicking(*this);
    } else if (event.type == "onWheel" && (range.x > 0 || range.y > 0)) {
        const float distance = static_cast<float>(event.data.as<double>()) * WheelStep;
        // The wheel scrolls sideways only if nothing is hidden vertically.
        scrollTo(scrolled() - (range.y > 0 ? Vec2{0, distance} : Vec2{distance, 0}));
        event.stopPropagation();
    }
}

bool Scroll::tick(float dt) {
    mSpeed = mSpeed * std::exp(-Friction * dt);
    const Vec2 before = mContentOffset;
    scrollTo(scrolled() - mSpeed * dt);
    // At an edge `scrollTo` leaves the offset unchanged, which ends the scrolling even at high
    // speed.
    return mContentOffset != before && std::hypot(mSpeed.x, mSpeed.y) > MinSpeed;
}
}  // namespace ui

using namespace ui;

static ClassBinding<Scroll, Group> scroll("UI.Scroll", {
    {"new", &ui::createElement<Scroll>},
    {"scrolled", property(&Scroll::scrolled, &Scroll::scrollTo)},
});
