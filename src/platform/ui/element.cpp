/*
 * Keeps the geometry, visibility and dragging of the elements in the UI tree. A new size or a
 * change of visibility makes the parent arrange its children, while a resized parent reaches an
 * element through `parentResized`, which follows the flags set by `setRelations`. Points are
 * converted between spaces one parent at a time, about each element's pivot. `dispose` takes an
 * element out of the tree at once but leaves its deletion to the loop.
 */
#include "platform/ui/element.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/loop.h"
#include "platform/ui/binding_helpers.h"
#include "platform/ui/localisation.h"
#include "platform/ui/root.h"

namespace ui {
namespace {
enum Edge : uint8_t { Left = 1, Right = 2, Center = 4, Top = 8, Bottom = 16, Middle = 32, Safe = 64 };
constexpr std::pair<std::string_view, uint8_t> EdgeNames[] = {
    {"left", Left}, {"right", Right}, {"center", Center}, {"top", Top}, {"bottom", Bottom}, {"middle", Middle},
    {"safe", Safe}};

// Positive angles turn clockwise because y points down: a quarter turn takes (1, 0) to (0, 1),
// which is below.
Vec2 rotated(Vec2 v, float radians) {
    if (radians == 0) return v;
    const float c = std::cos(radians), s = std::sin(radians);
    return {v.x * c - v.y * s, v.x * s + v.y * c};
}

/// Moves or resizes an element along one axis after its parent grew by `more`. `near`, `far` and `middle` are its relations.
void followParent(float& start, float& length, float more, bool near, bool far, bool middle) {
    // If the parent grows by 100, an element tied to both edges gets 100 longer, one tied to the
    // far edge moves by 100 and one tied to the middle by 50. Otherwise nothing changes, since
    // positions count from the near edge.
    if (near && far)
        length += more;
    else if (far)
        start += more;
    else if (middle)
        start += more / 2;
}
}  // namespace

Vec2 PaintContext::toPixels(Vec2 local) const { return origin + rotated({local.x * scale.x, local.y * scale.y}, angle); }

Quad PaintContext::quad(Rect part) const {
    Quad quad;
    const Vec2 size{part.width * scale.x, part.height * scale.y};
    // Only the middle is rotated. The rectangle around it keeps its upright form, and the quad
    // carries the angle separately.
    const Vec2 middle = toPixels({part.x + part.width / 2, part.y + part.height / 2});
    quad.rect = {middle.x - size.x / 2, middle.y - size.y / 2, size.x, size.y};
    quad.clip = clip;
    quad.angle = angle;
    quad.grey = grey;
    return quad;
}

float Element::radians() const { return angle * std::numbers::pi_v<float> / 180; }

void Element::setPlace(float x, float y) {
    mRect.x = x;
    mRect.y = y;
}

void Element::setSize(float width, float height) {
    // Without this return, a parent whose `arrange` sets the sizes of its children would be called
    // again and again.
    if (width == mRect.width && height == mRect.height) return;
    const Vec2 before{mRect.width, mRect.height};
    mRect.width = width;
    mRect.height = height;
    sizeChanged(before);
    if (mParent) mParent->arrange();
}

void Element::setVisible(bool visible) {
    if (visible == mVisible) return;
    mVisible = visible;
    if (mParent) mParent->arrange();
}

void Element::setRelations(const std::string& edges) {
    mEdges = 0;
    for (std::string_view rest = edges; !rest.empty();) {
        // Without a further space `find` returns npos, which the minimum turns into the remaining
        // length. "right bottom" gives 5 and then 6. Two spaces in a row give an empty name, which
        // is rejected.
        const size_t end = std::min(rest.find(' '), rest.size());
        const auto known = std::ranges::find(EdgeNames, rest.substr(0, end), &std::pair<std::string_view, uint8_t>::first);
        if (known == std::end(EdgeNames)) throw FormatError("unknown relation in \"" + edges + "\"");
        mEdges |= known->second;
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

bool Element::fills(bool horizontally) const {
    const uint8_t both = horizontally ? Left | Right : Top | Bottom;
    // "safe" counts for both axes, because it sets width and height.
    return (mEdges & both) == both || (mEdges & Safe);
}

void Element::parentResized(Vec2 before, Vec2 now) {
    // "safe" overrides the other relations and leaves the notch free on both sides: with a parent
    // 1400 wide and a notch of 40, x becomes 40 and the width 1320.
    if (mEdges & Safe) {
        const float notch = Root::get().notch();
        setPlace(notch, 0);
        return setSize(now.x - 2 * notch, now.y);
    }
    // Works on a copy. If `mRect` were changed directly, `setSize` would find no difference and
    // skip `sizeChanged` and the parent's `arrange`.
    Rect rect = mRect;
    followParent(rect.x, rect.width, now.x - before.x, mEdges & Left, mEdges & Right, mEdges & Center);
    followParent(rect.y, rect.height, now.y - before.y, mEdges & Top, mEdges & Bottom, mEdges & Middle);
    setPlace(rect.x, rect.y);
    setSize(rect.width, rect.height);
}

void Element::makeFullScreen() {
    // The relations only add later differences to the size, so the element must also get the full
    // size now.
    setRelations("left right top bottom");
    setPlace(0, 0);
    setSize(Root::get().width(), Root::get().height());
}

void Element::applyTranslation(std::string_view path, const std::string& text, const std::string& before) {
    // A text that no longer equals `before` was changed in the meantime and is kept. This base
    // version handles only the element itself, which is the empty path.
    if (path.empty() && (before.empty() || this->text() == before)) setText(text);
}

void Element::setHidesEmpty(bool hides) {
    mHidesEmpty = hides;
    contentChanged();
}
void Element::contentChanged() {
    for (Element* at = this; at; at = at->mParent) {  // a group may be empty because of its child
        const bool hidden = at->mHidesEmpty && at->isEmpty();
        // Goes on to the parents even if nothing changed here, since their emptiness is judged
        // separately.
        if (hidden == at->mHidden) continue;
        at->mHidden = hidden;
        if (at->mParent) at->mParent->arrange();
    }
}

void Element::setTextId(int32_t id) {
    mTextId = id;
    refreshText();
}
void Element::refreshText() {
    // A negative id keeps the present text, so texts set directly survive a change of language.
    if (mTextId >= 0) setText(tableText(mTextId));
}

void Element::setUrlId(int32_t id) {
    if (id == mUrlId) return;
    mUrlId = id;
    if (id < 0) return setUrl("");
    if (const auto icon = tableIcon(id)) setUrl(*icon);
}

bool Element::isOnScreen() const {
    const Element* top = this;
    while (top->mParent) top = top->mParent;
    return Root::exists() && top == &Root::get();
}

Element::~Element() {
    if (mObject) mObject->destroy();
}
SceneObject& Element::sceneObject() {
    if (!mObject) {
        mObject = &SceneObject::create(name);
        // The object must outlast a change of scene, because it belongs to the element, whose
        // destructor destroys it.
        mObject->keepAcrossScenes();
    }
    return *mObject;
}
void Element::removeFilter(const Filter& filter) {
    std::erase_if(mFilters, [&](const auto& each) { return each.get() == &filter; });
}

void Element::removeFromParent() {
    if (mParent) mParent->remove(this);
}

void Element::dispose() {
    if (mDisposed) return;
    // Set before the removal, so that a nested or repeated call returns at once.
    mDisposed = true;
    removeFromParent();
    if (auto owned = Root::get().takeDetached(this)) {
        HandleTable::release(*this);
        // Deletion is deferred because `dispose` may be called from one of the element's own
        // handlers, which still uses it afterwards.
        Loop::deleteLater(std::move(owned));
    }
}

// Scales and rotates about the pivot, which itself stays in place. With x 10, width 100, pivot
// 0.5, scale 2 and no angle, the left edge 0 lies 50 before the pivot, so it lands at 10 + 50 -
// 100 = -40.
Vec2 Element::toParent(Vec2 local) const {
    const Vec2 fixed{pivot.x * mRect.width, pivot.y * mRect.height};
    const Vec2 from = local - fixed;
    return Vec2{mRect.x, mRect.y} + fixed + rotated({from.x * scale.x, from.y * scale.y}, radians());
}
// Undoes the steps of `toParent` in reverse order: first the place, then the rotation, then the
// scale. An axis with scale 0 can't be reversed and yields the pivot instead of a division by
// zero.
Vec2 Element::fromParent(Vec2 point) const {
    const Vec2 fixed{pivot.x * mRect.width, pivot.y * mRect.height};
    const Vec2 from = rotated(point - Vec2{mRect.x, mRect.y} - fixed, -radians());
    return fixed + Vec2{scale.x ? from.x / scale.x : 0, scale.y ? from.y / scale.y : 0};
}
Vec2 Element::toRoot(Vec2 local) const {
    // Stops at the topmost element, whose own place and scale are not applied. For a detached
    // element the result is therefore in the space of its topmost parent.
    for (const Element* at = this; at->mParent; at = at->mParent) local = at->toParent(local) + at->mParent->contentOffset();
    return local;
}
// The recursion first converts down to the parent's space, then subtracts the content offset that
// `toRoot` adds.
Vec2 Element::toLocal(Vec2 root) const {
    return mParent ? fromParent(mParent->toLocal(root) - mParent->contentOffset()) : root;
}

Element* Element::hitTest(Vec2 local) { return bounds().contains(local) ? this : nullptr; }

void Element::handleEvent(Event& event) {
    if (!draggable) return;
    // Capturing keeps the moves coming when the finger leaves the element.
    if (event.type == "onTouchBegin") return event.captureTouch();
    const Touch* touch = Root::get().touch(event.touchId);
    // Read before `claimTouch` below, so it is still false during the move that starts the drag.
    // That is how onDragStart is raised once.
    const bool dragged = touch && touch->claimedBy.get() == this;
    const auto raise = [&](const char* type) {
        // Raised on a copy, because `dispatch` overwrites the sender and the original event still
        // has its own type to keep.
        Event dragEvent = event;
        dragEvent.type = type;
        dispatch(dragEvent);
    };
    if (event.type == "onTouchMove") {
        if (!dragged && std::hypot(event.totalDelta.x, event.totalDelta.y) < DragDistance) return;
        if (!event.claimTouch()) return;
        // The first step makes up for the moves held back below `DragDistance`. After two moves of
        // 6 to the right, the first is ignored and the second shifts the element by all 12; later
        // ones add only their own delta.
        const Vec2 offset = dragged ? event.delta : event.totalDelta;
        setPlace(x() + offset.x, y() + offset.y);
        if (!dragged) raise("onDragStart");
        raise("onDragMove");
    } else if (event.type == "onTouchEnd" && dragged) {
        raise("onDragEnd");
    }
}
}  // namespace ui

using namespace ui;

// Both axes share the three values of `Align`, so "left" and "top" are the same.
static EnumBinding<Align> alignNames("UI.Align", {
    {"left", 0}, {"center", 1}, {"right", 2}, {"top", 0}, {"middle", 1}, {"bottom", 2}});

// `scale` writes both axes but reads only the horizontal one.
static ClassBinding<Element, Dispatcher> element("UI.Object", {
    {"new", &ui::createElement<Element>},
    {"name", &Element::name},
    {"data", &Element::data},
    {"touchable", &Element::touchable},
    {"draggable", &Element::draggable},
    {"stretches", &Element::stretches},
    {"urlid", property(&Element::urlId, &Element::setUrlId)},
    {"hidesEmpty", property(&Element::hidesEmpty, &Element::setHidesEmpty)},
    {"grey", &Element::grey},
    {"alpha", &Element::alpha},
    {"angle", &Element::angle},
    {"pivot", &Element::pivot},
    {"scale", property(+[](Element& e) { return e.scale.x; }, +[](Element& e, float v) { e.scale = {v, v}; })},
    {"scaleX", property(+[](Element& e) { return e.scale.x; }, +[](Element& e, float v) { e.scale.x = v; })},
    {"scaleY", property(+[](Element& e) { return e.scale.y; }, +[](Element& e, float v) { e.scale.y = v; })},
    {"x", property(&Element::x, &Element::setX)},
    {"y", property(&Element::y, &Element::setY)},
    {"width", property(&Element::width, &Element::setWidth)},
    {"height", property(&Element::height, &Element::setHeight)},
    {"visible", property(&Element::visible, &Element::setVisible)},
    {"parent", property(&Element::parent)},
    {"isOnScreen", property(&Element::isOnScreen)},
    {"SetPlace", &Element::setPlace},
    {"SetSize", &Element::setSize},
    {"SetRelations", &Element::setRelations},
    {"MakeFullScreen", &Element::makeFullScreen},
    {"RemoveFromParent", &Element::removeFromParent},
    {"Dispose", &Element::dispose},
    {"Click", method([](Element& e) { return Root::get().click(e); })},
    {"Animate", method([](Element& e, const std::string& field, float to, float seconds, std::function<void()> done) {
         const TweenField& moving = TweenField::find(field);
         Root::get().tweens().start(e, moving, moving.get(e), to, seconds, 0, std::move(done));
     })},
    UI_EVENT(onClick),
    UI_EVENT(onTouchBegin),
    UI_EVENT(onTouchMove),
    UI_EVENT(onTouchEnd),
    UI_EVENT(onDragStart),
    UI_EVENT(onDragMove),
    UI_EVENT(onDragEnd),
});
