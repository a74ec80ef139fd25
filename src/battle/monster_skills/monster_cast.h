#pragma once
#include "battle/monster_skills/monster_skill.h"

/// Base of all casts of monsters, with the functions that they share. Other code only needs `MonsterSkillBase`. The classes below
/// add the usual sequences.
class MonsterCast : public MonsterSkillBase {
   protected:
    /// Shows the first effect at the monster's feet as a telegraph, for the duration of the wind-up.
    void showTelegraphAtFeet() const { setDuration(showEffectAtFeet(0), mDelay); }
    EffectItem* showEffectFacing(int32_t index, Vec3 pos, Vec3 direction) const;
    static void setDuration(EffectItem* effect, float seconds);  ///< plays the whole effect in this time
    void turnToHero(float speed, float dt) const;                ///< by at most `speed` radians per second

    /// Fires `times` bullets outward from a circle, `angleStep` degrees apart, from the direction `first` on.
    void fireRing(int32_t index, Vec3 center, float angleStep, Vec3 first = Right) const;
    /// Returns a random offset whose length is between `minPart` and 1 times `radius`.
    Vec3 randomOffset(float minPart) const;
};

/// One attack after the wind-up. The cast lasts for the `time` of its row, which includes the wind-up.
class TimedAttack : public MonsterCast {
   public:
    UpdateResult onUpdate(float dt) override;

   protected:
    virtual void attack() = 0;
};

/// One attack after the wind-up, which also ends the cast.
class SingleAttack : public TimedAttack {
   public:
    UpdateResult onUpdate(float dt) override;
};

/// A volley every `interval` seconds after the wind-up. The end of the cast also ends the monster's animation.
class Volleys : public TimedVolleys<MonsterCast> {
   public:
    void onEnd() override { playOverAction(); }
};
