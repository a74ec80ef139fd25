#pragma once
#include "battle/bullets/bullet.h"
#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/random.h"
#include "battle/core/saturating_math.h"
#include "battle/core/table_rows.h"

/// What a shot of a unit is worth that belongs to no skill.
AttackStats attackStatsOf(const LogicUnit& unit);

/// One use of a skill, the hero's or a monster's, from its wind-up to the end of all that it does. Here are the words in which
/// every cast is told; an index is a place in the list of its row, and nothing happens for one beyond it.
class Cast : public BattleObject {
   public:
    /// What it fires, by place in `bullets` of its row; the last counts for all that follow. A kind says so where not any bullet
    /// will do: static constexpr Fired fires[]{EBulletType::MoveLine};
    static constexpr BulletRules fires{};
    struct RowRules {
        BulletRules fires;
    };
    template <class T>
    static RowRules rowRulesOf() {
        return {T::fires};
    }

    /// What is left of it and of its wind-up, and the time to its next shot. Each kind counts down what it has of these.
    float mTime = 0, mDelay = 0, mInterval = 0;
    int32_t mAttack = 0, mCrit = 0;  ///< what its bullets are worth
    float mCritHarm = 1;
    EAttackType mAttackType = EAttackType::Common;

    virtual UpdateResult onUpdate(float dt) = 0;
    void playAudio(int32_t index = 0, float time = 0) const;  ///< at the caster
    void playAudio(int32_t index, Vec3 pos, float time = 0) const;

   protected:
    /// Whose it is, and what it reads from its row.
    void initCast(LogicUnit& unit, const column::Ints& bullets, const column::Ints& effects, const column::Ints& audio);
    /// Called once the row and the attack are there.
    virtual void onBegin() {}

    /// Fires a bullet with the cast's attack, or another. `shot` is for bullets that are in no list.
    template <class T = IBulletBase>
    T* fire(int32_t index, const BulletArgs& args) const {
        return ::fire<T>(attackStats(), bulletId(index), args);
    }
    template <class T = IBulletBase>
    T* fire(int32_t index, const BulletArgs& args, int32_t attack) const {
        return ::fire<T>(attackStats(attack), bulletId(index), args);
    }
    AttackStats attackStats() const { return attackStats(mAttack); }
    AttackStats attackStats(int32_t attack) const;
    int32_t bulletId(int32_t index) const;
    Vec3 bulletPos(int32_t index) const;  ///< where on the caster it starts

    EffectItem* showEffectOnCaster(int32_t index) const;
    EffectItem* showEffectOnMap(int32_t index, Vec3 pos, float rotation = 0) const;

   private:
    LogicUnit* mCaster = nullptr;
    column::Ints mBullets, mEffects, mAudio;
};

/// As long as its time lasts: a wait, then at once a volley, and another one every `interval`. It may end with something else.
template <class Base>
class TimedVolleys : public Base {
   public:
    UpdateResult onUpdate(float dt) override {
        this->mTime -= dt;
        if (delayElapsed(this->mDelay, dt)) {
            aim(dt);
            if (intervalElapsed(this->mInterval, dt, interval())) volley();
        }
        if (this->mTime > 0) return UpdateResult::On;
        applyBoomSkill();
        return UpdateResult::Over;
    }

   protected:
    virtual void volley() = 0;
    virtual float interval() const { return this->mCfg->interval; }
    virtual void aim(float) {}  ///< in each step after the wait
    virtual void applyBoomSkill() {}
};
