#include "flow/scene_base.h"

#include <algorithm>

#include "net/router.h"
#include "platform/class_binding.h"

void SceneBase::onEnable(const Args&) { regNotifies(); }
void SceneBase::onDisable() { unRegNotifies(); }

void SceneBase::regNotify(GameEvent id, NotifyMgr::Callback handler) {
    if (std::ranges::find(mEvents, id) != mEvents.end()) return;
    mEvents.push_back(id);
    NotifyMgr::GetInstance().OnMsg(id, std::move(handler), this);
}

void SceneBase::regNetNotify(messageID id, std::function<void(const std::string&)> handler) {
    if (std::ranges::find(mNetEvents, id) != mNetEvents.end()) return;
    mNetEvents.push_back(id);
    Router::GetInstance().OnMsg(id, std::move(handler), this);
}

void SceneBase::unRegNotifies() {
    for (const GameEvent id : std::exchange(mEvents, {})) NotifyMgr::GetInstance().UnMsg(id, this);
    for (const messageID id : std::exchange(mNetEvents, {})) Router::GetInstance().UnMsg(id, this);
}

static ClassBinding<SceneBase> sceneBase("SceneBase", {
    {"onEnable", &SceneBase::onEnable},
    {"onDisable", &SceneBase::onDisable},
    {"onEvent", &SceneBase::onEvent},
    {"onRefresh", &SceneBase::onRefresh},
});
