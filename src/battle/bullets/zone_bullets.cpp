// What monsters do to a place: pools, breath, things that are thrown there, stones.
#include "battle/bullets/area_bullets.h"
#include "battle/bullets/kinds.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/bullets/moving_bullets.h"
#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"

namespace {
/// A pool on the ground. It does nothing before the first `interval` is over.
struct Bullet_MonsterLongTimeRound : LastingArea {
    float mInterval = 0;
    void begin(const BulletArgs& args) override {
        LastingArea::begin(args);
        mInterval = mCfg->interval;
    }
    Run onUpdate(float dt) override {
        if ((mTime -= dt) <= 0) return Run::Over;
        if (due(mInterval, dt, mCfg->interval)) pulse();
        return Run::On;
    }
    virtual void pulse() { strikeRound(mRadius, 10, {Damage, HitEffect, HitBuff}); }
};
/// Mist that heals the hero.
struct Bullet_LvWu : Bullet_MonsterLongTimeRound {
    void pulse() override {
        LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (!hero || length(hero->Pos() - pos) > mRadius) return;
        bool haveCrit = false;
        hero->AddHp(GetAttackValue(haveCrit));
        hero->PlayRecoverHpEffect(Recovery::Little);
    }
};

/// Fire, or cold, before a mouth. It may leave something where it ends.
struct Bullet_GuiQiPenTu : DelayedArea {
    static constexpr Fired fires[]{Aim::Ahead};
    void announce() override { appear(mDirect); }
    void strike() override {
        LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (hero && reaches(hero->Pos() - pos)) hit(*hero, {Damage, HitEffect});
        fire(mCfg->triggerbullet, {.pos = pos + mDirect * mRadius, .dir = mDirect});
    }
    /// The angles are compared as they are: where they change from 180 to -180 degrees, a breath ends.
    bool reaches(Vec3 way) const {
        return length(way) < mRadius && std::abs(angleOf(way) - angleOf(mDirect)) <= static_cast<float>(mCfg->angle) / 2 * Radian;
    }
};

// ------------------------------------------------------------------ thrown

/// A flask that leaves its content where it lands.
struct Bullet_DuYe : ThrownBullet {
    static constexpr Fired fires[]{Aim::Ahead};
    Run onUpdate(float dt) override {
        mLob.fly(pos, mEffect.get(), dt);
        if (mLob.mTime > 0) return Run::On;
        fire(mCfg->triggerbullet, {.pos = mTargetPos});
        return Run::Over;
    }
};
/// A weapon that sticks there for a while, hurts all around it, and flies back.
struct Bullet_WuQiTouZhi_Round : ThrownBullet {
    Vec3 mStartPos;
    float mStayTime = 0, mInterval = 0;
    void begin(const BulletArgs& args) override {
        ThrownBullet::begin(args);
        mStartPos = pos;
        mStayTime = mCfg->time2;
        mTime = mLob.mTime;  // for the way back
    }
    Run onUpdate(float dt) override {
        if (mLob.mTime > 0) {
            mLob.fly(pos, mEffect.get(), dt);
            if (mLob.mTime <= 0 && mEffect) mEffect->SetTrigger("end");
        } else if (mStayTime >= 0) {
            if (due(mInterval, dt, mCfg->interval)) strikeRound(mCfg->radius, 10, {Damage, HitEffect});
            if ((mStayTime -= dt) <= 0) turnBack();
        } else {
            pos = pos + mDirect * mCfg->speed * dt;
            if (mEffect) mEffect->transform().setLocalPosition(pos);
            return runs((mTime -= dt) > 0);
        }
        return Run::On;
    }
    void turnBack() {
        mStayTime = -1;
        mDirect = toward(pos, mStartPos);
        if (!mEffect) return;
        mEffect->transform().setRotation(Quat::along(mDirect));
        mEffect->SetTrigger("end");
    }
};

// ------------------------------------------------------------------ stones

/// Comes out of the ground after a warning, strikes, and stands there until it is told to burst or to go.
struct Bullet_ShiSun : LastingArea {
    static constexpr Fired fires[]{Aim::Ahead};
    float mDelay = 0;
    bool mHaveTrigger = true;
    void SetBulletTrigger(bool haveTrigger) override { mHaveTrigger = haveTrigger; }
    void SetBulletApplyed() override { mApply = true; }
    void begin(const BulletArgs& args) override {
        LastingArea::begin(args);
        mDelay = std::max(mCfg->delay, 0.0f);
    }
    Run onUpdate(float dt) override {
        if (ends(mDelay, dt)) strike();
        if (mApply && mHaveTrigger) burst();
        return over(mApply);
    }
    void strike() {
        if (strikeRound(mRadius, Hits) > 0) showOnMap(mCfg->hiteffect, pos);
    }
    void burst() const { fireRing(mCfg->triggerbullet, toInt(mCfg->time2), mCfg->radius); }
};
/// Bursts at once.
struct Bullet_ShiSunDanMu : Bullet_ShiSun {
    Run onUpdate(float dt) override {
        if (ends(mDelay, dt)) {
            strike();
            burst();
        }
        return runs(mDelay > 0);
    }
};
/// Stands for its time, but no longer than there are bosses.
struct Bullet_ShiSun_Time : Bullet_ShiSun {
    static constexpr Fires fires{};
    Run onUpdate(float dt) override {
        if (ends(mDelay, dt)) strike();
        return runs((mTime -= dt) > 0 && UnitMgr::GetInstance().mWaves.mInBoss);
    }
};

/// A monster blows itself up.
struct Bullet_ZiBao : BulletRound {
    static constexpr Fired fires[]{Aim::Ahead};
    Run onUpdate(float dt) override {
        BulletRound::onUpdate(dt);
        fireRing(mCfg->triggerbullet, toInt(mCfg->time2), mCfg->radius);
        return Run::Over;
    }
};

Kind<Bullet_MonsterLongTimeRound, AreaBullet> longTimeRound(EBulletType::MonsterLongTimeRound, "Bullet_MonsterLongTimeRound", {
    FIELDS(Bullet_MonsterLongTimeRound, mInterval)});
Kind<Bullet_LvWu, Bullet_MonsterLongTimeRound> lvWu(EBulletType::Monster_LvWu, "Bullet_LvWu");
Kind<Bullet_GuiQiPenTu, DelayedArea> guiQi(EBulletType::Monster_GuiQiPenTu, "Bullet_GuiQiPenTu");
Kind<Bullet_DuYe, ThrownBullet> duYe(EBulletType::MonsterDuYe, "Bullet_DuYe");
Kind<Bullet_WuQiTouZhi_Round, ThrownBullet> wuQiRound(EBulletType::Monster_WuQiTouZhi_Round, "Bullet_WuQiTouZhi_Round", {
    FIELDS(Bullet_WuQiTouZhi_Round, mStartPos, mStayTime, mInterval)});
Kind<Bullet_ShiSun, AreaBullet> shiSun(EBulletType::Monster_ShiSun, "Bullet_ShiSun", {FIELDS(Bullet_ShiSun, mDelay, mHaveTrigger)});
Kind<Bullet_ShiSunDanMu, Bullet_ShiSun> shiSunDanMu(EBulletType::Monster_ShiSunDanMu, "Bullet_ShiSunDanMu");
Kind<Bullet_ShiSun_Time, Bullet_ShiSun> shiSunTime(EBulletType::Monster_ShiSun_Time, "Bullet_ShiSun_Time");
Kind<Bullet_ZiBao, AreaBullet> ziBao(EBulletType::Monster_ZiBao, "Bullet_ZiBao");
}  // namespace

void endShiSuns(bool burst) {
    for (IBulletBase* bullet : BulletMgr::GetInstance().bullets()) {
        if (bullet->mCfg->type != int32_t(EBulletType::Monster_ShiSun)) continue;
        bullet->SetBulletTrigger(burst);
        bullet->SetBulletApplyed();
    }
}
