#pragma once
#include <vector>

#include "assets/prefab_node.h"
#include "battle/buffs/buff.h"
#include "battle/core/game_consts.h"
#include "platform/scene/animator.h"

class BoxFigure;
class Fsm;
class LogicUnit;

/// The model of a unit: its animator, and the points to which effects, bullets and UI elements are attached.
class UnitRender : public PrefabNode {
   public:
    std::vector<Ref<Transform>> mEffectPoints, mBulletPoints, mUIPoints;
    Ref<Animator> mAnimator;
    Ref<Fsm> mFsm;
    Ref<Transform> mHPTransform;  ///< for scripts, which may attach an HP bar
    // Written by the unit, for scripts.
    int32_t mLv = 0;
    float mSpeed = 1;  ///< metres per second; a pet follows its path at this speed

    LogicUnit* Unit() const;
    void SetUnit(LogicUnit* unit);  ///< the unit that receives the actions of the animations, or null
    void set(EAnimParametor name, float value);
    void SetAnimSpeed(float speed);
    void Release() override;
    Transform* GetEffectPoint(int32_t index) const { return pointOrRoot(mEffectPoints, index - 1); }
    Transform* GetBulletPoint(int32_t index) const { return pointOrRoot(mBulletPoints, index); }
    Transform* GetUIPoint(int32_t index) const { return pointOrRoot(mUIPoints, index); }

   private:
    /// Returns the point with this index, or the root of the model if there is none.
    Transform* pointOrRoot(const std::vector<Ref<Transform>>& points, int32_t index) const;
};

class MonsterRender : public UnitRender {
   public:
    Ref<BoxFigure> mMeshRender;  ///< the figure on this object or below it, unless the template names another one
    float mTime = 0;  ///< seconds until the flash of a hit ends
    bool mInHit = false, mAutoRotation = true;
    void HandleHit();  ///< flashes for 0.1 s; further hits during that time change nothing
    /// Tints the model according to the buffs, and shows its child "stars" while the unit is stunned.
    void ShowBuffs(const UpdateList<BuffBase>& buffs);
    void onAwake() override;
    void update() override;

   private:
    Ref<Transform> mStars;
    Color mTint{1, 1, 1, 0};
};
