#pragma once
#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/spinning_bullets.h"

/// Dives at its target, and rises again until it has arrived often enough. It needs no model for that.
class BulletFeiJian : public RisingBullet {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule fires[]{Aim::Ahead};
    static constexpr bool needsModel = false;
    PooledRef<LogicUnit> mTarget;
    int32_t mPierceCount = 1;
    bool mBoom = false;
    float mBoomdAttackAddMult = 0;
    void SetExtraData(LogicUnit* target, int32_t pierceCount, bool boom, float boomAttackMult);
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void onBegin(const BulletArgs& args) override;
    void dive(float dt) override;

   private:
    void findTarget(Vec3 around);
};

/// Flies straight on. One that has not hit enough leaves something where its time ends.
class Bullet_ZiWeiJianJue : public BulletMoveLine {
   public:
    static constexpr BulletRule fires[]{Aim::Ahead};
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
    void strike(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect}); }
};

/// A ring of swords that its cast keeps on the hero. It may breathe between two radii.
class BulletHuShenJIanqi : public RingBullet {
   public:
    bool mJianYong = false;
    void SetBulletData(float radius, float angleMult, int32_t count, bool jianyong, float maxRadius);
    UpdateResult onUpdate(float dt) override;
};

/// A circle of the sword array, as wide as the array is now.
class Bullet_QianHuanJianZhen : public IBulletBase {
   public:
    float mRadius = 0;
    UpdateResult onUpdate(float) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};
