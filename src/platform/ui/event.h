#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/math.h"
#include "platform/value.h"

namespace ui {
/// What a handler is told.
class Event : public Object {
   public:
    std::string type;
    Ref<Object> sender;     ///< whose handler runs
    Ref<Object> initiator;  ///< where it began
    float x = 0, y = 0;     ///< of the touch, in the root's units
    int touchId = -1;
    Value data;
    Vec2 delta, totalDelta;       ///< of the touch: since its last event, since it began
    bool isClick = true;    ///< the touch may still become a click
    bool stopped = false;
    void stopPropagation() { stopped = true; }
    /// The sender also gets the touch's moves and its end outside of it.
    void captureTouch();
    /// For scrolling and dragging: the touch belongs to the sender from now on and is no click any more. False when
    /// another one was faster.
    bool claimTouch();
};

/// The handlers of one event of one thing, called in the order in which they were added.
class Listener : public Object {
   public:
    using Handler = std::function<void(Event&)>;
    /// A handler of an object: taken off by `remove`, and never called once the object is gone.
    void add(const Object* owner, Handler handler);
    void remove(const Object* owner);
    void Add(ScriptValue handler);
    void Remove(ScriptValue handler);
    void Set(ScriptValue handler);  ///< the scripts' only one from now on
    void Clear();                   ///< all of the scripts
    bool empty() const { return mHandlers.empty(); }
    void call(Event& event);

   private:
    struct Entry {
        Ref<Object> owner;
        bool owned = false;
        ScriptValue script;
        Handler handler;
    };
    std::vector<std::shared_ptr<Entry>> mHandlers;
};

class Dispatcher : public Object {
   public:
    Listener& on(const std::string& type) { return mListeners[type]; }
    bool hasHandlers(const std::string& type) const;
    void dispatch(const std::string& type, Value data = {});
    void dispatch(Event& event);  ///< to this one only

   private:
    std::map<std::string, Listener> mListeners;
};
}  // namespace ui
