// Casts that summon monsters or support other units.
#include "battle/bullets/monster_bullets.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/monster_skills/monster_cast.h"
#include "battle/monster_skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/buffs.h"
#include "config/tables/skills.h"

namespace {
/// Summons a ring of monsters. The caster has a buff until the last of them is dead.
struct Skill_YaoHuaZhanFang : MonsterCast {
    PooledVector<PooledRef<LogicMonster>> mMonsterLst;
    PooledRef<BuffBase> mBuff;
    bool mApplyed = false;

    void onBegin() override {
        mUnit->SetRotation(directionToHero());
        showTelegraphAtFeet();
        mBuff = mUnit->AddBuff(idAt(mCfg->buffId, 0));
    }
    UpdateResult onUpdate(float dt) override {
        if (!delayElapsed(mDelay, dt)) return UpdateResult::Continue;
        if (!std::exchange(mApplyed, true)) summon();
        std::erase_if(mMonsterLst, [](const PooledRef<LogicMonster>& monster) { return !monster || monster->Die(); });
        return finishIf(mMonsterLst.empty());
    }
    void summon() {
        playAudio();
        float wait = 0;
        forEachDirection(Right, fullCircleStep(mCfg->times), mCfg->times, [&](Vec3 direction) {
            const Vec3 pos = mUnit->Pos() + direction * mCfg->radius;
            LogicMonster* const monster = UnitMgr::GetInstance().AddMonster(mCfg->monsterId, pos);
            wait += mCfg->interval;
            if (!monster) return;
            mMonsterLst.push_back(monster);
            monster->SetSkillCd(wait);
        });
    }
    void onEnd() override {
        if (mBuff) mUnit->ExitBuff(mBuff->mCfg->id);
        playOverAction();
    }
};

/// Summons waves of monsters around the centre of the boss area. They die with the caster.
struct Skill_SummonMonster : MonsterCast {
    void onBegin() override { playAudio(); }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) summon();
        return finishIf(countDown(mTime, dt));
    }
    void summon() {
        showEffectOnCaster(0);
        const MapMgr& map = MapMgr::GetInstance();
        forEachDirection(randomDirection(), fullCircleStep(mCfg->times), mCfg->times, [&](Vec3 direction) {
            const Vec3 pos = map.mBossCenterPos + direction * mCfg->radius;
            if (!map.CheckCanBornMonster(pos)) return;
            LogicMonster* const monster = UnitMgr::GetInstance().AddMonster(mCfg->monsterId, pos);
            if (monster) monster->SetDependMonster(mUnit);
        });
    }
    void onEnd() override { playOverAction(); }
};

/// A ring of flames around the monster.
struct Skill_JingLingGuiHuo : TimedAttack {
    static constexpr BulletRule bulletRules[]{EBulletType::Monster_JingLingGuiHuo};
    void onBegin() override { playAudio(); }
    void attack() override {
        if (auto* ring = fireFromRow<Bullet_JingLingGuiHuo>(0, {.pos = bulletPos(0)})) ring->SetExtraData(*mUnit, mCfg->times);
    }
    void onEnd() override { playOverAction(); }
};

/// Leaves mist at the monster's feet, which heals the hero.
struct Skill_LvWuAddHp : MonsterCast {
    void onBegin() override {
        playAudio();
        fireFromRow(0, {.pos = mUnit->Pos(), .dir = Up});
    }
    UpdateResult onUpdate(float) override { return UpdateResult::Finished; }
};

// ------------------------------------------------------------------ as long as the monster lives

/// Buffs the monsters around it.
struct Skill_MonsterBuff : MonsterCast {
    OwningPooledRef<EffectItem> mEffect{*this};
    void onBegin() override { mEffect = showEffectOnCaster(0); }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) applyAura();
        return UpdateResult::Continue;
    }
    virtual void applyAura() {
        forEachInCircle(mUnit->Pos(), mCfg->radius, GameConsts::monsterMask, 10,
                        [this](LogicUnit& unit) { unit.AddBuff(idAt(mCfg->buffId, 0)); });
    }
};
/// Buffs the hero instead, with the second buff of the row.
struct Skill_HeroBuff : Skill_MonsterBuff {
    void applyAura() override {
        LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (hero && !hero->Die() && length(heroPos() - mUnit->Pos()) <= mCfg->radius) hero->AddBuff(idAt(mCfg->buffId, 1));
    }
};

TypeBinding<Skill_YaoHuaZhanFang> yaoHuaZhanFang(EMonsterSkillType::Skill_YaoHuaZhanFang, "Skill_YaoHuaZhanFang", {
    FIELDS(Skill_YaoHuaZhanFang, mApplyed, mBuff), readOnlyList<&Skill_YaoHuaZhanFang::mMonsterLst>("mMonsterLst")});
TypeBinding<Skill_SummonMonster> summonMonster(EMonsterSkillType::Skill_SummonMonster, "Skill_SummonMonster");
TypeBinding<Skill_JingLingGuiHuo> jingLing(EMonsterSkillType::Skill_JingLingGuiHuo, "Skill_JingLingGuiHuo");
TypeBinding<Skill_LvWuAddHp> lvWu(EMonsterSkillType::SkillLvWuAddHp, "Skill_LvWuAddHp");
TypeBinding<Skill_MonsterBuff> monsterBuff(EMonsterSkillType::SkillMonsterBuff, "Skill_MonsterBuff", {
    FIELDS(Skill_MonsterBuff, mEffect)});
TypeBinding<Skill_HeroBuff> heroBuff(EMonsterSkillType::SkillHeroBuff, "Skill_HeroBuff", {FIELDS(Skill_HeroBuff, mEffect)});
}  // namespace
