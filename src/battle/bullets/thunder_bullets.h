#pragma once
#include <span>

#include "battle/bullets/moving_bullets.h"
#include "platform/memory_pool.h"

/// A ball of thunder: hits all units that it touches, and may explode when it ends.
class ThunderBall : public IBulletBase {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    bool mBoom = false;
    int32_t mBoomAttack = 0;
    float mScaleMult = 1;
    void SetExtraData(bool boom, int32_t extraattack, float time, float scale);
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, FollowUp}); }
    UpdateResult onUpdate(float dt) final;

   protected:
    virtual UpdateResult move(float dt) = 0;  ///< returns `Finished` on arrival
};

/// Flies to several positions one after the other. They are offsets from the start.
class Bullet_FeiHuoLeiLan : public ThunderBall {
   public:
    Vec3 mStartPos;
    PooledVector<Vec3> mPoints;
    int32_t mIndex = 0;  ///< the next position
    float mPerTime = 0;  ///< seconds until it is reached
    void SetPoints(std::span<const Vec3> points);

   protected:
    void onBegin(const BulletArgs& args) override;
    UpdateResult move(float dt) override;

   private:
    void headForNextPoint();
    bool hasArrived() const { return static_cast<size_t>(mIndex) >= mPoints.size(); }
};
/// Flies in a spiral outward.
class Bullet_FeiHuoLeiLan_Rotate : public ThunderBall {
   public:
    Vec3 mCenterPos;
    float mStartRadius = 0, mAngle = 0;

   protected:
    void onBegin(const BulletArgs& args) override;
    UpdateResult move(float dt) override;
};

/// A bullet whose animation can be played faster.
class AnimSpeedBullet : public IBulletBase {
   public:
    void SetAnimSpeed(float speed) override;

   protected:
    void onEnd() override;

   private:
    Ref<class Effect> mClock;  ///< animates models without an animator
    float mClockTime = 0;      ///< its duration at normal speed
};

/// A ring that widens and hits all units that it reaches, and later once more. It may follow the hero.
class Bullet_DangMoLeiHuan : public AnimSpeedBullet {
   public:
    float mInterval = 0;
    bool mBindMajor = true;
    void SetAnimSpeedAndScale(float animSpeed, float scale, bool bindMajor);
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitBuff, HitEffect}); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// Thrown at a position. Hits there at intervals, then explodes, perhaps more than once.
class Bullet_ZhuXingLeiFa : public ThrownBullet {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    float mInterval = 0, mRadius = 0, mScale = 1, mBoomInterval = 0;
    int32_t mBoomTimes = 1;
    int32_t mLeiChiBulletId = 0;  ///< bullet that the last explosion leaves; 0: none
    void SetExtraData(int32_t times, float scale);
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    void explode();
};
