// Attacks in which the monster itself moves.
#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/monster_skills/monster_cast.h"
#include "battle/monster_skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

namespace {
/// Several dashes, each toward the hero's current position: the monster turns, winds up, dashes with a blade, and pauses.
struct SkillDaoGuangLianShan : MonsterCast {
    PooledRef<IBulletBase> mBullet;
    int32_t mTimes = 0, mIndex = 0;

    void onBegin() override {
        mTimes = mCfg->times;
        playAudio();
    }
    UpdateResult onUpdate(float dt) override {
        if (mInterval >= 0) {
            if (delayJustElapsed(mInterval, dt)) aimDash();
        } else {
            if (mDelay < 0)
                mUnit->DashMove(mCfg->moveSpeed, dt);
            else if (windUpJustEnded(dt))
                startDash();
            if (countDown(mTime, dt)) endDash();
        }
        return continueIf(mTimes > 0);
    }
    void aimDash() {
        mUnit->SetRotation(directionTo(mUnit->Pos(), UnitMgr::GetInstance().mMajor->Pos()));
        windUp();
        mTime = mCfg->time;
        if (mIndex > 0) playOverAction();
        setDuration(showEffectOnCaster(mIndex), mDelay);
    }
    void startDash() {
        ++mIndex;
        mBullet = fireFromRow(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
        if (mBullet) mBullet->ShowRender(*mUnit);
    }
    void endDash() {
        --mTimes;
        mInterval = mCfg->interval;
        onEnd();
    }
    void onEnd() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};

/// One charge toward where the hero was when the cast began.
struct Skill_ChongZhuang : MonsterCast {
    PooledRef<IBulletBase> mBullet;

    void onBegin() override {
        mUnit->SetRotation(directionToHero());
        setDuration(showEffectOnCaster(0), mDelay);
        playAudio();
    }
    UpdateResult onUpdate(float dt) override {
        if (mDelay < 0)
            mUnit->DashMove(mCfg->moveSpeed, dt);
        else if (windUpJustEnded(dt))
            startCharge();
        return finishIf(countDown(mTime, dt));
    }
    virtual void startCharge() {
        mBullet = fireFromRow(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
        if (mBullet) mBullet->ShowRender(*mUnit);
        playOverAction();
    }
    void onEnd() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};
/// A charge with a blade, which may also fire a blade to each side.
struct SkillDaoGuangYiShan : Skill_ChongZhuang {
    static constexpr BulletRule bulletRules[]{Aim::Ahead, EBulletType::MoveLine};
    void startCharge() override {
        Skill_ChongZhuang::startCharge();
        forEachInFan(mUnit->Direct(), 2 * mCfg->angle, 2, [this](Vec3 direction) {
            if (auto* blade = fireFromRow<BulletMoveLine>(1, {.pos = mUnit->Pos(), .dir = direction})) blade->mPierceCount = 100;
        });
    }
};

/// Whirls, follows the hero and hits all units around it.
struct Skill_DaFengChe : MonsterCast {
    OwningPooledRef<EffectItem> mEffect{*this};

    void onBegin() override {
        mUnit->AddBuff(idAt(mCfg->buffId, 0));
        playAudio();
    }
    UpdateResult onUpdate(float dt) override {
        if (mDelay >= 0) {
            if (windUpJustEnded(dt)) mEffect = showEffectOnCaster(0);
        } else {
            mUnit->MoveDest(UnitMgr::GetInstance().mMajor->Pos());
            if (intervalElapsed(mInterval, dt, mCfg->interval)) attack();
        }
        if (!countDown(mTime, dt)) return UpdateResult::Continue;
        attack();
        return UpdateResult::Finished;
    }
    void attack() const { fireFromRow(0, {.pos = bulletPos(0), .dir = mUnit->Direct()}); }
    void onEnd() override {
        mUnit->StopMove();
        playOverAction();
    }
};

TypeBinding<Skill_ChongZhuang> chongZhuang(EMonsterSkillType::SkillENiuChongZhuang, "Skill_ChongZhuang", {
    FIELDS(Skill_ChongZhuang, mBullet)});
TypeBinding<SkillDaoGuangLianShan> daoGuangLianShan(EMonsterSkillType::SkillDaoGuangLianShan, "SkillDaoGuangLianShan", {
    FIELDS(SkillDaoGuangLianShan, mTimes, mIndex, mBullet)});
TypeBinding<SkillDaoGuangYiShan> daoGuangYiShan(EMonsterSkillType::SkillDaoGuangYiShan, "SkillDaoGuangYiShan", {
    FIELDS(SkillDaoGuangYiShan, mBullet)});
TypeBinding<Skill_DaFengChe> daFengChe(EMonsterSkillType::SkillDaFengChe, "Skill_DaFengChe", {FIELDS(Skill_DaFengChe, mEffect)});
}  // namespace
