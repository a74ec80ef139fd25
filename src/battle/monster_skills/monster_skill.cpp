#include "battle/monster_skills/monster_skill.h"

#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/monster_skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_monster.h"
#include "config/tables/skills.h"

void MonsterSkillData::initData(const std::shared_ptr<MonsterSkillCfgItem>& cfg, LogicMonster& unit, int32_t index) {
    mCfg = cfg;
    mUnit = &unit;
    mIndex = index;
    mMaxCdTime = cfg->cd;
}
bool MonsterSkillData::CheckCanUse() const { return mCdTime <= GameConsts::sTime && mCfg->id > 0; }
void MonsterSkillData::beginUse() {
    mCdTime = GameConsts::sTime + mMaxCdTime;
    mWasUsed = true;
}
/// Types without a class use `SkillNormal`.
BattleObjectPtr<MonsterSkillBase> MonsterSkillData::CreateSkill() const {
    BattleObjectPtr<MonsterSkillBase> cast = TypeRegistry<MonsterSkillBase>::create(mCfg->type);
    if (!cast) cast = TypeRegistry<MonsterSkillBase>::create(EMonsterSkillType::SkillNormal);
    cast->initData(MonsterSkillData(*this));  // a copy, because effects call scripts, which may remove the monster
    return cast;
}

int32_t MonsterSkillBase::rowId() const { return mCfg ? mCfg->id : 0; }
void MonsterSkillBase::initData(const MonsterSkillData& skill) {
    mUnit = skill.mUnit;
    mCfg = skill.mCfg;
    initCast(*mUnit, mCfg->bullet, mCfg->effects, mCfg->audio);
    mSkillIndex = skill.mIndex;
    mTime = mCfg->time;
    windUp();
    mAttack = mUnit->mData->Attack();
    if (skill.mPassiveMultAttack > 1) mAttack = scaled(skill.mPassiveMultAttack, mAttack);
    mCrit = toInt(mUnit->mData->Crit() + skill.mPassiveMultCrit);
    playBeginAction();
    onBegin();
}

void MonsterSkillBase::windUp() { mDelay = std::max(mCfg->delay, 0.0f); }
bool MonsterSkillBase::windUpJustEnded(float dt) { return delayJustElapsed(mDelay, dt); }
void MonsterSkillBase::playBeginAction() {
    mUnit->SetInteger(EAnimParametor::SkillValue, mSkillIndex);
    mUnit->SetTrigger(EAnimParametor::Skill);
}
void MonsterSkillBase::playOverAction() { mUnit->SetTrigger(EAnimParametor::SkillOver); }

Vec3 MonsterSkillBase::heroPos() { return MapMgr::GetInstance().mCenterPos; }
Vec3 MonsterSkillBase::directionToHero() const { return directionTo(mUnit->Pos(), heroPos()); }
EffectItem* MonsterSkillBase::showEffectAtFeet(int32_t index) const {
    return showEffectOnMap(index, mUnit->Pos(), mUnit->mEulerY);
}

static BattleClassBinding<MonsterSkillData> monsterSkillData("MonsterSkillData", {
    {"mCfg", &MonsterSkillData::mCfg}, {"Cfg", property(+[](MonsterSkillData& self) { return self.mCfg; })},
    {"mSkillType", property(+[](MonsterSkillData& self) { return self.mCfg->type; })},
    {"mUnit", property(+[](MonsterSkillData& self) { return self.mUnit; })},
    {"mCdTime", &MonsterSkillData::mCdTime}, {"CdTime", &MonsterSkillData::mCdTime},
    FIELDS(MonsterSkillData, mIndex, mMaxCdTime, mPassiveMultAttack, mPassiveMultCrit),
    // Starts the cast at once.
    {"CreateSkill", method([](MonsterSkillData& self) { return &self.mUnit->mSkillLst.add(self.CreateSkill()); })},
    {"CheckCanUse", &MonsterSkillData::CheckCanUse},
    {"beginUse", &MonsterSkillData::beginUse},
});
static BattleClassBinding<MonsterSkillBase, Cast> monsterSkillBase("MonsterSkillBase", {
    {"mCanLogic", &MonsterSkillBase::mCanLogic}, {"CheckCanLogic", method([](MonsterSkillBase& self) { return self.mCanLogic; })},
    {"mSkillIndex", &MonsterSkillBase::mSkillIndex}, {"Index", &MonsterSkillBase::mSkillIndex},
    {"mUnit", property(+[](MonsterSkillBase& self) { return self.mUnit; })},
    {"mCfg", &MonsterSkillBase::mCfg},
    {"playBeginAction", &MonsterSkillBase::playBeginAction}, {"playOverAction", &MonsterSkillBase::playOverAction},
});
