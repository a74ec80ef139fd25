#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "foundation/singleton.h"
#include "platform/scene/renderables.h"

/// A callback that repeats every `mInterval` seconds of scaled time, at most once a frame; what runs over is dropped.
struct TimerEvent : Object {
    float mCurTime = 0;
    float mInterval = 0;
    std::function<void()> mCallBack;
};

/// Runs the timers, hosts routines that must survive a scene, and holds two things of the first scene that everybody
/// shares. The first scene brings it along; it is never made on demand.
class ObjectMgr : public ScriptBehaviour {
   public:
    static ObjectMgr* GetInstance() { return sInstance.get(); }
    /// Both count from the next frame on.
    void AddEvent(std::shared_ptr<TimerEvent> timer);
    void RemoveEvent(std::shared_ptr<TimerEvent> timer);

    Ref<Transform> mResTrans;                 ///< pooled things wait below it
    std::shared_ptr<Material> mBlurMaterial;  ///< of the blur behind windows

   protected:
    void onAwake() override;

   public:
    void update() override;

   private:
    static Ref<ObjectMgr> sInstance;
    std::vector<std::shared_ptr<TimerEvent>> mEventDict, mAddLst, mRemoveLst;
};
