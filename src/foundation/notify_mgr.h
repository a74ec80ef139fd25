#pragma once
#include <unordered_map>

#include "foundation/game_event.h"
#include "foundation/listeners.h"
#include "foundation/singleton.h"

/// The event bus. Calls the listeners of an event at once, the last registered first; an exception from a listener
/// reaches the code that raised the event. Main thread only.
class NotifyMgr : public SingletonBase<NotifyMgr> {
   public:
    using Callback = std::function<void(const Args&)>;

    void InitData() {}
    /// Registers a listener. Does nothing if the receiver already has one for this event.
    void OnMsg(GameEvent event, Callback listener, Receiver receiver, bool isLua = false);
    /// Registers a listener, also if the receiver already has others for this event. For scripts.
    void OnLuaMsg(GameEvent event, Callback listener, Receiver receiver);
    void UnMsg(GameEvent event, const Receiver& receiver);  ///< removes the receiver's last listener
    void UnLuaMsg(GameEvent event, const Receiver& receiver) { UnMsg(event, receiver); }
    void removeListeners(const Receiver& receiver);  ///< removes all that the receiver has registered with `OnMsg`
    void SendMsg(GameEvent event, const Args& args = {});

   protected:
    void OnDestory() override;

   private:
    std::unordered_map<GameEvent, Listeners<const Args&>> mEventDict;
};

inline void raiseEvent(GameEvent event, const Args& args = {}) { NotifyMgr::GetInstance().SendMsg(event, args); }
