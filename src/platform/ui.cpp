#include "platform/ui.h"

#include <algorithm>

#include "platform/class_table.h"
#include "platform/device.h"
#include "platform/font.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/script.h"

namespace ui {

// ------------------------------------------------------------------ events

void Event::captureTouch() {
    const auto touch = Root::get().mTouches.find(touchId);
    if (touch == Root::get().mTouches.end()) return;
    auto& captured = touch->second.captured;
    if (std::ranges::find(captured, sender) == captured.end()) captured.push_back(sender);
}

void Listener::add(const Object* owner, Handler handler) {
    auto entry = std::make_shared<Entry>();
    entry->owner = const_cast<Object*>(owner);
    entry->owned = owner != nullptr;
    entry->handler = std::move(handler);
    mHandlers.push_back(std::move(entry));
}
void Listener::remove(const Object* owner) {
    std::erase_if(mHandlers, [&](const auto& entry) { return entry->owned && entry->owner.get() == owner; });
}
void Listener::Add(ScriptValue handler) {
    auto entry = std::make_shared<Entry>();
    entry->script = std::move(handler);
    mHandlers.push_back(std::move(entry));
}
void Listener::Remove(ScriptValue handler) {
    std::erase_if(mHandlers, [&](const auto& entry) { return entry->script && entry->script == handler; });
}
void Listener::Set(ScriptValue handler) {
    Clear();
    if (handler) Add(std::move(handler));
}

void Listener::call(Event& event) {
    const auto handlers = mHandlers;  // they may take each other off
    for (const auto& entry : handlers) {
        if (std::ranges::find(mHandlers, entry) == mHandlers.end()) continue;
        if (entry->script)
            guarded("handler of " + event.type, [&] { callFunction(entry->script, {Value(&event)}); });
        else if (!entry->owned || entry->owner)
            guarded("handler of " + event.type, [&] { entry->handler(event); });
    }
}

bool Dispatcher::hears(const std::string& type) const {
    const auto found = mListeners.find(type);
    return found != mListeners.end() && !found->second.empty();
}
void Dispatcher::dispatch(const std::string& type, Value data) {
    Event event;
    event.type = type;
    event.initiator = this;
    event.data = std::move(data);
    dispatch(event);
}
void Dispatcher::dispatch(Event& event) {
    event.sender = this;
    const auto found = mListeners.find(event.type);
    if (found != mListeners.end()) found->second.call(event);
}

// ------------------------------------------------------------------ elements

void Element::setPlace(float x, float y) {
    mRect.x = x;
    mRect.y = y;
}
void Element::setSize(float width, float height) {
    if (width == mRect.width && height == mRect.height) return;
    mRect.width = width;
    mRect.height = height;
    sizeChanged();
}
void Element::removeFromParent() {
    if (mParent) mParent->remove(this);
}
void Element::dispose() {
    if (mDisposed) return;
    mDisposed = true;
    removeFromParent();
    if (auto owned = Root::get().takeSpare(this)) {
        Handles::release(*this);
        Loop::get().bury(std::move(owned));
    }
}
Vec2 Element::toRoot(Vec2 local) const {
    for (const Element* at = this; at; at = at->mParent) local = local + Vec2{at->mRect.x, at->mRect.y};
    return local;
}
Vec2 Element::toLocal(Vec2 root) const { return root - toRoot({}); }
Element* Element::hit(Vec2 local) {
    return Rect{0, 0, width(), height()}.contains(local) ? this : nullptr;
}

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
    return nullptr;
}
int Group::indexOf(const Element* child) const {
    const auto found = std::ranges::find(mChildren, child, [](const auto& c) { return c.get(); });
    return found == mChildren.end() ? -1 : static_cast<int>(found - mChildren.begin());
}
void Group::addAt(Element* child, int index) {
    if (!child || child->mDisposed) throw InvalidOperation("there is nothing to add");
    for (const Element* above = this; above; above = above->mParent)
        if (above == child) throw InvalidOperation("an element cannot stand in itself");
    child->removeFromParent();
    auto owned = Root::get().takeSpare(child);
    child->mParent = this;
    mChildren.insert(mChildren.begin() + std::clamp(index, 0, childCount()), std::move(owned));
}
void Group::remove(Element* child) {
    const int index = indexOf(child);
    if (index < 0) return;
    auto owned = std::move(mChildren[static_cast<size_t>(index)]);
    mChildren.erase(mChildren.begin() + index);
    child->mParent = nullptr;
    Root::get().keepSpare(std::move(owned));
}
void Group::removeAll() {
    while (!mChildren.empty()) mChildren.back()->dispose();
}

