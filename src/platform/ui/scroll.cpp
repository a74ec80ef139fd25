#include <algorithm>
#include <cmath>

#include "platform/ui/list.h"
#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"
#include "platform/loop.h"

namespace ui {
namespace {
constexpr float ScrollDistance = 10;  ///< a finger that moves less still clicks
constexpr float WheelStep = 80;
constexpr float Friction = 4;         ///< part of the speed that is lost in a second, at the beginning
constexpr float MinSpeed = 20;
constexpr double RestTime = 0.05;     ///< a finger that rests so long before it lets go throws nothing
}  // namespace

Scroll::Scroll() {
    clips = opaque = true;
    bleed = 8;  // shadows and frames of what stands at the edge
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

void Scroll::scrollTo(Vec2 place) {
    const Vec2 most = scrollRange();
    const Vec2 shift{-std::clamp(place.x, 0.0f, most.x), -std::clamp(place.y, 0.0f, most.y)};
    if (shift == mContentOffset) return;
    mContentOffset = shift;
    onScrolled();
}

void Scroll::sizeChanged(Vec2 before) {
    Group::sizeChanged(before);
    scrollTo(scrolled());
}

/// A thin mark beside the content shows which part of it is seen.
void Scroll::paint(PaintList& list, const PaintContext& place) const {
    Group::paint(list, place);
    const float hidden = scrollRange().y;
    if (hidden < 1) return;
    constexpr float Distance = 5, Thickness = 4;
    constexpr Color Soft{0.306f, 0.373f, 0.392f, 0.35f};
    const float whole = height() + hidden, top = scrolled().y / whole * height();
    Quad mark = place.quad({width() + Distance, top, Thickness, height() * height() / whole});
    mark.radius = Thickness / 2 * place.pixelsPerUnit();
    mark.top = mark.bottom = place.withOpacity(Soft);
    list.push_back(mark);
}

void Scroll::handleEvent(Event& event) {
    Group::handleEvent(event);
    const Vec2 most = scrollRange();
    const auto along = [most](Vec2 way) { return Vec2{most.x > 0 ? way.x : 0, most.y > 0 ? way.y : 0}; };
    const double now = Loop::get().time().unscaledNow;
    const Touch* touch = Root::get().touch(event.touchId);
    const bool scrolls = touch && touch->claimedBy.get() == this;
    if (event.type == "onTouchBegin") {
        mSpeed = {};
        event.captureTouch();
    } else if (event.type == "onTouchMove") {
        const Vec2 way = along(event.totalDelta);
        if (!scrolls && std::max(std::abs(way.x), std::abs(way.y)) < ScrollDistance) return;
        if (!event.claimTouch()) return;
        const Vec2 step = along(event.delta);
        scrollTo(scrolled() - step);
        mSpeed = step * (1 / std::max(Loop::get().time().unscaledDt, 0.001f));
        mLastMove = now;
    } else if (event.type == "onTouchEnd" && scrolls) {
        if (now - mLastMove > RestTime) mSpeed = {};
        Root::get().keepTicking(*this);
    } else if (event.type == "onWheel" && (most.x > 0 || most.y > 0)) {
        const float way = static_cast<float>(event.data.as<double>()) * WheelStep;
        scrollTo(scrolled() - (most.y > 0 ? Vec2{0, way} : Vec2{way, 0}));
        event.stopPropagation();
    }
}

bool Scroll::tick(float dt) {
    mSpeed = mSpeed * std::exp(-Friction * dt);
    const Vec2 before = mContentOffset;
    scrollTo(scrolled() - mSpeed * dt);
    return mContentOffset != before && std::hypot(mSpeed.x, mSpeed.y) > MinSpeed;
}
}  // namespace ui

using namespace ui;

static ClassBinding<Scroll, Group> scroll("UI.Scroll", {
    {"new", &ui::createElement<Scroll>},
    {"scrolled", property(&Scroll::scrolled, &Scroll::scrollTo)},
});
