#pragma once
#include "battle/bullets/area_bullets.h"
#include "battle/bullets/moving_bullets.h"

/// A shard of ice. Its cast may have shown it before.
class Bullet_HanYingBingXian : public BulletMoveLine {
   public:
    static constexpr BulletRule fires[]{Aim::Ahead};
    int32_t mBoomAddAttack = 0;

   protected:
    void strike(LogicUnit& target) override;
};

/// Sticks in a unit and hurts it four times; once the unit is gone each of them may set off something where it was.
class Bullet_NingHuaBingXian : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtUnit;
    static constexpr BulletRule fires[]{Aim::Ahead};
    PooledRef<LogicUnit> mTarget;
    OwningPooledRef<EffectItem> mEffect{*this};
    int32_t mIceRatio = 0, mCount = 4;
    float mDelay = 0, mInterval = 0;
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    void tick();
    int32_t mPoint = 0;
};

/// A hailstone strikes where it lands. It may scatter ice, and leave something that strikes a second time.
class Bullet_YuChengBingXian : public DelayedArea {
   public:
    static constexpr BulletRule fires[]{Aim::Ahead};
    int32_t mIceCount = 0, mDelayBullet = 0;

   protected:
    void strike() override;
};

/// A whirl goes straight on, or zigzags about its way; it may grow.
class Bullet_BingXuanFeng : public BulletMoveLine {
   public:
    bool mZheDieMove = false;
    float mMoveTime = 0, mCurScale = 1, mMaxScale = 1;
    void SetExtraData(bool zhedie, float maxareamult);
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect, HitBuff}); }
    UpdateResult onUpdate(float dt) override;

   private:
    void turn(float degrees);
    float mNextAngle = 0;
};
