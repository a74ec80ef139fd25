#pragma once
#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/spinning_bullets.h"

/// A flying sword: dives at its target and rises again, until it has hit often enough. Does not need a model to hit.
class BulletFeiJian : public RisingBullet {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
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
    void findTarget(Vec3 center);
};

/// Flies straight on. If its time is over before it has pierced enough units, it triggers a bullet there.
class Bullet_ZiWeiJianJue : public BulletMoveLine {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
    void applyHit(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect}); }
};

/// A ring of swords that its cast keeps around the hero. Its radius may change all the time.
class BulletHuShenJIanqi : public RingBullet {
   public:
    bool mJianYong = false;  ///< the ring widens and narrows
    void SetBulletData(float radius, float angleMult, int32_t count, bool pulsates, float maxRadius);
    UpdateResult onUpdate(float dt) override;
};

/// Hits a circle with the current radius of the sword array.
class Bullet_QianHuanJianZhen : public IBulletBase {
   public:
    float mRadius = 0;
    UpdateResult onUpdate(float) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};
