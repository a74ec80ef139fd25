// Casts in which the monster itself travels.
#include "battle/monster_skills/monster_skill.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"

namespace {
/// Dash after dash, each at where the hero is then: a turn, a blade that goes with the monster, the way, a pause.
struct SkillDaoGuangLianShan : MonsterSkillBase {
    Lease<IBulletBase> mBullet;
    int32_t mTimes = 0, mIndex = 0;
    float mInterval = 0;

    void begin() override {
        mTimes = mCfg->times;
        playAudio();
    }
    Run onUpdate(float dt) override {
        if (mInterval >= 0) {
            if ((mInterval -= dt) < 0) beginDash();
        } else {
            mTime -= dt;
            if (mDelay <= 0)
                mUnit->DashMove(mCfg->moveSpeed, dt);
            else if ((mDelay -= dt) <= 0)
                drawBlade();
            if (mTime <= 0) endDash();
        }
        return runs(mTimes > 0);
    }
    void beginDash() {
        mUnit->SetRotation(toward(mUnit->Pos(), UnitMgr::GetInstance().mMajor->Pos()));
        mDelay = mCfg->delay;
        mTime = mCfg->time;
        if (mIndex > 0) playOverAction();
        effectOnUnit(mIndex);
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
struct Skill_ChongZhuang : MonsterSkillBase {
    Lease<IBulletBase> mBullet;

    void begin() override {
        mBullet = {};
        mUnit->SetRotation(toHero());
        effectOnUnit(0);
        playAudio();
    }
    Run onUpdate(float dt) override {
        if (mDelay <= 0)
            mUnit->DashMove(mCfg->moveSpeed, dt);
        else if ((mDelay -= dt) <= 0)
            lowerHead();
        return runs((mTime -= dt) > 0);
    }
    void lowerHead() {
        mBullet = fire(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
        if (mBullet) mBullet->ShowRender(*mUnit);
        playOverAction();
    }
    void end() override {
        if (mBullet) mBullet->SetBulletApplyed();
    }
};

Known<MonsterSkillBase, Skill_ChongZhuang> chongZhuang(EMonsterSkillType::SkillENiuChongZhuang);
Known<MonsterSkillBase, SkillDaoGuangLianShan> daoGuangLianShan(EMonsterSkillType::SkillDaoGuangLianShan);
}  // namespace