static Rect overlap(Rect a, Rect b) {
    const float left = std::max(a.x, b.x), top = std::max(a.y, b.y);
    return {left, top, std::max(0.0f, std::min(a.x + a.width, b.x + b.width) - left),
            std::max(0.0f, std::min(a.y + a.height, b.y + b.height) - top)};
}

void Group::paint(PaintList& list, const Place& place) const {
    Place inner = place;
    if (clips)
        inner.clip = overlap(place.clip, {place.origin.x, place.origin.y, width() * place.scale, height() * place.scale});
    for (const auto& child : mChildren) {
        if (!child->visible() || child->alpha <= 0) continue;
        Place at = inner;
        at.scale = inner.scale * child->scale;
        const Vec2 grown{child->width() * (child->scale - 1) / 2, child->height() * (child->scale - 1) / 2};
        at.origin = inner.origin + (Vec2{child->x(), child->y()} - grown) * inner.scale;
        at.alpha = inner.alpha * child->alpha;
        at.grey = inner.grey || child->grey;
        child->paint(list, at);
    }
}

Element* Group::hit(Vec2 local) {
    const bool inside = Rect{0, 0, width(), height()}.contains(local);
    if (clips && !inside) return nullptr;
    for (auto child = mChildren.rbegin(); child != mChildren.rend(); ++child) {
        if (!(*child)->visible() || !(*child)->touchable) continue;
        if (Element* found = (*child)->hit(local - Vec2{(*child)->x(), (*child)->y()})) return found;
    }
    return opaque && inside ? this : nullptr;
}

static Rect pixelsOf(const Element& element, const Element::Place& place) {
    return {place.origin.x, place.origin.y, element.width() * place.scale, element.height() * place.scale};
}
static Color faded(Color color, float alpha) { return {color.r, color.g, color.b, color.a * alpha}; }

void Shape::paint(PaintList& list, const Place& place) const {
    Quad quad;
    quad.rect = pixelsOf(*this, place);
    quad.clip = place.clip;
    quad.radius = radius * place.scale;
    quad.grey = place.grey;
    if (shadow.a > 0) {
        Quad below = quad;
        below.rect.y += shadowY * place.scale;
        below.top = below.bottom = faded(shadow, place.alpha);
        below.soft = shadowSoft * place.scale;
        list.push_back(below);
    }
    quad.top = faded(top, place.alpha);
    quad.bottom = faded(bottom, place.alpha);
    quad.edge = faded(edge, place.alpha);
    quad.border = border * place.scale;
    list.push_back(quad);
}

std::vector<std::string> Text::lines() const {
    std::vector<std::string> all{""};
    float used = 0;
    for (std::string_view rest = mText; !rest.empty();) {
        const std::string_view before = rest;
        const char32_t letter = nextLetter(rest);
        const float advance = Fonts::get().advance(letter, size, bold);
        if (letter == '\n' || (wraps && used + advance > width() && used > 0)) {
            all.emplace_back();
            used = 0;
        }
        if (letter == '\n') continue;
        all.back() += before.substr(0, before.size() - rest.size());
        used += advance;
    }
    return all;
}

Vec2 Text::needed() const {
    const auto all = lines();
    float widest = 0;
    for (const std::string& line : all) widest = std::max(widest, Fonts::get().width(line, size, bold));
    return {widest, static_cast<float>(all.size()) * size * 1.5f};
}

