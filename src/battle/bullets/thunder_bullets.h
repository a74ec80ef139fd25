#pragma once
#include <span>

#include "battle/bullets/moving_bullets.h"
#include "platform/memory_pool.h"

/// A ball of thunder hits all that it touches, and may explode at its end.
class ThunderBall : public IBulletBase {
   public:
    static constexpr BulletRule fires[]{Aim::Ahead};
    bool mBoom = false;
    int32_t mBoomAttack = 0;
    float mScaleMult = 1;
    void SetExtraData(bool boom, int32_t extraattack, float time, float scale);
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, FollowUp}); }
    UpdateResult onUpdate(float dt) final;

   protected:
    virtual UpdateResult move(float dt) = 0;  ///< over: it has arrived
};

/// Visits some places on the ground one after the other, each given as a way from where it began.
class Bullet_FeiHuoLeiLan : public ThunderBall {
   public:
    Vec3 mStartPos;
    int32_t mIndex = 0;  ///< of the place where it goes
    float mPerTime = 0;  ///< until it is there
    void SetPoints(std::span<const Vec3> points);

   protected:
    void onBegin(const BulletArgs& args) override;
    UpdateResult move(float dt) override;

   private:
    void headForNextPoint();
    bool hasArrived() const { return static_cast<size_t>(mIndex) >= mPoints.size(); }
    PooledVector<Vec3> mPoints;
};
/// Circles, wider and wider.
class Bullet_FeiHuoLeiLan_Rotate : public ThunderBall {
   public:
    Vec3 mCenterPos;
    float mStartRadius = 0, mAngle = 0;

   protected:
    void onBegin(const BulletArgs& args) override;
    UpdateResult move(float dt) override;
};

/// One whose model may move faster than usual.
class AnimSpeedBullet : public IBulletBase {
   public:
    void SetAnimSpeed(float speed) override;

   protected:
    void onEnd() override;

   private:
    class Effect* mTimeline = nullptr;
    float mClockTime = 0;
};

/// A ring widens and hits all that it reaches, later once more. It may go with the hero.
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

/// Thrown at a place. It strikes there again and again for a while and explodes, perhaps more than once.
class Bullet_ZhuXingLeiFa : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule fires[]{Aim::Ahead};
    Vec3 mTargetPos;
    OwningPooledRef<EffectItem> mEffect{*this};
    float mInterval = 0, mScale = 1, mBoomInterval = 0;
    int32_t mBoomTimes = 1;
    int32_t mLeiChiBulletId = 0;  ///< what it leaves after that
    void SetExtraData(int32_t times, float scale);
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    void explode();
    ProjectileArc mLob;
};
