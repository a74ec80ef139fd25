/*
 * Delivers events by name to handlers of the program and of scripts. `Dispatcher::dispatch` finds
 * the list for the event's type and sets the sender, then `HandlerList::call` runs the entries one
 * by one, each guarded by `tryRun`. Capturing and claiming change the touch that `Root` holds, so
 * they affect later events of that touch as well.
 */
#include "platform/ui/event.h"

#include <algorithm>

#include "platform/class_binding.h"
#include "platform/ui/root.h"
#include "platform/log.h"
#include "platform/scripts/script.h"

namespace ui {

void Event::captureTouch() {
    Touch* touch = Root::get().touch(touchId);
    auto* element = dynamic_cast<Element*>(sender.get());
    if (!touch || !element) return;
    // Repeated calls for the same touch add the sender only once.
    if (std::ranges::find(touch->capturers, Ref<Element>(element)) == touch->capturers.end())
        touch->capturers.emplace_back(element);
}

bool Event::claimTouch() {
    Touch* touch = Root::get().touch(touchId);
    if (!touch) return false;
    // The first claimant keeps the touch and may claim it again with each move; others get false.
    if (!touch->claimedBy) touch->claimedBy = sender;
    if (touch->claimedBy != sender) return false;
    touch->isClick = false;
    return true;
}

void runScriptFor(const Ref<Object>& element, std::string_view where, const std::function<void()>& callback) {
    // The former element is put back afterwards, because a script handler can raise an event whose
    // handlers run inside it.
    const Ref<Object> before = std::exchange(currentScriptElement, element);
    tryRun(where, callback);
    currentScriptElement = before;
}

void HandlerList::add(const Object* owner, Handler handler) {
    auto entry = std::make_shared<Entry>();
    entry->owner = const_cast<Object*>(owner);
    entry->owned = owner != nullptr;
    entry->handler = std::move(handler);
    mHandlers.push_back(std::move(entry));
}
void HandlerList::remove(const Object* owner) {
    // Without the test of `owned`, a null argument would also match the handlers added without an
    // owner.
    std::erase_if(mHandlers, [&](const auto& entry) { return entry->owned && entry->owner.get() == owner; });
}
void HandlerList::addScript(ScriptValue handler) {
    if (!handler) throw ArgumentNullError("the handler is null");
    auto entry = std::make_shared<Entry>();
    entry->script = std::move(handler);
    mHandlers.push_back(std::move(entry));
}
void HandlerList::removeScript(ScriptValue handler) {
    // Handlers of the program have no script and must not match an empty `handler`.
    std::erase_if(mHandlers, [&](const auto& entry) { return entry->script && entry->script == handler; });
}
void HandlerList::clearScripts() {
    std::erase_if(mHandlers, [](const auto& entry) { return bool(entry->script); });
}
void HandlerList::setScript(ScriptValue handler) {
    clearScripts();
    if (handler) addScript(std::move(handler));
}

void HandlerList::call(Event& event) {
    const auto handlers = mHandlers;  // a copy, because handlers may remove each other
    for (const auto& entry : handlers) {
        // A handler removed by an earlier one is still in the copy but no longer runs. One added
        // meanwhile waits for the next event.
        if (std::ranges::find(mHandlers, entry) == mHandlers.end()) continue;
        if (entry->script)
            runScriptFor(event.sender, "handler of " + event.type, [&] { callFunction(entry->script, {Value(&event)}); });
        else if (!entry->owned || entry->owner)
            tryRun("handler of " + event.type, [&] { entry->handler(event); });
    }
}

bool Dispatcher::hasHandlers(const std::string& type) const {
    const auto found = mHandlerLists.find(type);
    return found != mHandlerLists.end() && !found->second.empty();
}
void Dispatcher::dispatch(const std::string& type, Value data) {
    // Spares building an event that nobody receives.
    if (!hasHandlers(type)) return;
    Event event;
    event.type = type;
    event.initiator = this;
    event.data = std::move(data);
    dispatch(event);
}
void Dispatcher::dispatch(Event& event) {
    // Set anew for each dispatcher, while `initiator` keeps the object where the event began.
    event.sender = this;
    const auto found = mHandlerLists.find(event.type);
    if (found != mHandlerLists.end()) found->second.call(event);
}
}  // namespace ui

using namespace ui;

static ClassBinding<Event> eventClass("UI.Event", {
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
static ClassBinding<HandlerList> handlerList("UI.Listener", {
    {"Add", &HandlerList::addScript},
    {"Remove", &HandlerList::removeScript},
    {"Set", &HandlerList::setScript},
    {"Clear", &HandlerList::clearScripts},
});
static ClassBinding<Dispatcher> dispatcher("UI.Dispatcher", {
    {"On", &Dispatcher::on},
    {"Dispatch", overload<const std::string&, Value>(&Dispatcher::dispatch)},
});
