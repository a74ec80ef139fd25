#pragma once
#include <functional>
#include <string>
#include <vector>

#include "flow/scene_event.h"
#include "foundation/notify_mgr.h"
#include "net/message_id.h"

/// One of the client's scenes. What it subscribes to through `regNotify` and `regNetNotify` ends when it is left.
class SceneBase : public Object {
   public:
    /// Throws when the scene cannot be entered with this, before anything is left for it.
    virtual void validateArguments(const Args& /*body*/) const {}
    virtual void onEnable(const Args& body);
    virtual void onDisable();
    virtual void onEvent(ESceneEvent, const Args&) {}
    virtual void onRefresh() {}

   protected:
    virtual void regNotifies() {}
    /// The first handler for an event stays.
    void regNotify(GameEvent id, NotifyMgr::Callback handler);
    void regNetNotify(messageID id, std::function<void(const std::string& body)> handler);
    void unRegNotifies();

   private:
    std::vector<GameEvent> mEvents;
    std::vector<messageID> mNetEvents;
};
