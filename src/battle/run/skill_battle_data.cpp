#include "battle/run/skill_battle_data.h"

#include <algorithm>

#include "battle/skills/hero_skill.h"
#include "battle/units/logic_monster.h"
#include "config/tables/units.h"
#include "platform/class_binding.h"

void SkillBattleData::initData(const PositiveSkillData& slot) {
    for (const int32_t passive : slot.mPassiveIdLst) AddPassive(passive);
}
void SkillBattleData::AddKill(const LogicMonster& monster) {
    if (monster.mCfg->pot) return;
    ++mKill;
    if (monster.mCfg->boss)
        mKillBoss.push_back(monster.mCfg->id);
    else
        ++(monster.mCfg->elite ? mKillElite : mKillNormal);
}
void countPassive(PassiveCounts& counts, int32_t id) {
    auto entry = std::ranges::find(counts, id, [](const auto& passive) { return passive->id; });
    if (entry == counts.end()) {
        entry = counts.insert(entry, makeRecord<PassiveData>());
        (*entry)->id = id;
    }
    ++(*entry)->num;
}

static ClassBinding<SkillBattleData> skillBattleData("SkillBattleData", {
    {"mId", &SkillBattleData::mId},
    {"mIsUsing", &SkillBattleData::mIsUsing},
    {"mDamage", &SkillBattleData::mDamage},
    {"mKill", &SkillBattleData::mKill},
    {"mKillNormal", &SkillBattleData::mKillNormal},
    {"mKillElite", &SkillBattleData::mKillElite},
    {"mKillBoss", &SkillBattleData::mKillBoss},
    {"mPassiveLst", &SkillBattleData::mPassiveLst},
    {"initData", &SkillBattleData::initData},
    {"AddDamage", &SkillBattleData::AddDamage},
    {"AddKill", &SkillBattleData::AddKill},
    {"AddPassive", &SkillBattleData::AddPassive},
});
static ClassBinding<PassiveData> passiveData("PassiveData", {{"id", &PassiveData::id}, {"num", &PassiveData::num}});