void Text::paint(PaintList& list, const Place& place) const {
    const auto all = lines();
    const float lineHeight = size * 1.5f;
    float y = (height() - lineHeight * static_cast<float>(all.size())) * static_cast<float>(verticalAlign) / 2;
    for (const std::string& line : all) {
        float x = (width() - Fonts::get().width(line, size, bold)) * static_cast<float>(align) / 2;
        for (std::string_view rest = line; !rest.empty();) {
            Quad quad;
            quad.kind = Quad::Glyph;
            quad.glyph = nextLetter(rest);
            const float advance = Fonts::get().advance(quad.glyph, size, bold);
            quad.rect = {place.origin.x + x * place.scale, place.origin.y + y * place.scale, advance * place.scale,
                         lineHeight * place.scale};
            quad.clip = place.clip;
            quad.top = quad.bottom = faded(color, place.alpha);
            quad.radius = size * place.scale;
            quad.bold = bold;
            quad.grey = place.grey;
            list.push_back(quad);
            x += advance;
        }
        y += lineHeight;
    }
}

// ------------------------------------------------------------------ the screen

static std::unique_ptr<Root>& rootSlot() {
    static std::unique_ptr<Root> root;
    return root;
}
Root& Root::get() {
    if (!rootSlot()) rootSlot() = std::make_unique<Root>();
    return *rootSlot();
}
void Root::drop() { rootSlot().reset(); }

Root::Root() { fit(); }

float Root::unit() const {
    return std::min(static_cast<float>(device().screenWidth) / 1280, static_cast<float>(device().screenHeight) / 720);
}
void Root::fit() {
    setSize(static_cast<float>(device().screenWidth) / unit(), static_cast<float>(device().screenHeight) / unit());
}

PaintList Root::paintList() const {
    PaintList list;
    paint(list, {{}, unit(), {0, 0, float(device().screenWidth), float(device().screenHeight)}, 1, false});
    return list;
}

std::unique_ptr<Element> Root::takeSpare(Element* element) {
    const auto found = std::ranges::find(mSpare, element, [](const auto& e) { return e.get(); });
    if (found == mSpare.end()) return nullptr;
    auto owned = std::move(*found);
    mSpare.erase(found);
    return owned;
}

void Root::bubble(const std::string& type, int id, Element* from) {
    Event event;
    event.type = type;
    event.touchId = id;
    event.initiator = from;
    event.x = mTouches[id].at.x;
    event.y = mTouches[id].at.y;
    std::vector<Ref<Element>> chain;
    for (Element* at = from; at; at = at->parent()) chain.emplace_back(at);
    for (const auto& element : chain) {
        if (event.stopped) return;
        if (element) element->dispatch(event);
    }
}

void Root::touchBegin(int id, float x, float y) {
    const Vec2 at = Vec2{x, y} * (1 / unit());
    Element* found = hit(at);
    mTouches[id] = {found, {}, at};
    bubble("onTouchBegin", id, found ? found : this);
}

void Root::touchMove(int id, float x, float y) {
    const auto touch = mTouches.find(id);
    if (touch == mTouches.end()) return;
    touch->second.at = Vec2{x, y} * (1 / unit());
    Event event;
    event.type = "onTouchMove";
    event.touchId = id;
    event.x = touch->second.at.x;
    event.y = touch->second.at.y;
    const auto captured = touch->second.captured;
    for (const auto& who : captured)
        if (auto* dispatcher = dynamic_cast<Dispatcher*>(who.get())) dispatcher->dispatch(event);
}

