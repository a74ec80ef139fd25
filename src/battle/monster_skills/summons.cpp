// Casts that call others, or do something for them.
#include "battle/bullets/kinds.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/monster_skills/kinds.h"
#include "battle/monster_skills/rhythms.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/buffs.h"
#include "config/tables/skills.h"

namespace {
/// A ring of monsters comes out around it; it is stronger until the last of them is dead.
struct Skill_YaoHuaZhanFang : MonsterCast {
    ReusedList<Lease<LogicMonster>> mMonsterLst;
    Lease<BuffBase> mBuff;
    bool mApplyed = false;

    void begin() override {
        mUnit->SetRotation(toHero());
        warnBelow();
        mBuff = mUnit->AddBuff(idAt(mCfg->buffId, 0));
    }
    Run onUpdate(float dt) override {
        if (!waited(mDelay, dt)) return Run::On;
        if (!std::exchange(mApplyed, true)) summon();
        std::erase_if(mMonsterLst, [](const Lease<LogicMonster>& monster) { return !monster || monster->Die(); });
        return over(mMonsterLst.empty());
    }
    void summon() {
        playAudio();
        float wait = 0;
        spread(0, stepOf(mCfg->times), mCfg->times, [&](Vec3 way) {
            LogicMonster* const monster = UnitMgr::GetInstance().AddSummonMonsters(mCfg->monsterId, mUnit->Pos() + way * mCfg->radius);
            wait += mCfg->interval;
            if (!monster) return;
            mMonsterLst.push_back(monster);
            monster->SetSkillCd(wait);
        });
    }
    void end() override {
        if (mBuff) mUnit->ExitBuff(mBuff->mCfg->id);
        playOverAction();
    }
};

/// Waves of monsters around the middle of the bosses' place; they die with it.
struct Skill_SummonMonster : MonsterCast {
    void begin() override { playAudio(); }
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (due(mInterval, dt, mCfg->interval)) summon();
        return runs(mTime > 0);
    }
    void summon() {
        effectOnUnit(0);
        const MapMgr& map = MapMgr::GetInstance();
        spread(Utils::Range(360) * Radian, stepOf(mCfg->times), mCfg->times, [&](Vec3 way) {
            const Vec3 pos = map.mBossCenterPos + way * mCfg->radius;
            if (!map.CheckCanBornMonster(pos)) return;
            if (LogicMonster* monster = UnitMgr::GetInstance().AddSummonMonsters(mCfg->monsterId, pos)) monster->SetDependMonster(mUnit);
        });
    }
    void end() override { playOverAction(); }
};

/// A ring of flames around it.
struct Skill_JingLingGuiHuo : OneBlow {
    static constexpr Fired fires[]{EBulletType::Monster_JingLingGuiHuo};
    void begin() override { playAudio(); }
    void strike() override {
        if (auto* ring = fire<Bullet_JingLingGuiHuo>(0, {.pos = bulletPos(0)})) ring->SetExtraData(*mUnit, mCfg->times);
    }
    void end() override { playOverAction(); }
};

/// Medicine for the hero, at its feet.
struct Skill_LvWuAddHp : MonsterCast {
    void begin() override {
        playAudio();
        fire(0, {.pos = mUnit->Pos(), .dir = Up});
    }
    Run onUpdate(float) override { return Run::Over; }
};

// ------------------------------------------------------------------ as long as it lives

/// Makes the monsters around it stronger.
struct Skill_MonsterBuff : MonsterCast {
    Held<EffectItem> mEffect{*this};
    void begin() override { mEffect = effectOnUnit(0); }
    Run onUpdate(float dt) override {
        if (due(mInterval, dt, mCfg->interval)) help();
        return Run::On;
    }
    virtual void help() {
        inRound(mUnit->Pos(), mCfg->radius, GameConsts::monsterMask, 10, [this](LogicUnit& one) { one.AddBuff(idAt(mCfg->buffId, 0)); });
    }
};
/// The hero, with its second buff.
struct Skill_HeroBuff : Skill_MonsterBuff {
    void help() override {
        LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (hero && !hero->Die() && length(heroPos() - mUnit->Pos()) <= mCfg->radius) hero->AddBuff(idAt(mCfg->buffId, 1));
    }
};

Kind<Skill_YaoHuaZhanFang> yaoHuaZhanFang(EMonsterSkillType::Skill_YaoHuaZhanFang, "Skill_YaoHuaZhanFang", {FIELDS(Skill_YaoHuaZhanFang, mApplyed)});
Kind<Skill_SummonMonster> summonMonster(EMonsterSkillType::Skill_SummonMonster, "Skill_SummonMonster");
Kind<Skill_JingLingGuiHuo> jingLing(EMonsterSkillType::Skill_JingLingGuiHuo, "Skill_JingLingGuiHuo");
Kind<Skill_LvWuAddHp> lvWu(EMonsterSkillType::SkillLvWuAddHp, "Skill_LvWuAddHp");
Kind<Skill_MonsterBuff> monsterBuff(EMonsterSkillType::SkillMonsterBuff, "Skill_MonsterBuff", {FIELDS(Skill_MonsterBuff, mEffect)});
Kind<Skill_HeroBuff> heroBuff(EMonsterSkillType::SkillHeroBuff, "Skill_HeroBuff", {FIELDS(Skill_HeroBuff, mEffect)});
}  // namespace
