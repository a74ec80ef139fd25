// Areas of monsters: pools, breath, thrown objects, stalagmites.
#include "battle/bullets/area_bullets.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"

namespace {
/// A pool on the ground. Its first hit comes after one `interval`.
struct Bullet_MonsterLongTimeRound : LastingArea {
    float mInterval = 0;
    void onBegin(const BulletArgs& args) override {
        LastingArea::onBegin(args);
        mInterval = mCfg->interval;
    }
    UpdateResult onUpdate(float dt) override {
        if (countDown(mTime, dt)) return UpdateResult::Finished;
        if (intervalElapsed(mInterval, dt, mCfg->interval)) pulse();
        return UpdateResult::Continue;
    }
    virtual void pulse() { hitCircle(mRadius, 10, {Damage, HitEffect, HitBuff}); }
};
/// Mist that heals the hero.
struct Bullet_LvWu : Bullet_MonsterLongTimeRound {
    void pulse() override {
        LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (!hero || length(hero->Pos() - pos) > mRadius) return;
        bool haveCrit = false;
        hero->AddHp(GetAttackValue(haveCrit));
        hero->PlayRecoverHpEffect(HealEffect::Small);
    }
};

/// Breath of fire or cold. May trigger a bullet where it ends.
struct Bullet_GuiQiPenTu : DelayedArea {
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    void showTelegraph() override { placeArea(mDirect); }
    void hitArea() override {
        LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (hero && reaches(hero->Pos() - pos)) hit(*hero, {Damage, HitEffect});
        fire(mCfg->triggerbullet, {.pos = pos + mDirect * mRadius, .dir = mDirect});
    }
    /// The angles do not wrap at 180 degrees on purpose: a breath toward -x leaves one side of its sector safe.
    bool reaches(Vec3 offset) const {
        const float halfAngle = static_cast<float>(mCfg->angle) / 2 * RadiansPerDegree;
        return length(offset) < mRadius && std::abs(angleOf(offset) - angleOf(mDirect)) <= halfAngle;
    }
};

// ------------------------------------------------------------------ thrown

/// A flask that triggers a bullet where it lands.
struct Bullet_DuYe : ThrownBullet {
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    UpdateResult onUpdate(float dt) override {
        mArc.fly(pos, mEffect.get(), dt);
        if (mArc.mTime > 0) return UpdateResult::Continue;
        fire(mCfg->triggerbullet, {.pos = mTargetPos});
        return UpdateResult::Finished;
    }
};
/// A weapon that sticks in the ground for a while, hits all units around it, and flies back.
struct Bullet_WuQiTouZhi_Round : ThrownBullet {
    Vec3 mStartPos;
    float mStayTime = 0, mInterval = 0;
    void onBegin(const BulletArgs& args) override {
        ThrownBullet::onBegin(args);
        mStartPos = pos;
        mStayTime = mCfg->time2;
        mTime = mArc.mTime;  // for the flight back
    }
    UpdateResult onUpdate(float dt) override {
        if (mArc.mTime > 0) {
            mArc.fly(pos, mEffect.get(), dt);
            if (mArc.mTime <= 0 && mEffect) mEffect->SetTrigger("end");
        } else if (mStayTime >= 0) {
            if (intervalElapsed(mInterval, dt, mCfg->interval)) hitCircle(mCfg->radius, 10, {Damage, HitEffect});
            if (countDown(mStayTime, dt)) turnBack();
        } else {
            pos = pos + mDirect * mCfg->speed * dt;
            if (mEffect) mEffect->transform().setLocalPosition(pos);
            return finishIf(countDown(mTime, dt));
        }
        return UpdateResult::Continue;
    }
    void turnBack() {
        mStayTime = -1;
        mDirect = directionTo(pos, mStartPos);
        if (!mEffect) return;
        mEffect->transform().setRotation(Quat::lookRotation(mDirect));
        mEffect->SetTrigger("end");
    }
};

// ------------------------------------------------------------------ stalagmites

/// A stalagmite: comes out of the ground after a telegraph, hits, and stands there until it is told to burst or to disappear.
struct Bullet_ShiSun : LastingArea {
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    float mDelay = 0;
    bool mHaveTrigger = true;
    void SetBulletTrigger(bool haveTrigger) override { mHaveTrigger = haveTrigger; }
    void SetBulletApplyed() override { mApply = true; }
    void onBegin(const BulletArgs& args) override {
        LastingArea::onBegin(args);
        mDelay = std::max(mCfg->delay, 0.0f);
    }
    UpdateResult onUpdate(float dt) override {
        if (delayJustElapsed(mDelay, dt)) hitArea();
        if (mApply && mHaveTrigger) burst();
        return finishIf(mApply);
    }
    void hitArea() {
        if (hitCircle(mRadius, MaxHits) > 0) spawnEffect(mCfg->hiteffect, pos);
    }
    /// Fires as many splinters as `time2` says.
    void burst() const { fireRing(mCfg->triggerbullet, toInt(mCfg->time2), mCfg->radius); }
};
/// Bursts right after its hit.
struct Bullet_ShiSunDanMu : Bullet_ShiSun {
    UpdateResult onUpdate(float dt) override {
        if (delayJustElapsed(mDelay, dt)) {
            hitArea();
            burst();
        }
        return continueIf(mDelay > 0);
    }
};
/// Stands until its time or the boss fight is over.
struct Bullet_ShiSun_Time : Bullet_ShiSun {
    static constexpr BulletRules bulletRules{};
    UpdateResult onUpdate(float dt) override {
        if (delayJustElapsed(mDelay, dt)) hitArea();
        return finishIf(countDown(mTime, dt) || !UnitMgr::GetInstance().mSpawner.mInBoss);
    }
};

/// The explosion of a monster that destroys itself. It also fires as many splinters as `time2` says.
struct Bullet_ZiBao : BulletRound {
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    UpdateResult onUpdate(float dt) override {
        BulletRound::onUpdate(dt);
        fireRing(mCfg->triggerbullet, toInt(mCfg->time2), mCfg->radius);
        return UpdateResult::Finished;
    }
};

TypeBinding<Bullet_MonsterLongTimeRound, AreaBullet> longTimeRound(
    EBulletType::MonsterLongTimeRound, "Bullet_MonsterLongTimeRound", {
    FIELDS(Bullet_MonsterLongTimeRound, mInterval)});
TypeBinding<Bullet_LvWu, Bullet_MonsterLongTimeRound> lvWu(EBulletType::Monster_LvWu, "Bullet_LvWu");
TypeBinding<Bullet_GuiQiPenTu, DelayedArea> guiQi(EBulletType::Monster_GuiQiPenTu, "Bullet_GuiQiPenTu");
TypeBinding<Bullet_DuYe, ThrownBullet> duYe(EBulletType::MonsterDuYe, "Bullet_DuYe");
TypeBinding<Bullet_WuQiTouZhi_Round, ThrownBullet> wuQiRound(EBulletType::Monster_WuQiTouZhi_Round, "Bullet_WuQiTouZhi_Round", {
    FIELDS(Bullet_WuQiTouZhi_Round, mStartPos, mStayTime, mInterval)});
TypeBinding<Bullet_ShiSun, AreaBullet> shiSun(EBulletType::Monster_ShiSun, "Bullet_ShiSun", {
    FIELDS(Bullet_ShiSun, mDelay, mHaveTrigger)});
TypeBinding<Bullet_ShiSunDanMu, Bullet_ShiSun> shiSunDanMu(EBulletType::Monster_ShiSunDanMu, "Bullet_ShiSunDanMu");
TypeBinding<Bullet_ShiSun_Time, Bullet_ShiSun> shiSunTime(EBulletType::Monster_ShiSun_Time, "Bullet_ShiSun_Time");
TypeBinding<Bullet_ZiBao, AreaBullet> ziBao(EBulletType::Monster_ZiBao, "Bullet_ZiBao");
}  // namespace

void endShiSuns(bool burst) {
    for (IBulletBase* bullet : BulletMgr::GetInstance().bullets()) {
        if (bullet->mCfg->type != int32_t(EBulletType::Monster_ShiSun)) continue;
        bullet->SetBulletTrigger(burst);
        bullet->SetBulletApplyed();
    }
}
