#pragma once
#include <span>

#include "battle/bullets/moving_bullets.h"

/// A ball of thunder hits all that it touches, and may explode at its end.
class ThunderBall : public IBulletBase {
   public:
    void SetExtraData(bool boom, int32_t extraattack, float time, float scale);
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, FollowUp}); }
    Run onUpdate(float dt) final;

   protected:
    virtual Run move(float dt) = 0;  ///< over: it has arrived

   private:
    bool mBoom = false;
    int32_t mBoomAttack = 0;
    float mScaleMult = 1;
};

/// Visits some places on the ground one after the other, each given as a way from where it began.
class Bullet_FeiHuoLeiLan : public ThunderBall {
   public:
    void SetPoints(std::span<const Vec3> points);

   protected:
    void begin(const BulletArgs& args) override;
    Run move(float dt) override;

   private:
    void head();
    std::span<const Vec3> mPoints;
    size_t mIndex = 0;
    Vec3 mStartPos;
    float mPerTime = 0;
};
/// Circles, wider and wider.
class Bullet_FeiHuoLeiLan_Rotate : public ThunderBall {
   protected:
    void begin(const BulletArgs& args) override;
    Run move(float dt) override;

   private:
    Vec3 mCenterPos;
    float mRadius = 0, mAngle = 0;
};

/// One whose model may move faster than usual.
class QuickBullet : public IBulletBase {
   public:
    void SetAnimSpeed(float speed) override;

   protected:
    void end() override;

   private:
    class Effect* mClock = nullptr;
    float mClockTime = 0;
};

/// A ring widens and hits all that it reaches, later once more. It may go with the hero.
class Bullet_DangMoLeiHuan : public QuickBullet {
   public:
    void SetAnimSpeedAndScale(float animSpeed, float scale, bool bindMajor);
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitBuff, HitEffect}); }
    Run onUpdate(float dt) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    float mInterval = 0;
    bool mBindMajor = true;
};

/// Thrown at a place. It strikes there again and again for a while and explodes, perhaps more than once.
class Bullet_ZhuXingLeiFa : public IBulletBase {
   public:
    int32_t mLeiChiBulletId = 0;  ///< what it leaves after that
    void SetExtraData(int32_t times, float scale);
    Run onUpdate(float dt) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    void explode();
    Lob mLob;
    Vec3 mTargetPos;
    Held<EffectItem> mEffect{*this};
    float mInterval = 0, mScale = 1, mBoomInterval = 0;
    int32_t mBoomTimes = 1;
};