void Root::touchEnd(int id, float x, float y) {
    touchMove(id, x, y);
    const auto touch = mTouches.find(id);
    if (touch == mTouches.end()) return;
    const Touch ended = touch->second;
    Element* under = hit(ended.at);
    Event event;
    event.type = "onTouchEnd";
    event.touchId = id;
    event.x = ended.at.x;
    event.y = ended.at.y;
    for (const auto& who : ended.captured)
        if (auto* dispatcher = dynamic_cast<Dispatcher*>(who.get())) dispatcher->dispatch(event);
    if (under) bubble("onTouchEnd", id, under);
    // A click is heard by what held the finger both at its begin and at its end.
    Element* clicked = ended.began.get();
    const auto holds = [](const Element* above, const Element* below) {
        while (below && below != above) below = below->parent();
        return below != nullptr;
    };
    while (clicked && !holds(clicked, under)) clicked = clicked->parent();
    if (clicked) bubble("onClick", id, clicked);
    mTouches.erase(id);
}
}  // namespace ui

// ------------------------------------------------------------------ for scripts and packages

using namespace ui;

#define EVENT(name) \
    { #name, getter(+[](Dispatcher& of) -> Listener& { return of.on(#name); }) }

static Define<Event> eventClass("UI.Event", {
    {"type", &Event::type},
    {"sender", &Event::sender},
    {"initiator", &Event::initiator},
    {"x", &Event::x},
    {"y", &Event::y},
    {"touchId", &Event::touchId},
    {"data", &Event::data},
    {"StopPropagation", &Event::stopPropagation},
    {"CaptureTouch", &Event::captureTouch},
});
static Define<Listener> listener("UI.Listener", {
    {"Add", &Listener::Add},
    {"Remove", &Listener::Remove},
    {"Set", &Listener::Set},
    {"Clear", &Listener::Clear},
});
static Define<Dispatcher> dispatcher("UI.Dispatcher", {
    {"On", &Dispatcher::on},
    {"Dispatch", args<const std::string&, Value>(&Dispatcher::dispatch)},
    EVENT(onClick),
    EVENT(onTouchBegin),
    EVENT(onTouchMove),
    EVENT(onTouchEnd),
});
static Define<Element, Dispatcher> element("UI.Object", {
    {"name", &Element::name},
    {"data", &Element::data},
    {"touchable", &Element::touchable},
    {"x", getter(&Element::x, &Element::setX)},
    {"y", getter(&Element::y, &Element::setY)},
    {"width", getter(&Element::width, &Element::setWidth)},
    {"height", getter(&Element::height, &Element::setHeight)},
    {"alpha", &Element::alpha},
    {"scale", &Element::scale},
    {"angle", &Element::angle},
    {"grey", &Element::grey},
    {"visible", getter(&Element::visible, &Element::setVisible)},
    {"parent", getter(&Element::parent)},
    {"SetPlace", &Element::setPlace},
    {"SetSize", &Element::setSize},
    {"RemoveFromParent", &Element::removeFromParent},
    {"Dispose", &Element::dispose},
});
static Define<Group, Element> group("UI.Component", {
    {"clips", &Group::clips},
    {"opaque", &Group::opaque},
    {"numChildren", getter(&Group::childCount)},
    {"GetChildAt", &Group::childAt},
    {"GetChild", &Group::child},
    {"AddChild", &Group::add},
    {"AddChildAt", &Group::addAt},
    {"RemoveChild", &Group::remove},
    {"RemoveChildren", &Group::removeAll},
});
static Define<Shape, Element> shape("UI.Shape", {
    {"top", &Shape::top},
    {"bottom", &Shape::bottom},
    {"edge", &Shape::edge},
    {"shadow", &Shape::shadow},
    {"radius", &Shape::radius},
    {"border", &Shape::border},
    {"shadowY", &Shape::shadowY},
    {"shadowSoft", &Shape::shadowSoft},
});
static Define<Text, Element> textClass("UI.Text", {
    {"text", getter(&Text::text, &Text::setText)},
    {"color", &Text::color},
    {"halo", &Text::halo},
    {"size", &Text::size},
    {"bold", &Text::bold},
    {"wraps", &Text::wraps},
    {"align", &Text::align},
    {"verticalAlign", &Text::verticalAlign},
});
