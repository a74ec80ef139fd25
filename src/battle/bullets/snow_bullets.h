#pragma once
#include "battle/bullets/area_bullets.h"
#include "config/tables/bullets.h"

/// A snowball rolls around its middle once. On its way it may throw ice all around, and leave places that strengthen the hero.
class Bullet_RoundMove : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule fires[]{Aim::Ahead};
    Vec3 mCenterPos;
    float mRoundTime = 0, mRadius = 0, mAngle = 0, mInterval = 0, mBuffInterval = 0;
    int32_t mMoveLv = 0;  ///< above 1 it goes on in a spiral after its first round, below straight on
    int32_t mIceCount = 0, mBuffBulletId = 0;
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    void roll(float dt);
};
/// One that has time left after its round.
class Bullet_JiSuXueTuan_ZhuanShu : public Bullet_RoundMove {
   protected:
    void onBegin(const BulletArgs& args) override;
};

/// Where a heap of snow hops off or lands. It may scatter ice.
class Bullet_XueLongYueYuan : public DelayedArea {
   public:
    static constexpr BulletRule fires[]{Aim::Ahead};
    float mRadiusMult = 1;
    void SetScale(float scale) override { mRadiusMult = scale; }

   protected:
    void showTelegraph() override {}
    void strike() override;
};

/// A circle of frost gives its buff to whoever it leaves alive, but to no boss.
class Bullet_RoundBuff : public BulletRound {
   public:
    UpdateResult onUpdate(float dt) override;
};
