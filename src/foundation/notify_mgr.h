#pragma once
#include <unordered_map>

#include "foundation/game_event.h"
#include "foundation/listeners.h"
#include "foundation/singleton.h"

/// The event bus: whoever wants to know of something registers here, whoever does it says so. Listeners run at once,
/// the last registered first; what one of them throws reaches the sender. Main thread only.
class NotifyMgr : public SingletonBase<NotifyMgr> {
   public:
    using Callback = std::function<void(const Args&)>;

    void InitData() {}
    /// One listener for each event and receiver: a second registration changes nothing.
    void OnMsg(GameEvent event, Callback listener, Receiver receiver, bool isLua = false);
    /// For scripts: one table may register several functions.
    void OnLuaMsg(GameEvent event, Callback listener, Receiver receiver);
    void UnMsg(GameEvent event, const Receiver& receiver);
    void UnLuaMsg(GameEvent event, const Receiver& receiver) { UnMsg(event, receiver); }
    void SendMsg(GameEvent event, const Args& args = {});

   protected:
    void OnDestory() override;

   private:
    std::unordered_map<GameEvent, Listeners<const Args&>> mEventDict;
};
