#pragma once
#include <span>

#include "battle/bullets/bullet.h"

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
