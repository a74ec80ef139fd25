#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/math.h"
#include "platform/value.h"

namespace ui {
constexpr float DragDistance = 10;  ///< UI units; a touch that moves less remains a click

/// An event of a UI element, as its handlers receive it.
class Event : public Object {
   public:
    std::string type;
    Ref<Object> sender;     ///< the object whose handlers are running
    Ref<Object> initiator;  ///< the object where the event started, such as the topmost touched element
    float x = 0, y = 0;     ///< the touch on the screen, in UI units
    int touchId = -1;
    Value data;
    Vec2 delta, totalDelta;  ///< movement of the touch since its last event and since its begin
    bool isClick = true;    ///< the touch may still become a click
    bool stopped = false;
    void stopPropagation() { stopped = true; }
    /// Sends the touch's moves and its end to the sender, too, wherever they happen.
    void captureTouch();
    /// Reserves the touch for scrolling or dragging by the sender; it no longer causes a click. Returns false if
    /// another element has claimed it.
    bool claimTouch();
};

/// The handlers of one event of a UI element, called in the order in which they were added. 2D scene objects use `Signal`.
class HandlerList : public Object {
   public:
    using Handler = std::function<void(Event&)>;
    /// Adds a handler that `remove(owner)` removes, and that is not called
    /// after the owner's destruction. Without an owner, nothing removes it.
    void add(const Object* owner, Handler handler);
    void remove(const Object* owner);
    void addScript(ScriptValue handler);
    void removeScript(ScriptValue handler);
    void setScript(ScriptValue handler);  ///< replaces all handlers of scripts
    void clearScripts();
    bool empty() const { return mHandlers.empty(); }
    void call(Event& event);

   private:
    struct Entry {
        Ref<Object> owner;
        bool owned = false;  // distinguishes a destroyed owner from none
        ScriptValue script;
        Handler handler;
    };
    std::vector<std::shared_ptr<Entry>> mHandlers;
};

/// An object that raises events. Handlers are registered by the event's name.
class Dispatcher : public Object {
   public:
    HandlerList& on(const std::string& type) { return mHandlerLists[type]; }
    bool hasHandlers(const std::string& type) const;
    void dispatch(const std::string& type, Value data = {});
    void dispatch(Event& event);  ///< calls this object's handlers only; touches are passed up the tree by `Root`

   private:
    std::map<std::string, HandlerList> mHandlerLists;
};

/// The element whose script handler is running, null outside of handlers.
/// Becomes the initiator of the event that reports a script error.
inline Ref<Object> currentScriptElement;
/// Sets `currentScriptElement` while `callback` runs. Logs an exception with `where` and continues.
void runScriptFor(const Ref<Object>& element, std::string_view where, const std::function<void()>& callback);
}  // namespace ui
