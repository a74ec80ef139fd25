#pragma once
#include "battle/bullets/bullet.h"
#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/random.h"
#include "battle/core/saturating_math.h"
#include "battle/core/table_rows.h"

/// Returns the attack stats of a unit, for bullets that belong to no skill.
AttackStats attackStatsOf(const LogicUnit& unit);

/// One execution of a skill by the hero or a monster, from the wind-up to the end of its effects. Functions with an `index` use
/// the bullet, effect or sound at that place of the row's list, and do nothing if the list is shorter.
class Cast : public BattleObject {
   public:
    /// Requirements for the bullets in the row's `bullets`, by index; the last one also counts for all that follow. A class that
    /// needs certain bullets redefines them: static constexpr BulletRule bulletRules[]{EBulletType::MoveLine};
    static constexpr BulletRules bulletRules{};
    struct RowRules {
        BulletRules bulletRules;
    };
    template <class T>
    static RowRules rowRulesOf() {
        return {T::bulletRules};
    }

    /// Seconds until the cast ends, until its wind-up ends, and until the next shot. Each class counts down those that it uses.
    float mTime = 0, mDelay = 0, mInterval = 0;
    int32_t mAttack = 0, mCrit = 0;  ///< attack of its bullets; probability of critical hits, in percent
    float mCritHarm = 1;
    EAttackType mAttackType = EAttackType::Common;

    virtual UpdateResult onUpdate(float dt) = 0;
    void playAudio(int32_t index = 0, float time = 0) const;  ///< at the caster's position
    void playAudio(int32_t index, Vec3 pos, float time = 0) const;

   protected:
    /// Sets the caster and the lists of the row.
    void initCast(LogicUnit& unit, const column::Ints& bullets, const column::Ints& effects, const column::Ints& audio);
    /// Called when the row and the attack are set.
    virtual void onBegin() {}

    /// Fires a bullet of the row, with the cast's attack or another. `fire(attackStats(), bulletId, ...)` fires any bullet.
    template <class T = IBulletBase>
    T* fireFromRow(int32_t index, const BulletArgs& args) const {
        return fire<T>(attackStats(), bulletId(index), args);
    }
    template <class T = IBulletBase>
    T* fireFromRow(int32_t index, const BulletArgs& args, int32_t attack) const {
        return fire<T>(attackStats(attack), bulletId(index), args);
    }
    AttackStats attackStats() const { return attackStats(mAttack); }
    AttackStats attackStats(int32_t attack) const;
    int32_t bulletId(int32_t index) const;
    Vec3 bulletPos(int32_t index) const;  ///< the caster's attachment point for this bullet

    EffectItem* showEffectOnCaster(int32_t index) const;
    EffectItem* showEffectOnMap(int32_t index, Vec3 pos, float rotation = 0) const;

   private:
    LogicUnit* mCaster = nullptr;
    column::Ints mBullets, mEffects, mAudio;
};

/// Base of casts with a fixed duration: a wind-up, then a volley every `interval` seconds. The first comes at once, unless
/// `onBegin` sets `mInterval`.
template <class Base>
class TimedVolleys : public Base {
   public:
    UpdateResult onUpdate(float dt) override {
        const bool isOver = countDown(this->mTime, dt);
        if (delayElapsed(this->mDelay, dt)) {
            aim(dt);
            if (intervalElapsed(this->mInterval, dt, interval())) volley();
        }
        if (!isOver) return UpdateResult::Continue;
        applyBoomSkill();
        return UpdateResult::Finished;
    }

   protected:
    virtual void volley() = 0;
    virtual float interval() const { return this->mCfg->interval; }
    virtual void aim(float) {}        ///< called in each update after the wind-up
    virtual void applyBoomSkill() {}  ///< called at the end, where some casts explode
};

/// Base of casts with `params.mCount` volleys, one every `interval` seconds. The first comes at once, unless `onBegin` sets
/// `mInterval`.
template <class Base, class Params>
class CountedVolleys : public Base {
   public:
    Params params;
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(this->mInterval, dt, this->mCfg->interval) && params.mCount-- > 0) volley();
        return continueIf(params.mCount > 0);
    }

   protected:
    virtual void volley() = 0;
};
