#pragma once
#include <functional>
#include <string>
#include <vector>

#include "assets/prefab_node.h"

class Animator;
class Effect;
class LogicUnit;
namespace ui {
class Model;
}

/// Something to be seen for a while. It counts its time down and gives itself back; a looping one waits for its owner. The
/// clock of what it shows, on its object or below it, is its own: both last equally long. Its template says how long that is, or
/// else what it shows.
class EffectItem : public PrefabNode {
   public:
    bool loop = false;
    float totalTime = 0, time = 0;
    bool mPause = false;

    void SetTime(float newTime);
    void Pause() override;
    void RePlay() override;
    // What some kinds can do, and others take no notice of.
    virtual void SetInteger(const std::string&, int32_t) {}
    virtual void SetTrigger(const std::string&) {}
    virtual void SetAnimSpeed(float) {}
    virtual void SetTwoPoint(Vec3, Vec3) {}
    virtual void SetChildActive(int32_t, bool) {}
    virtual int32_t ShowChildren(int32_t) { return 0; }  ///< the first so many and no others; says how many there are
    /// Spans from one unit's point to another's.
    virtual void SetUnits(LogicUnit&, LogicUnit&, int32_t) {}

    void onAwake() override;
    void onEnable() override;
    void update() override;

   protected:
    Effect* mTimeline = nullptr;

   private:
    float mTemplateTime = 0;
    bool mTemplateLoops = false;
};

/// One that may play an end before it goes.
class EffectAnimatorItem : public EffectItem {
   public:
    Ref<Animator> mAnimator;
    bool mHaveEndAnim = false;
    std::function<void()> mReleaseCallBack;  ///< runs once, after the object is back

    void Release() override;
    void ReleaseByAnimator() override { ReleaseNoAnim(); }
    virtual void ReleaseNoAnim();
    void SetAnimSpeed(float speed) override;
    void SetInteger(const std::string& name, int32_t value) override;
    void SetTrigger(const std::string& name) override { SetInteger(name, 1); }
};

/// One with parts that are switched on and off.
class EffectChildItem : public EffectAnimatorItem {
   public:
    std::vector<Ref<SceneObject>> mChildLst;
    void SetChildActive(int32_t index, bool active) override;
    int32_t ShowChildren(int32_t count) override;
};

/// One that is seen within the interface.
class EffectUIItem : public EffectAnimatorItem {
   public:
    Ref<ui::Model> mWrapper;
    void SetWrapper(ui::Model& wrapper);
    void SetVisible(bool visible) { object().setActive(visible); }
    void ReleaseNoAnim() override;
    void Dispose() override;

   protected:
    void detachWrapper();
};

/// A bolt between two units, as long as their distance. The end at one who dies stays where it was.
class EffectShanDianItem : public EffectItem {
   public:
    Ref<Transform> mStartTrans, mEndTrans;
    Vec3 mStartPos, mEndPos;
    void SetStartAndEnd(Transform& start, Transform& end);
    void SetUnit(LogicUnit* start, LogicUnit* end);  ///< who has to live so that an end follows its place
    void SetUnits(LogicUnit& start, LogicUnit& end, int32_t point) override;
    void update() override;

   private:
    PooledRef<LogicUnit> mStartUnit, mEndUnit;
    void stretch();
};
