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

/// A pooled visual effect. Releases itself after `totalTime` seconds; a looping one is released by its owner. If the template
/// sets no time, it takes that of the `Effect` component on its object or below it; `SetTime` changes both.
class EffectItem : public PrefabNode {
   public:
    bool loop = false;  ///< played until it is released
    float totalTime = 0, time = 0;  ///< seconds: the duration, and what is left of it
    bool mPause = false;

    void SetTime(float newTime);
    void Pause() override;
    void RePlay() override;
    // Supported by some classes only; the others ignore these calls.
    virtual void SetInteger(const std::string&, int32_t) {}
    virtual void SetTrigger(const std::string&) {}
    virtual void SetAnimSpeed(float) {}
    virtual void SetTwoPoint(Vec3, Vec3) {}
    virtual void SetChildActive(int32_t, bool) {}
    virtual int32_t ShowChildren(int32_t) { return 0; }  ///< shows only the first N children; returns how many there are
    /// Stretches the effect from one unit to another, between their effect points with this index.
    virtual void SetUnits(LogicUnit&, LogicUnit&, int32_t) {}

    void onAwake() override;
    void onEnable() override;
    void update() override;

   protected:
    Ref<Effect> mClock;  ///< null without an effect, or after a script has destroyed it

   private:
    float mTemplateTime = 0;
    bool mTemplateLoops = false;
};

/// An effect with an animator. With `mHaveEndAnim`, `Release` plays the end animation first.
class EffectAnimatorItem : public EffectItem {
   public:
    Ref<Animator> mAnimator;
    bool mHaveEndAnim = false;
    std::function<void()> mReleaseCallBack;  ///< called once, when the effect has ended

    void Release() override;
    void ReleaseByAnimator() override { ReleaseNoAnim(); }
    virtual void ReleaseNoAnim();
    void SetAnimSpeed(float speed) override;
    void SetInteger(const std::string& name, int32_t value) override;
    void SetTrigger(const std::string& name) override { SetInteger(name, 1); }
};

/// An effect whose parts can be shown and hidden.
class EffectChildItem : public EffectAnimatorItem {
   public:
    std::vector<Ref<SceneObject>> mChildLst;
    void SetChildActive(int32_t index, bool active) override;
    int32_t ShowChildren(int32_t count) override;
};

/// An effect that is shown in the UI, inside of a `ui::Model`.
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

/// A lightning bolt between two units. Follows them; when one dies, that end stays where it was.
class EffectShanDianItem : public EffectItem {
   public:
    Ref<Transform> mStartTrans, mEndTrans;
    Vec3 mStartPos, mEndPos;
    PooledRef<LogicUnit> mStartUnit, mEndUnit;
    void SetStartAndEnd(Transform& start, Transform& end);
    void SetUnit(LogicUnit* start, LogicUnit* end);  ///< an end follows its transform only while its unit is alive
    void SetUnits(LogicUnit& start, LogicUnit& end, int32_t point) override;
    void update() override;

   private:
    void stretch();
};
