/*
 * Ties the listeners of a scene to the time it is active: `onEnable` runs `regNotifies`, where a
 * subclass adds them with the scene as owner, and `onDisable` removes them by that owner.
 */
#include "flow/scene_base.h"

#include "net/router.h"
#include "platform/class_binding.h"

// An override has to call this one, or `regNotifies` does not run; the same holds for `onDisable`
// and the removal.
void SceneBase::onEnable(const Args&) { regNotifies(); }
void SceneBase::onDisable() {
    NotifyMgr::GetInstance().removeListeners(this);
    Router::GetInstance().removeListeners(this);
}

void SceneBase::regNotify(GameEvent id, NotifyMgr::Callback handler) {
    NotifyMgr::GetInstance().OnMsg(id, std::move(handler), this);
}

void SceneBase::regNetNotify(messageID id, std::function<void(const std::string&)> handler) {
    Router::GetInstance().OnMsg(id, std::move(handler), this);
}

static ClassBinding<SceneBase> sceneBase("SceneBase", {
    {"onEnable", &SceneBase::onEnable},
    {"onDisable", &SceneBase::onDisable},
    {"onEvent", &SceneBase::onEvent},
    {"onRefresh", &SceneBase::onRefresh},
});
