#pragma once
#include "battle/bullets/bullet.h"

/// Waits, and strikes the same circle some times.
class RepeatedStrike : public IBulletBase {
   public:
    virtual void SetExtraData(int32_t times, float scale);
    Run onUpdate(float dt) final;

   protected:
    void begin(const BulletArgs& args) override;
    virtual void strike() = 0;
    /// Shows an effect as large as the circle. One that loops goes with the last strike.
    void showScaled(int32_t effectId);
    float mRadius = 0;
    int32_t mTimes = 1;  ///< with the one that is due
    Held<EffectItem> mStanding{*this};

   private:
    float mDelay = 0, mInterval = 0, mScale = 1;
};

/// A heavy sword falls, once for each strike. A looping effect stays for all of them, and is told of each but the first.
class Bullet_QianJunJianJue : public RepeatedStrike {
   public:
    void SetExtraData(int32_t times, float scale) override;

   protected:
    void strike() override;

   private:
    bool mFallsAgain = false;
};
/// Drums stand there and beat.
class Bullet_LeiTingYaoLing : public RepeatedStrike {
   public:
    void SetExtraData(int32_t times, float scale) override;

   protected:
    void begin(const BulletArgs& args) override;
    void strike() override;
};
/// The explosions after a thunder rain.
class Bullet_LeiYu_Boom : public RepeatedStrike {
   protected:
    void strike() override;
};
