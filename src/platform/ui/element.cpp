#include "platform/ui/element.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/ui/controller.h"
#include "platform/ui/fill.h"
#include "platform/ui/localisation.h"
#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"
#include "platform/ui/text.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/scripts/script.h"

namespace ui {
namespace {
constexpr float Degree = std::numbers::pi_v<float> / 180;
constexpr float DragDistance = 10;  ///< UI units; a touch that moves less remains a click

enum Edge : uint8_t { Left = 1, Right = 2, Center = 4, Top = 8, Bottom = 16, Middle = 32, Safe = 64 };
constexpr std::pair<std::string_view, uint8_t> edgeNames[] = {
    {"left", Left}, {"right", Right}, {"center", Center}, {"top", Top}, {"bottom", Bottom}, {"middle", Middle},
    {"safe", Safe}};

Vec2 rotated(Vec2 v, float radians) {
    if (radians == 0) return v;
    const float c = std::cos(radians), s = std::sin(radians);
    return {v.x * c - v.y * s, v.x * s + v.y * c};
}

Rect overlap(Rect a, Rect b) {
    const float left = std::max(a.x, b.x), top = std::max(a.y, b.y);
    return {left, top, std::max(0.0f, std::min(a.x + a.width, b.x + b.width) - left),
            std::max(0.0f, std::min(a.y + a.height, b.y + b.height) - top)};
}

/// Moves or resizes an element along one axis after its parent grew
/// by `more`. `near`, `far` and `middle` are its relations.
void resizeEdge(float& start, float& length, float more, bool near, bool far, bool middle) {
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
    const Vec2 middle = toPixels({part.x + part.width / 2, part.y + part.height / 2});
    quad.rect = {middle.x - size.x / 2, middle.y - size.y / 2, size.x, size.y};
    quad.clip = clip;
    quad.angle = angle;
    quad.grey = grey;
    return quad;
}

// ------------------------------------------------------------------ Element

void Element::setPlace(float x, float y) {
    mRect.x = x;
    mRect.y = y;
}

void Element::setSize(float width, float height) {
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
        const size_t end = std::min(rest.find(' '), rest.size());
        const auto known = std::ranges::find(edgeNames, rest.substr(0, end), &std::pair<std::string_view, uint8_t>::first);
        if (known == std::end(edgeNames)) throw FormatError("unknown relation in \"" + edges + "\"");
        mEdges |= known->second;
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

bool Element::fills(bool horizontally) const {
    const uint8_t both = horizontally ? Left | Right : Top | Bottom;
    return (mEdges & both) == both || (mEdges & Safe);
}

void Element::parentResized(Vec2 before, Vec2 now) {
    if (mEdges & Safe) {
        const float notch = Root::get().notch();
        setPlace(notch, 0);
        return setSize(now.x - 2 * notch, now.y);
    }
    Rect rect = mRect;
    resizeEdge(rect.x, rect.width, now.x - before.x, mEdges & Left, mEdges & Right, mEdges & Center);
    resizeEdge(rect.y, rect.height, now.y - before.y, mEdges & Top, mEdges & Bottom, mEdges & Middle);
    setPlace(rect.x, rect.y);
    setSize(rect.width, rect.height);
}

void Element::makeFullScreen() {
    setRelations("left right top bottom");
    setPlace(0, 0);
    setSize(Root::get().width(), Root::get().height());
}

void Element::applyTranslation(std::string_view path, const std::string& text, const std::string& before) {
    if (path.empty() && (before.empty() || this->text() == before)) setText(text);
}

void Element::setHidesEmpty(bool hides) {
    mHidesEmpty = hides;
    contentChanged();
}
void Element::contentChanged() {
    for (Element* at = this; at; at = at->mParent) {  // a group may be empty because of its child
        const bool hidden = at->mHidesEmpty && at->isEmpty();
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
    if (mTextId >= 0) setText(textOf(mTextId));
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
    mDisposed = true;
    removeFromParent();
    if (auto owned = Root::get().takeDetached(this)) {
        HandleTable::release(*this);
        if (Loop::exists()) Loop::get().deleteLater(std::move(owned));
    }
}

Vec2 Element::toParent(Vec2 local) const {
    const Vec2 fixed{pivot.x * mRect.width, pivot.y * mRect.height};
    const Vec2 from = local - fixed;
    return Vec2{mRect.x, mRect.y} + fixed + rotated({from.x * scale.x, from.y * scale.y}, angle * Degree);
}
Vec2 Element::fromParent(Vec2 point) const {
    const Vec2 fixed{pivot.x * mRect.width, pivot.y * mRect.height};
    const Vec2 from = rotated(point - Vec2{mRect.x, mRect.y} - fixed, -angle * Degree);
    return fixed + Vec2{scale.x ? from.x / scale.x : 0, scale.y ? from.y / scale.y : 0};
}
Vec2 Element::toRoot(Vec2 local) const {
    for (const Element* at = this; at->mParent; at = at->mParent) local = at->toParent(local) + at->mParent->contentOffset();
    return local;
}
Vec2 Element::toLocal(Vec2 root) const {
    return mParent ? fromParent(mParent->toLocal(root) - mParent->contentOffset()) : root;
}

Element* Element::hitTest(Vec2 local) { return bounds().contains(local) ? this : nullptr; }

void Element::handleEvent(Event& event) {
    if (!draggable) return;
    if (event.type == "onTouchBegin") return event.captureTouch();
    const Touch* touch = Root::get().touch(event.touchId);
    const bool dragged = touch && touch->claimedBy.get() == this;
    const auto raise = [&](const char* type) {
        Event dragEvent = event;
        dragEvent.type = type;
        dispatch(dragEvent);
    };
    if (event.type == "onTouchMove") {
        if (!dragged && std::hypot(event.totalDelta.x, event.totalDelta.y) < DragDistance) return;
        if (!event.claimTouch()) return;
        const Vec2 offset = dragged ? event.delta : event.totalDelta;
        setPlace(x() + offset.x, y() + offset.y);
        if (!dragged) raise("onDragStart");
        raise("onDragMove");
    } else if (event.type == "onTouchEnd" && dragged) {
        raise("onDragEnd");
    }
}

// ------------------------------------------------------------------ Group

Group::Group() = default;
Group::~Group() = default;

Element* Group::childAt(int index) const {
    return index < 0 || index >= childCount() ? nullptr : mChildren[static_cast<size_t>(index)].get();
}

Element* Group::child(std::string_view path) const {
    const size_t dot = std::min(path.find('.'), path.size());
    for (const auto& child : mChildren) {
        if (child->name != path.substr(0, dot)) continue;
        if (dot == path.size()) return child.get();
        const auto* inner = dynamic_cast<const Group*>(child.get());
        return inner ? inner->child(path.substr(dot + 1)) : nullptr;
    }
    for (const auto& child : mChildren) {
        const auto* inner = dynamic_cast<const Group*>(child.get());
        if (!inner || !inner->mDefinitions.empty()) continue;
        if (Element* found = inner->child(path)) return found;
    }
    return nullptr;
}

int Group::indexOf(const Element* child) const {
    const auto found = std::ranges::find(mChildren, child, [](const auto& c) { return c.get(); });
    return found == mChildren.end() ? -1 : static_cast<int>(found - mChildren.begin());
}

void Group::addAt(Element* child, int index) {
    if (!child || child->mDisposed) throw InvalidOperation("there is no element to add");
    const auto rejectCycle = [&] {
        for (const Element* above = this; above; above = above->mParent)
            if (above == child) throw InvalidOperation("an element cannot contain itself");
    };
    rejectCycle();
    child->removeFromParent();
    rejectCycle();  // again, because a list that loses a child calls scripts, which may change the tree
    auto owned = Root::get().takeDetached(child);
    // The root, or an element that a script has disposed in the meantime.
    if (!owned) throw InvalidOperation("this element cannot be moved into another one");
    child->mParent = this;
    mChildren.insert(mChildren.begin() + std::clamp(index, 0, childCount()), std::move(owned));
    arrange();
}

void Group::add(std::unique_ptr<Element> child) {
    child->mParent = this;
    mChildren.push_back(std::move(child));
    arrange();
}

void Group::remove(Element* child) {
    const int index = indexOf(child);
    if (index < 0) return;
    auto owned = std::move(mChildren[static_cast<size_t>(index)]);
    mChildren.erase(mChildren.begin() + index);
    child->mParent = nullptr;
    Root::get().addDetached(std::move(owned));
    arrange();
}

void Group::removeAll() {
    arrangeAfter([this] {
        while (!mChildren.empty()) mChildren.back()->dispose();
    });
}

static float lengthOf(const Element& element, bool row) { return row ? element.width() : element.height(); }

/// Gives the remaining space to the children that stretch. If a row is too narrow, its growing texts shrink to fit.
void Group::distributeSpace(bool row, float length, const std::vector<Element*>& children) {
    float needed = gap * static_cast<float>(children.size() - 1), textWidth = 0;
    for (Element* child : children) {
        if (auto* text = dynamic_cast<Text*>(child); row && text && text->growsWidth) {
            text->setMaxWidth(0);
            textWidth += text->width();
        }
        needed += child->stretches ? 0 : lengthOf(*child, row);
    }
    const float spare = length - needed;
    for (Element* child : children) {
        if (child->stretches)
            child->setSize(row ? std::max(spare, 0.0f) : child->width(), row ? child->height() : std::max(spare, 0.0f));
        else if (auto* text = dynamic_cast<Text*>(child); spare < 0 && textWidth > 0 && text && text->growsWidth)
            text->setMaxWidth(std::max(text->width() * (1 + spare / textWidth), 1.0f));
    }
}

void Group::arrange() {
    if (layout == Layout::None || mIsLayingOut) return;
    mIsLayingOut = true;
    const bool row = layout != Layout::Column;
    std::vector<Element*> children;
    for (const auto& child : mChildren) {
        const auto* group = dynamic_cast<const Group*>(child.get());
        if (child->isShown() && (child->stretches || !child->fills(row) || (group && group->fits)))
            children.push_back(child.get());
    }
    if (!fits && !children.empty()) distributeSpace(row, lengthOf(*this, row) - 2 * padding, children);
    float needed = 2 * padding - gap;
    for (const Element* child : children) needed += lengthOf(*child, row) + gap;
    const float spare = (lengthOf(*this, row) - needed) * static_cast<float>(align) / 2;
    if (fits) {  // the end given by `align` stays in place
        setPlace(row ? x() + spare : x(), row ? y() : y() + spare);
        setSize(row ? needed : width(), row ? height() : needed);
    }
    float at = padding + (fits ? 0 : spare);
    for (Element* child : children) {
        child->setPlace(row ? at : child->x(), row ? (height() - child->height()) / 2 : at);
        at += lengthOf(*child, row) + gap;
    }
    mIsLayingOut = false;
}

void Group::arrangeAfter(const std::function<void()>& changes) {
    struct LayoutLock {
        bool& isLayingOut;
        const bool before = std::exchange(isLayingOut, true);
        ~LayoutLock() { isLayingOut = before; }
    };
    {
        const LayoutLock lock{mIsLayingOut};
        changes();
    }
    arrange();
}

std::string Group::childText(const char* path) const {
    const Element* found = child(path);
    return found ? found->text() : "";
}
void Group::setChildText(const char* path, const std::string& text) {
    if (Element* found = child(path)) found->setText(text);
}
void Group::setText(const std::string& text) {
    setChildText("label", text);
    contentChanged();
}

void Group::sizeChanged(Vec2 before) {
    const bool wasLayingOut = std::exchange(mIsLayingOut, true);  // arranges once, after all children were resized
    // By index, because lists call scripts, which may add children.
    for (int i = 0; i < childCount(); ++i) childAt(i)->parentResized(before, {width(), height()});
    mIsLayingOut = wasLayingOut;
    arrange();
}

void Group::applyTranslation(std::string_view path, const std::string& text, const std::string& before) {
    if (path.empty()) return Element::applyTranslation(path, text, before);
    const size_t dot = std::min(path.find('.'), path.size());
    const std::string_view first = path.substr(0, dot);
    const int index = childIndex(first);
    Element* next = index >= 0 ? childAt(index) : child(first);
    if (next) next->applyTranslation(path.substr(std::min(dot + 1, path.size())), text, before);
}

void Group::paint(PaintList& list, const PaintContext& context) const {
    PaintContext inner = context;
    if (clips)
        inner.clip = overlap(context.clip, context.quad({-bleed, -bleed, width() + 2 * bleed, height() + 2 * bleed}).rect);
    for (const auto& child : mChildren) {
        if (!child->isShown() || child->alpha <= 0) continue;
        PaintContext childContext = inner;
        childContext.origin = context.toPixels(child->toParent({}) + mContentOffset);
        childContext.scale = {context.scale.x * child->scale.x, context.scale.y * child->scale.y};
        childContext.angle = context.angle + child->angle * Degree;
        childContext.alpha = context.alpha * child->alpha;
        childContext.grey = context.grey || child->grey;
        const size_t first = list.size();
        child->paint(list, childContext);
        for (const auto& filter : child->mFilters) filter->paint(list, first, childContext.quad(child->bounds()));
    }
}

Element* Group::hitTest(Vec2 local) {
    if (clips && !bounds().contains(local)) return nullptr;
    for (auto child = mChildren.rbegin(); child != mChildren.rend(); ++child) {
        if (!(*child)->isShown() || !(*child)->touchable) continue;
        if (Element* found = (*child)->hitTest((*child)->fromParent(local - mContentOffset))) return found;
    }
    const Rect touchArea{-reach.x, -reach.y, width() + 2 * reach.x, height() + 2 * reach.y};
    return opaque && touchArea.contains(local) ? this : nullptr;
}
}  // namespace ui

using namespace ui;

static EnumBinding<Align> alignNames("UI.Align", {
    {"left", 0}, {"center", 1}, {"right", 2}, {"top", 0}, {"middle", 1}, {"bottom", 2}});
static EnumBinding<Layout> layoutNames("UI.Layout", {
    {"none", 0}, {"row", 1}, {"column", 2}, {"grid", 3}, {"shared", 4}});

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
static ClassBinding<Group, Element> group("UI.Component", {
    {"new", &ui::createElement<Group>},
    UI_TEXT(text, &Element::text, &Element::setText),
    {"textlanguage", property(&Element::textId, &Element::setTextId)},
    {"clips", &Group::clips},
    {"bleed", &Group::bleed},
    {"opaque", &Group::opaque},
    {"reach", &Group::reach},
    {"layout", watched<&Group::layout, &Group::arrange>()},
    {"align", watched<&Group::align, &Group::arrange>()},
    {"gap", watched<&Group::gap, &Group::arrange>()},
    {"padding", watched<&Group::padding, &Group::arrange>()},
    {"fits", watched<&Group::fits, &Group::arrange>()},
    {"numChildren", property(&Group::childCount)},
    {"GetChildAt", &Group::childAt},
    {"GetChild", method([](Group& self, const std::string& path) {
         Element* const found = self.child(path);
         if (!found) noteMissingChild(path);
         return found;
     })},
    {"GetController", &Group::controller},
    {"AddChild", overload<Element*>(&Group::add)},
    {"AddChildAt", &Group::addAt},
    {"RemoveChild", &Group::remove},
    {"RemoveChildren", &Group::removeAll},
    {"Play", method([](Group& g, const std::string& transition) { g.play(transition); })},
    {"Play", method([](Group& g, const std::string& transition, std::function<void()> done) { g.play(transition, done); })},
    {"Fill", method([](Group& g, const Value& values) { fill(g, values); })},
});
