#include "battle/run/skill_battle_data.h"

#include <algorithm>

#include "battle/units/logic_monster.h"
#include "platform/class_table.h"

void SkillBattleData::AddKill(const LogicMonster& monster) {
    if (monster.mCfg->pot) return;
    ++mKill;
    if (monster.mCfg->boss)
        mKillBoss.push_back(monster.mCfg->id);
    else
        ++(monster.mCfg->elite ? mKillElite : mKillNormal);
}
void SkillBattleData::AddPassive(int32_t id) {
    const auto known = std::ranges::find(mPassiveLst, id, &Passive::id);
    if (known == mPassiveLst.end())
        mPassiveLst.push_back({id, 1});
    else
        ++known->num;
}

static Define<SkillBattleData> skillBattleData("SkillBattleData", {
    {"mId", &SkillBattleData::mId},
    {"mIsUsing", &SkillBattleData::mIsUsing},
    {"mDamage", &SkillBattleData::mDamage},
    {"mKill", &SkillBattleData::mKill},
    {"mKillNormal", &SkillBattleData::mKillNormal},
    {"mKillElite", &SkillBattleData::mKillElite},
    {"mKillBoss", &SkillBattleData::mKillBoss},
});
