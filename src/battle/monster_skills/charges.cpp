// Casts in which the monster itself travels.
#include "battle/bullets/kinds.h"
#include "battle/bullets/moving_bullets.h"
#include "battle/define.h"
#include "battle/monster_skills/kinds.h"
#include "battle/monster_skills/rhythms.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

namespace {
/// Dash after dash, each at where the hero is then: a turn, a blade that goes with the monster, the way, a pause.
struct SkillDaoGuangLianShan : MonsterCast {
    Lease<IBulletBase> mBullet;
    int32_t mTimes = 0, mIndex = 0;

    void begin() override {
        mTimes = mCfg->times;
        playAudio();
    }
    Run onUpdate(float dt) override {
        if (mInterval >= 0) {
            if ((mInterval -= dt) < 0) beginDash();
        } else {
            mTime -= dt;
            if (mDelay < 0)
                mUnit->DashMove(mCfg->moveSpeed, dt);
            else if (endsWindUp(dt))
                drawBlade();
            if (mTime <= 0) endDash();
        }
        return runs(mTimes > 0);
    }
    void beginDash() {
        mUnit->SetRotation(toward(mUnit->Pos(), UnitMgr::GetInstance().mMajor->Pos()));
        windUp();
        mTime = mCfg->time;
        if (mIndex > 0) playOverAction();
        lasts(effectOnUnit(mIndex), mDelay);
    }
    void drawBlade() {
        ++mIndex;
        mBullet = fire(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
        if (mBullet) mBullet->ShowRender(*mUnit);
    }
    void endDash() {
        --mTimes;
        mInterval = mCfg->interval;
        end();
    }
    void end() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};

/// One charge at where the hero stood.
struct Skill_ChongZhuang : MonsterCast {
    Lease<IBulletBase> mBullet;

    void begin() override {
        mUnit->SetRotation(toHero());
        lasts(effectOnUnit(0), mDelay);
        playAudio();
    }
    Run onUpdate(float dt) override {
        if (mDelay < 0)
            mUnit->DashMove(mCfg->moveSpeed, dt);
        else if (endsWindUp(dt))
            lowerHead();
        return runs((mTime -= dt) > 0);
    }
    virtual void lowerHead() {
        mBullet = fire(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
        if (mBullet) mBullet->ShowRender(*mUnit);
        playOverAction();
    }
    void end() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};
/// The same with a blade, and perhaps one that flies off to each side.
struct SkillDaoGuangYiShan : Skill_ChongZhuang {
    static constexpr Fired fires[]{Aim::Ahead, EBulletType::MoveLine};
    void lowerHead() override {
        Skill_ChongZhuang::lowerHead();
        fan(mUnit->Direct(), 2 * mCfg->angle, 2, [this](Vec3 way) {
            if (auto* blade = fire<BulletMoveLine>(1, {.pos = mUnit->Pos(), .dir = way})) blade->mPierceCount = 100;
        });
    }
};

/// Whirls after the hero, and hurts all around it.
struct Skill_DaFengChe : MonsterCast {
    Held<EffectItem> mEffect{*this};

    void begin() override {
        mUnit->AddBuff(idAt(mCfg->buffId, 0));
        playAudio();
    }
    Run onUpdate(float dt) override {
        if (mDelay >= 0) {
            if (endsWindUp(dt)) mEffect = effectOnUnit(0);
        } else {
            mUnit->MoveDest(UnitMgr::GetInstance().mMajor->Pos());
            if (due(mInterval, dt, mCfg->interval)) strike();
        }
        if ((mTime -= dt) > 0) return Run::On;
        strike();
        return Run::Over;
    }
    void strike() const { fire(0, {.pos = bulletPos(0), .dir = mUnit->Direct()}); }
    void end() override {
        mUnit->StopMove();
        playOverAction();
    }
};

Kind<Skill_ChongZhuang> chongZhuang(EMonsterSkillType::SkillENiuChongZhuang, "Skill_ChongZhuang", {FIELDS(Skill_ChongZhuang, mBullet)});
Kind<SkillDaoGuangLianShan> daoGuangLianShan(EMonsterSkillType::SkillDaoGuangLianShan, "SkillDaoGuangLianShan", {
    FIELDS(SkillDaoGuangLianShan, mTimes, mIndex, mBullet)});
Kind<SkillDaoGuangYiShan> daoGuangYiShan(EMonsterSkillType::SkillDaoGuangYiShan, "SkillDaoGuangYiShan", {
    FIELDS(SkillDaoGuangYiShan, mBullet)});
Kind<Skill_DaFengChe> daFengChe(EMonsterSkillType::SkillDaFengChe, "Skill_DaFengChe", {FIELDS(Skill_DaFengChe, mEffect)});
}  // namespace
