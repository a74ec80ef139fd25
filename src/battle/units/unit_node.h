#pragma once
#include <vector>

#include "assets/prefab_node.h"
#include "battle/buffs/buff.h"
#include "battle/game_consts.h"
#include "battle/kinds.h"
#include "platform/scene/animator.h"

class BoxFigure;
class LogicUnit;

/// Hands what the motions report to the unit whose model they move.
class Fsm : public Component {
   public:
    Ref<Animator> mAnim;
    LogicUnit* mUnit = nullptr;
    std::vector<std::string> mIgnoreParameters;
    void HandleAction(EFsmAction action, int32_t first, int32_t second = 0);
    void set(int32_t parameter, float value);
    void ResetParameters();  ///< flags and triggers, but for those that it ignores
    void onEnable() override;
};

/// What all behaviours of units' states share: whether the unit may move meanwhile, and up to three moments that it hears
/// of: the beginning, one on the way, the end.
class CommonStateBehaviour : public StateBehaviour {
   public:
    bool mCanMove = true;
    float mActionTime = 0.85f;
    Fsm* mFsm = nullptr;

    void enter(Animator&) override;
    void update(Animator&, float time) override;
    void exit(Animator&, float) override;

   protected:
    struct Says {
        EFsmAction begin{}, act{}, end{};
    };
    CommonStateBehaviour() = default;
    explicit CommonStateBehaviour(const Says& says) : mSays(says) {}

   private:
    void say(EFsmAction action, int32_t argument);
    Says mSays;
    bool mHaveAction = false;
};

/// The model of a unit: its motions and the places where effects, bullets and numbers attach.
class UnitNode : public PrefabNode {
   public:
    std::vector<Ref<Transform>> mEffectPoints, mBulletPoints, mUIPoints;
    Ref<Animator> mAnimator;
    Ref<Fsm> mFsm;

    void SetUnit(LogicUnit* unit);
    void set(EAnimParametor name, float value);
    void SetAnimSpeed(float speed);
    Transform* GetEffectPoint(int32_t index) const { return pointOf(mEffectPoints, index - 1); }
    Transform* GetBulletPoint(int32_t index) const { return pointOf(mBulletPoints, index); }
    Transform* GetUIPoint(int32_t index) const { return pointOf(mUIPoints, index); }

   private:
    /// Beyond its list a point is the model itself.
    Transform* pointOf(const std::vector<Ref<Transform>>& points, int32_t index) const;
};

class MonsterRender : public UnitNode {
   public:
    void HandleHit();  ///< flashes for a moment; a second hit meanwhile changes nothing
    /// What it carries colours it, and brings out its child "stars" while it cannot think.
    void ShowBuffs(const Running<BuffBase>& buffs);
    void onAwake() override;
    void update() override;

   private:
    BoxFigure* mFigure = nullptr;
    Transform* mStars = nullptr;
    Color mTone{1, 1, 1, 0};
    float mTime = 0;
};
