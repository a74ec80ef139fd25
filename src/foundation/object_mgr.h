#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "foundation/singleton.h"
#include "platform/scene/renderables.h"

/// A repeating timer. Calls `mCallBack` every `mInterval` seconds of scaled time, at most once a frame. Time beyond the
/// interval is not carried over.
struct TimerEvent : Object {
    float mCurTime = 0;
    float mInterval = 0;
    std::function<void()> mCallBack;
};

/// Updates the timers, and holds the parent of pooled objects and the blur material. A component of the first scene
/// that survives scene changes. `GetInstance` never creates it and returns null without that scene.
class ObjectMgr : public ScriptBehaviour {
   public:
    static ObjectMgr* GetInstance() { return sInstance.get(); }
    /// `AddEvent` and `RemoveEvent` take effect in the next update, removals first: a timer that is added and then removed
    /// before that update keeps running.
    void AddEvent(std::shared_ptr<TimerEvent> timer);
    void RemoveEvent(std::shared_ptr<TimerEvent> timer);

    Ref<Transform> mResTrans;                 ///< parent of the unused objects of all pools
    std::shared_ptr<Material> mBlurMaterial;  ///< blurs the scene behind dialogs

   protected:
    void onAwake() override;

   public:
    void update() override;

   private:
    static Ref<ObjectMgr> sInstance;
    std::vector<std::shared_ptr<TimerEvent>> mEventDict, mAddLst, mRemoveLst;  // running timers, and those of the next update
};
