#pragma once
#include "battle/skills/hero_skill.h"

// Casts that fire again and again. Each says in `volley` what it fires, and in `begin` when, if not at once.

/// `ups.mCount` volleys, one every `interval` of the row.
template <class School, class Ups>
class CountedVolleys : public School {
   public:
    Ups ups;
    Run onUpdate(float dt) override {
        if ((mInterval -= dt) <= 0) {
            mInterval = this->mCfg->interval;
            if (ups.mCount-- > 0) volley();
        }
        return runs(ups.mCount > 0);
    }

   protected:
    virtual void volley() = 0;
    float mInterval = 0;  ///< to the next one
};

/// Volleys as long as its time lasts, which the wait for the first one is a part of. It may end with something else.
template <class School>
class TimedVolleys : public School {
   public:
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (mDelay > 0) {
            mDelay -= dt;
        } else if ((mInterval -= dt) <= 0) {
            mInterval = interval();
            volley();
        }
        if (mTime > 0) return Run::On;
        applyBoomSkill();
        return Run::Over;
    }

   protected:
    virtual void volley() = 0;
    virtual void applyBoomSkill() {}
    virtual float interval() const { return this->mCfg->interval; }
    /// What is seen of it lasts as long, unless it loops.
    EffectItem* lasting(EffectItem* effect) const {
        if (effect && !effect->loop) effect->SetTime(mTime);
        return effect;
    }
    float mTime = 0, mDelay = 0, mInterval = 0;
};
