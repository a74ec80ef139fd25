#pragma once
#include "battle/bullets/area_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/game_consts.h"

/// A dragon's claw strikes once before it. Its critical hits may give the hero qi, but no two of them shortly after each other.
class Bullet_XuanLongZhua : public DelayedArea {
   public:
    float mQiCD = -1;  ///< below 0 they give none
    void SetQi(float cd) { mQiCD = cd; }

   protected:
    void showTelegraph() override { showAreaEffect(mDirect); }
    void strike() override;

   private:
    static inline PerBattle<double> sCDTime;
};

/// A dragon's tooth comes out of the ground, bites there, and goes back to the hero.
class Bullet_XuanLongYa_Move : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule fires[]{EBulletType::MoveXuanLongYa_Return};
    float mApplyTime = 0;
    bool mApplyed = false, mHideByTime = false;
    int32_t mDanMuCount = 0, mDanMuBulletId = 0;
    void SetExtraData(bool hideTime, int32_t danmuCount, int32_t bulletId);
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    void bite();
    void goBack();
};

/// A dragon looks out of a hole in the ice and bites all around it, again and again.
class Bullet_XuanLongChi : public IBulletBase {
   public:
    static constexpr BulletRule fires[]{Aim::Ahead};
    OwningPooledRef<EffectItem> mEffect{*this};
    float mInterval = 0;
    void SetDanMu(int32_t count) { fireRing(mCfg->triggerbullet, count, mCfg->radius); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};
