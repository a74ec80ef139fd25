#pragma once
#include "battle/bullets/breath.h"
#include "battle/bullets/moving_bullets.h"

/// Rises away from its target, dives at it, and rises again until it has arrived often enough.
class BulletFeiJian : public IBulletBase {
   public:
    void SetExtraData(LogicUnit* target, int32_t pierceCount, bool boom, float boomAttackMult);
    Run onUpdate(float dt) override;
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    void rise();
    void climb(float dt);
    void dive(float dt);
    void findTarget(Vec3 around);
    Besier3C mBesier;
    float mBesierTime = 0;
    bool mRises = true, mBoom = false;
    int32_t mPierceCount = 1;
    float mBoomdAttackAddMult = 0;
    Vec3 mTargetPos;
    Lease<LogicUnit> mTarget;
};

/// Flies straight on. One that has not hit enough leaves something where its time ends.
class Bullet_ZiWeiJianJue : public BulletMoveLine {
   public:
    Run onUpdate(float dt) override;
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void begin(const BulletArgs& args) override;
};

/// A ring of swords that its cast keeps on the hero. It may breathe between two radii.
class BulletHuShenJIanqi : public IBulletBase {
   public:
    void SetBulletData(float radius, float angleMult, int32_t count, bool jianyong, float maxRadius);
    void UpdatePos(Vec3 at);
    Run onUpdate(float dt) override;
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    Breath mRadius;
    float mAngle = 0, mAngleSpeed = 1;
    bool mJianYong = false;
};

/// A circle of the sword array, as wide as the array is now.
class Bullet_QianHuanJianZhen : public IBulletBase {
   public:
    float mRadius = 0;
    Run onUpdate(float) override;

   protected:
    void begin(const BulletArgs& args) override;
};
