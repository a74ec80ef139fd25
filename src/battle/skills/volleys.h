#pragma once
#include "battle/skills/hero_skill.h"

/// `params.mCount` volleys, one every `interval` of the row; the first at once, or when `begin` says.
template <class School, class Ups>
class CountedVolleys : public School {
   public:
    Ups params;
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(this->mInterval, dt, this->mCfg->interval) && params.mCount-- > 0) volley();
        return continueIf(params.mCount > 0);
    }

   protected:
    virtual void volley() = 0;
};
