#pragma once
#include "battle/bullets/area_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/game_consts.h"

/// The claw of a dragon: hits a sector once. Critical hits can restore qi to the hero, at most once every `mQiCD` seconds.
class Bullet_XuanLongZhua : public DelayedArea {
   public:
    float mQiCD = -1;  ///< below 0: restores no qi
    void SetQi(float cd) { mQiCD = cd; }

   protected:
    void showTelegraph() override { placeArea(mDirect); }
    void hitArea() override;

   private:
    static inline PerBattle<double> sCDTime;  ///< the loop time from which qi can be restored again
};

/// The tooth of a dragon: comes out of the ground at the target, bites there, and flies back to the hero.
class Bullet_XuanLongYa_Move : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule bulletRules[]{EBulletType::MoveXuanLongYa_Return};
    float mApplyTime = 0;      ///< seconds until the bite
    bool mApplyed = false;     ///< has bitten
    bool mHideByTime = false;  ///< flies on past the hero until its time is over
    int32_t mDanMuCount = 0, mDanMuBulletId = 0;
    void SetExtraData(bool hideTime, int32_t danmuCount, int32_t bulletId);
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    void bite();
    void goBack();
};

/// A hole in the ground, from which a dragon bites all units around it at intervals.
class Bullet_XuanLongChi : public IBulletBase {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    OwningPooledRef<EffectItem> mEffect{*this};
    float mInterval = 0;
    void SetDanMu(int32_t count) { fireRing(mCfg->triggerbullet, count, mCfg->radius); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};
