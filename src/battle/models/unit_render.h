#pragma once
#include <vector>

#include "assets/prefab_node.h"
#include "battle/buffs/buff.h"
#include "battle/core/game_consts.h"
#include "battle/core/types.h"
#include "platform/scene/animator.h"

class BoxFigure;
class Fsm;
class LogicUnit;

/// The model of a unit: its motions and the places where effects, bullets and numbers attach.
class UnitRender : public PrefabNode {
   public:
    std::vector<Ref<Transform>> mEffectPoints, mBulletPoints, mUIPoints;
    Ref<Animator> mAnimator;
    Ref<Fsm> mFsm;
    Ref<Transform> mHPTransform;  ///< for scripts, which may hang a bar there
    int32_t mLv = 0;

    LogicUnit* Unit() const;
    void SetUnit(LogicUnit* unit);  ///< who hears what its motions report; null: nobody
    void set(EAnimParametor name, float value);
    void SetAnimSpeed(float speed);
    void Release() override;
    Transform* GetEffectPoint(int32_t index) const { return pointOrRoot(mEffectPoints, index - 1); }
    Transform* GetBulletPoint(int32_t index) const { return pointOrRoot(mBulletPoints, index); }
    Transform* GetUIPoint(int32_t index) const { return pointOrRoot(mUIPoints, index); }

   private:
    /// Beyond its list a point is the model itself.
    Transform* pointOrRoot(const std::vector<Ref<Transform>>& points, int32_t index) const;
};

class MonsterRender : public UnitRender {
   public:
    Ref<BoxFigure> mMeshRender;  ///< the figure on its object or below it, unless the template names another
    float mSpeed = 1, mTime = 0;
    bool mInHit = false, mAutoRotation = true;
    void HandleHit();  ///< flashes for a moment; a second hit meanwhile changes nothing
    /// What it carries colours it, and brings out its child "stars" while it cannot think.
    void ShowBuffs(const UpdateList<BuffBase>& buffs);
    void onAwake() override;
    void update() override;

   private:
    Transform* mStars = nullptr;
    Color mTint{1, 1, 1, 0};
};
