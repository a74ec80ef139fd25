#pragma once
#include "battle/bullets/area_bullets.h"
#include "config/tables/bullets.h"

/// A snowball that rolls around a centre once. On the way it may fire ice all around and leave areas that buff the hero.
class Bullet_RoundMove : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    Vec3 mCenterPos;
    float mRoundTime = 0, mRadius = 0, mAngle = 0, mInterval = 0, mBuffInterval = 0;
    int32_t mMoveLv = 0;  ///< after the first round: above 1 it rolls on in a spiral, otherwise straight on
    int32_t mIceCount = 0, mBuffBulletId = 0;
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    void roll(float dt);
};
/// A snowball that rolls on after its round.
class Bullet_JiSuXueTuan_ZhuanShu : public Bullet_RoundMove {
   protected:
    void onBegin(const BulletArgs& args) override;
};

/// Hits where a heap of snow jumps off or lands. May scatter ice.
class Bullet_XueLongYueYuan : public DelayedArea {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    float mRadiusMult = 1;
    void SetScale(float scale) override { mRadiusMult = scale; }

   protected:
    void showTelegraph() override {}
    void hitArea() override;
};

/// A circle of frost. Units that survive get its buff, except for bosses.
class Bullet_RoundBuff : public BulletRound {
   public:
    UpdateResult onUpdate(float dt) override;
};
