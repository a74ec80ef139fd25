#include "foundation/object_mgr.h"

#include <algorithm>

#include "platform/class_binding.h"
#include "platform/log.h"

Ref<ObjectMgr> ObjectMgr::sInstance;

void ObjectMgr::onAwake() {
    sInstance = this;
    object().keepAcrossScenes();
}

static std::shared_ptr<TimerEvent> requireTimer(std::shared_ptr<TimerEvent> timer) {
    return timer ? timer : throw ArgumentNullError("the timer is null");
}
void ObjectMgr::AddEvent(std::shared_ptr<TimerEvent> timer) { mAddLst.push_back(requireTimer(std::move(timer))); }
void ObjectMgr::RemoveEvent(std::shared_ptr<TimerEvent> timer) { mRemoveLst.push_back(requireTimer(std::move(timer))); }

/// Handles removals before additions, so that a timer that was removed and added again in one frame continues.
void ObjectMgr::update() {
    for (const auto& timer : std::exchange(mRemoveLst, {})) std::erase(mEventDict, timer);
    for (auto& timer : std::exchange(mAddLst, {}))
        if (std::ranges::find(mEventDict, timer) == mEventDict.end()) mEventDict.push_back(std::move(timer));
    const float dt = loop().time().dt;
    for (const auto& timer : mEventDict) {
        timer->mCurTime += dt;
        if (timer->mCurTime < timer->mInterval) continue;
        timer->mCurTime = 0;
        if (timer->mCallBack) tryRun("timer", timer->mCallBack);  // logs an exception; the other timers continue
    }
}

static ClassBinding<TimerEvent> timerEvent("TimerEvent", {
    {"mCurTime", &TimerEvent::mCurTime},
    {"mInterval", &TimerEvent::mInterval},
    {"mCallBack", &TimerEvent::mCallBack},
});
static ClassBinding<ObjectMgr, Component> objectMgr("ObjectMgr", {
    {"GetInstance", property(&ObjectMgr::GetInstance)},
    {"AddEvent", &ObjectMgr::AddEvent},
    {"RemoveEvent", &ObjectMgr::RemoveEvent},
    {"mResTrans", &ObjectMgr::mResTrans},
    {"mBlurMaterial", &ObjectMgr::mBlurMaterial},
});
