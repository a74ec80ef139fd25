#pragma once
#include "battle/monster_skills/monster_skill.h"

// What the casts of monsters are told in, and the rhythms that most of them share.

class MonsterCast : public MonsterSkillBase {
   protected:
    /// Shows its first effect below the monster, as a warning that lasts as long as the wind-up.
    void showTelegraphAtFeet() const { setDuration(showEffectAtFeet(0), mDelay); }
    EffectItem* showEffectFacing(int32_t index, Vec3 pos, Vec3 way) const;
    static void setDuration(EffectItem* effect, float seconds);  ///< played as a whole in this time
    void turnToHero(float speed, float dt) const;          ///< no further than it can in a step; in radians a second

    /// `times` shots outward from a circle, `step` degrees apart, the first at an angle in radians.
    void fireRing(int32_t index, Vec3 center, float step, float first = 0) const;
    /// A way to somewhere around, at least this part of `radius` long.
    Vec3 randomOffset(float least) const;
};

/// One blow when the wind-up is over. It lasts as long as its row says, the wind-up included.
class TimedAttack : public MonsterCast {
   public:
    UpdateResult onUpdate(float dt) override;

   protected:
    virtual void attack() = 0;
};

/// One blow, and it is over.
class SingleAttack : public TimedAttack {
   public:
    UpdateResult onUpdate(float dt) override;
};

/// After its wind-up a volley every `interval`, as long as it lasts; its motion ends with it.
class Volleys : public TimedVolleys<MonsterCast> {
   public:
    void onEnd() override { playOverAction(); }
};
