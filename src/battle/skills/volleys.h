#pragma once
#include "battle/skills/hero_skill.h"

/// `ups.mCount` volleys, one every `interval` of the row; the first at once, or when `begin` says.
template <class School, class Ups>
class CountedVolleys : public School {
   public:
    Ups ups;
    Run onUpdate(float dt) override {
        if (due(this->mInterval, dt, this->mCfg->interval) && ups.mCount-- > 0) volley();
        return runs(ups.mCount > 0);
    }

   protected:
    virtual void volley() = 0;
};
