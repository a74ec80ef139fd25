// What monsters do with their own body: strike, leap, blow themselves up.
#include "battle/monster_skills/monster_skill.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"

namespace {
/// Fires its bullet some times, one every `interval`.
struct SkillNormal : MonsterSkillBase {
    int32_t mAffectTimes = 0;
    void begin() override {
        const auto effect = rowOf<EffectConfig>(idAt(mCfg->effects, 0));
        effect && effect->mountType ? effectOnUnit(0) : effectBelow(0);
    }
    Run onUpdate(float dt) override {
        if (!waited(mDelay, dt) || (mTime += dt) < mCfg->interval) return Run::On;
        mTime = 0;
        playAudio();
        fire(0, {.pos = bulletPos(0), .dir = mUnit->Direct(), .angle = mUnit->mEulerY});
        return runs(++mAffectTimes < mCfg->times);
    }
};

/// A leap toward the hero, as far as it goes.
struct SkillTiaoDao : MonsterSkillBase {
    void begin() override {
        effectBelow(0);
        const Vec3 to{heroPos().x, 0, heroPos().z};
        mUnit->SetPos(mUnit->Pos() + normalise(to - mUnit->Pos()) * mCfg->attackDis);
        effectBelow(0);
        playAudio();
    }
    Run onUpdate(float) override { return Run::Over; }
};

/// Runs on until the hero is near or its time is over, and explodes.
struct SkillZiBao : MonsterSkillBase {
    void begin() override {
        mCanLogic = true;
        mUnit->SetTrigger(EAnimParametor::Warning);
        mUnit->SetForwardMove();
        playAudio();
    }
    Run onUpdate(float dt) override {
        const Vec3 way = heroPos() - mUnit->Pos();
        if ((mTime -= dt) > 0 && way.x * way.x + way.z * way.z > mCfg->triggerDis * mCfg->triggerDis) return Run::On;
        effectBelow(0);
        mUnit->SetTrigger(EAnimParametor::Attack);
        fire(0, {.pos = mUnit->Pos(), .dir = mUnit->Direct()});
        UnitMgr::GetInstance().RemoveMonsterBoom(*mUnit);
        return Run::Over;
    }
};

Known<MonsterSkillBase, SkillNormal> normal(EMonsterSkillType::SkillNormal, EMonsterSkillType::SkillBoom,
                                            EMonsterSkillType::SkillYunShi);
Known<MonsterSkillBase, SkillTiaoDao> tiaoDao(EMonsterSkillType::SkillShanXian);
Known<MonsterSkillBase, SkillZiBao> ziBao(EMonsterSkillType::SkillZiBao);
}  // namespace
