#pragma once
#include "battle/bullets/moving_bullets.h"
#include "battle/game_consts.h"

/// A shard of ice. Its cast may have shown it before.
class Bullet_HanYingBingXian : public BulletMoveLine {
   public:
    int32_t mBoomAddAttack = 0;
    void ApplyBullet(LogicUnit& target) override;
};

/// Sticks in a unit and hurts it four times; once the unit is gone each of them may set off something where it was.
class Bullet_NingHuaBingXian : public IBulletBase {
   public:
    int32_t mIceRatio = 0;
    Run onUpdate(float dt) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    void tick();
    Lease<LogicUnit> mTarget;
    Held<EffectItem> mEffect{*this};
    int32_t mPoint = 0, mCount = 4;
    float mDelay = 0, mInterval = 0;
};

/// A dragon's claw strikes once before it. Its critical hits may give the hero qi, but no two of them shortly after each other.
class Bullet_XuanLongZhua : public IBulletBase {
   public:
    void SetQi(float cd) { mQiCD = cd; }
    Run onUpdate(float dt) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    static inline PerBattle<double> sCDTime;
    float mDelay = 0, mQiCD = -1;
};

/// A dragon's tooth comes out of the ground, bites there, and goes back to the hero.
class Bullet_XuanLongYa_Move : public IBulletBase {
   public:
    void SetExtraData(bool hideTime, int32_t danmuCount, int32_t bulletId);
    Run onUpdate(float dt) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    void bite();
    void goBack();
    float mApplyTime = 0;
    bool mApplyed = false, mHideByTime = false;
    int32_t mDanMuCount = 0, mDanMuBulletId = 0;
};
