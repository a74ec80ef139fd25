#pragma once
#include <functional>
#include <string>

#include "flow/scene_event.h"
#include "foundation/notify_mgr.h"
#include "net/message_id.h"

/// A scene of the client: one state of `SceneMgr`. Leaving the scene removes the listeners that it added by `regNotify`
/// and `regNetNotify`.
class SceneBase : public Object {
   public:
    /// Throws if the scene cannot be entered with these arguments. Runs before the current scene is left.
    virtual void validateArguments(const Args& /*body*/) const {}
    virtual void onEnable(const Args& body);
    virtual void onDisable();
    virtual void onEvent(ESceneEvent, const Args&) {}
    virtual void onRefresh() {}  ///< sends unanswered requests again after a reconnection

   protected:
    virtual void regNotifies() {}
    /// Adds a listener. Does nothing if the scene has one for this event already; so does `regNetNotify`.
    void regNotify(GameEvent id, NotifyMgr::Callback handler);
    void regNetNotify(messageID id, std::function<void(const std::string& body)> handler);
};
