#include "platform/ui/root.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/button.h"
#include "platform/ui/package.h"
#include "platform/ui/binding_helpers.h"
#include "platform/ui/text.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/system/device.h"

namespace ui {
static constexpr int SimulatedTouchId = -2;  // touch of Root::click

static struct {
    Ref<Element> element;
    Vec2 at;           // UI units
    double time = -1;  // `Time::unscaledNow`
} sLastClick;

static std::unique_ptr<Root>& rootSlot() {
    static std::unique_ptr<Root> root;
    return root;
}
Root& Root::get() {
    if (!rootSlot()) rootSlot() = std::make_unique<Root>();
    return *rootSlot();
}
bool Root::exists() { return rootSlot() != nullptr; }
void Root::destroy() {
    rootSlot().reset();
    sLastClick = {};
    Package::unloadAll();
}

Root::Root() {
    resizeToScreen();
    Loop::get().onPhase(Phase::Render, [self = Ref<Root>(this)] {
        if (self) self->update();
    });
}

/// Advances tweens and scrolling.
void Root::update() {
    const Time& time = Loop::get().time();
    mTweens.advance(time.unscaledNow);
    for (const Ref<Element> element : std::exchange(mTicking, {}))  // lists call scripts, which may scroll or dispose others
        if (element && element->tick(time.unscaledDt) && element) keepTicking(*element);
}

// ------------------------------------------------------------------ size and drawing

float Root::unit() const {  // the screen is at least 1280 units wide and 720 high
    return std::min(static_cast<float>(device().screenWidth) / 1280, static_cast<float>(device().screenHeight) / 720);
}
float Root::notch() const {
    constexpr float LongScreen = 1.9f, Notch = 32;  // aspect ratio, UI units
    return width() > LongScreen * height() ? Notch : 0;
}
void Root::resizeToScreen() {
    setSize(static_cast<float>(device().screenWidth) / unit(), static_cast<float>(device().screenHeight) / unit());
}

void Root::paintAll(PaintList& list) const {
    const Rect screen{0, 0, static_cast<float>(device().screenWidth), static_cast<float>(device().screenHeight)};
    paint(list, {{}, {unit(), unit()}, 0, screen, 1, false});
}

void Root::reportMissing(const std::string& message) {
    if (mMissing.insert(message).second) logWarning(message);
}

std::unique_ptr<Element> Root::takeDetached(Element* element) {
    const auto found = std::ranges::find(mDetached, element, [](const auto& e) { return e.get(); });
    if (found == mDetached.end()) return nullptr;
    auto owned = std::move(*found);
    mDetached.erase(found);
    return owned;
}

// ------------------------------------------------------------------ touches

Touch* Root::touch(int id) {
    const auto found = mTouches.find(id);
    return found == mTouches.end() ? nullptr : &found->second;
}
void Root::keepTicking(Element& element) {
    if (std::ranges::find(mTicking, Ref<Element>(&element)) == mTicking.end()) mTicking.emplace_back(&element);
}

/// Sends a touch event to the elements that captured the touch, then to `from` and its parents until a handler stops it.
void Root::sendTouch(const std::string& type, int id, Element* from) {
    const Touch touch = mTouches[id];
    Event event;
    event.type = type;
    event.touchId = id;
    event.initiator = from;
    event.x = touch.at.x;
    event.y = touch.at.y;
    event.delta = touch.delta;
    event.totalDelta = touch.at - touch.start;
    std::vector<Ref<Element>> receivers;
    if (type != "onClick") receivers = touch.capturers;
    const size_t capturerCount = receivers.size();
    for (Element* at = from; at; at = at->parent())
        if (std::ranges::find(receivers, Ref<Element>(at)) == receivers.end()) receivers.emplace_back(at);
    for (size_t i = 0; i < receivers.size(); ++i) {
        Element* receiver = receivers[i].get();
        if (!receiver || (event.stopped && i >= capturerCount)) continue;
        event.sender = receiver;
        event.isClick = mTouches[id].isClick;
        // Only elements that captured the touch react to its moves and its end: it may have begun elsewhere.
        const bool reacts = i < capturerCount || type == "onTouchBegin" || type == "onClick";
        if (reacts) receiver->handleEvent(event);
        if (receivers[i]) receiver->dispatch(event);
    }
}

/// Returns the topmost element at a point, or the root where there is none.
Element* Root::elementAt(Vec2 at) {
    Element* const found = hitTest(at);
    return found ? found : this;
}

void Root::touchBegin(int id, float x, float y) {
    const Vec2 at = Vec2{x, y} * (1 / unit());
    Element* const found = elementAt(at);
    mTouches[id] = {found, {}, {}, at, at, {}, true};
    if (found != focus()) setFocus(nullptr);
    sendTouch("onTouchBegin", id, found);
}

void Root::touchMove(int id, float x, float y) {
    Touch* moved = touch(id);
    const Vec2 at = Vec2{x, y} * (1 / unit());
    if (!moved || moved->at == at) return;
    moved->delta = at - moved->at;
    moved->at = at;
    sendTouch("onTouchMove", id, elementAt(at));
}

/// Returns whether this is the second click of a double click, and the first one has changed what lies under the pointer, for
/// example by opening a page. The player has not seen that element yet.
static bool isStrayClick(Element* clicked, Vec2 at) {
    constexpr double DoubleClickTime = 0.4;  // seconds
    constexpr float DoubleClickDistance = 24;  // UI units
    const double now = Loop::get().time().unscaledNow;
    const bool isDouble = now - sLastClick.time < DoubleClickTime &&
                          std::hypot(at.x - sLastClick.at.x, at.y - sLastClick.at.y) < DoubleClickDistance;
    if (isDouble && sLastClick.element.get() != clicked) return true;
    sLastClick = {clicked, at, now};
    return false;
}

void Root::touchEnd(int id, float x, float y) {
    touchMove(id, x, y);
    Touch* ended = touch(id);
    if (!ended) return;
    ended->delta = {};
    const Ref<Element> last = elementAt(ended->at);
    sendTouch("onTouchEnd", id, last.get());
    // The clicked element is the innermost one that contains both the begin and the end of the touch.
    const auto contains = [](const Element* outer, const Element* inner) {
        while (inner && inner != outer) inner = inner->parent();
        return inner != nullptr;
    };
    Element* clicked = mTouches[id].startElement.get();
    while (clicked && !contains(clicked, last.get())) clicked = clicked->parent();
    bool isIgnored = !mTouches[id].isClick;
    for (const Element* at = clicked; at; at = at->parent()) isIgnored = isIgnored || at->ignoresClicks();
    Element* button = clicked;
    while (button && !dynamic_cast<Button*>(button)) button = button->parent();
    if (clicked && !isIgnored && (id == SimulatedTouchId || !isStrayClick(button ? button : clicked, mTouches[id].at))) {
        if (button) dispatch("onPress", button);
        sendTouch("onClick", id, clicked);
    }
    mTouches.erase(id);
}

bool Root::click(Element& element) {
    const Vec2 middle = element.toRoot({element.width() / 2, element.height() / 2});
    const Element* found = hitTest(middle);
    while (found && found != &element) found = found->parent();
    if (!found) return false;
    touchBegin(SimulatedTouchId, middle.x * unit(), middle.y * unit());
    touchEnd(SimulatedTouchId, middle.x * unit(), middle.y * unit());
    return true;
}

void Root::wheel(float x, float y, float steps) {
    Event event;
    event.type = "onWheel";
    event.x = x / unit();
    event.y = y / unit();
    event.data = static_cast<double>(steps);
    std::vector<Ref<Element>> receivers;
    for (Element* at = hitTest({event.x, event.y}); at; at = at->parent()) receivers.emplace_back(at);
    event.initiator = receivers.empty() ? nullptr : receivers.front();
    for (const Ref<Element>& receiver : receivers) {
        if (event.stopped || !receiver) continue;
        receiver->handleEvent(event);
        if (receiver) receiver->dispatch(event);
    }
}

// ------------------------------------------------------------------ keys

Input* Root::focus() const { return static_cast<Input*>(mFocus.get()); }
void Root::setFocus(Input* field) { mFocus = field; }
void Root::typeText(const std::string& text) {
    if (Input* field = focus()) field->type(text);
}
static void collectFields(const Group& group, std::vector<Input*>& fields) {
    for (int i = 0; i < group.childCount(); ++i) {
        Element* const child = group.childAt(i);
        if (!child->isShown()) continue;
        if (auto* field = dynamic_cast<Input*>(child)) fields.push_back(field);
        if (const auto* inner = dynamic_cast<const Group*>(child)) collectFields(*inner, fields);
    }
}
/// Returns the next text field on the same form, which is the innermost group with several fields. The last field is followed by
/// the first. Returns `field` itself if no field is visible.
static Input* nextField(Input& field) {
    std::vector<Input*> fields;
    for (const Group* form = field.parent(); form && fields.size() < 2; form = form->parent()) {
        fields.clear();
        collectFields(*form, fields);
    }
    if (fields.empty()) return &field;
    const auto current = std::ranges::find(fields, &field);
    return current == fields.end() || std::next(current) == fields.end() ? fields.front() : *std::next(current);
}
/// Sends a key to the focused text field; Tab moves the focus to the next field. Escape, and every key while no field
/// has the focus, raises `onKey`.
void Root::pressKey(Key key) {
    static constexpr const char* Names[]{"Backspace", "Delete", "Left",   "Right", "Home", "End",
                                         "Enter",     "Space",  "Escape", "All",   "Tab"};
    Input* const field = focus();
    if (!field || key == Key::Escape) return dispatch("onKey", std::string(Names[static_cast<size_t>(key)]));
    key == Key::Tab ? setFocus(nextField(*field)) : field->press(key);
}
}  // namespace ui

using namespace ui;

/// The table `UI` of scripts. The classes "UI.Something" are added to it by their names.
struct UiTable : Object {};

static ClassBinding<Root, Group> root("UI.Screen", {
    {"new", &Root::get},  // there is only one
    {"notch", property(&Root::notch)},
    {"title", &Root::title},
    {"isWindowActive", &Root::isWindowActive},
    {"steered", &Root::steered},
    UI_EVENT(onPress),
    UI_EVENT(onKey),
    UI_EVENT(onError),
});
static ClassBinding<UiTable> uiTable("UI", {{"Root", property(&Root::get)}});
