#pragma once
#include "battle/bullets/area_bullets.h"
#include "battle/bullets/moving_bullets.h"

/// A shard of ice, which triggers a bullet with each hit. Its cast may already show the model.
class Bullet_HanYingBingXian : public BulletMoveLine {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    int32_t mBoomAddAttack = 0;

   protected:
    void applyHit(LogicUnit& target) override;
};

/// A needle in a unit, which hits it four times. Hits that are left when the unit dies may each trigger a bullet at its last
/// position instead.
class Bullet_NingHuaBingXian : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtUnit;
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    PooledRef<LogicUnit> mTarget;
    OwningPooledRef<EffectItem> mEffect{*this};
    int32_t mIceRatio = 0;  ///< probability of that bullet, in percent
    int32_t mCount = 4;     ///< number of remaining hits
    float mDelay = 0, mInterval = 0;
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    void tick();
    int32_t mPoint = 0;
};

/// A hailstone: hits where it lands. May scatter ice and leave a bullet that hits a second time.
class Bullet_YuChengBingXian : public DelayedArea {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    int32_t mIceCount = 0, mDelayBullet = 0;

   protected:
    void hitArea() override;
};

/// A whirlwind: moves straight on or in a zigzag, and may grow.
class Bullet_BingXuanFeng : public BulletMoveLine {
   public:
    bool mZheDieMove = false;
    float mMoveTime = 0, mCurScale = 1, mMaxScale = 1;
    void SetExtraData(bool zigzags, float maxScale);
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect, HitBuff}); }
    UpdateResult onUpdate(float dt) override;

   private:
    void turn(float degrees);
    float mNextAngle = 0;
};
