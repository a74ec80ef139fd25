#include "battle/monster_skills/monster_skill.h"

#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/monster_skills/kinds.h"
#include "battle/strike.h"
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
/// A kind without a class of its own strikes as usual.
New<MonsterSkillBase> MonsterSkillData::CreateSkill() const {
    New<MonsterSkillBase> cast = Kinds<MonsterSkillBase>::make(mCfg->type);
    if (!cast) cast = Kinds<MonsterSkillBase>::make(EMonsterSkillType::SkillNormal);
    cast->initData(*this);
    return cast;
}

void MonsterSkillBase::initData(const MonsterSkillData& skill) {
    mUnit = skill.mUnit;
    mCfg = bearable(skill.mCfg);
    initCast(*mUnit, mCfg->bullet, mCfg->effects, mCfg->audio);
    mSkillIndex = skill.mIndex;
    mTime = mCfg->time;
    windUp();
    mAttack = mUnit->mData->Attack();
    if (skill.mPassiveMultAttack > 1) mAttack = part(skill.mPassiveMultAttack, mAttack);
    mCrit = toInt(mUnit->mData->Crit() + skill.mPassiveMultCrit);
    playBeginAction();
    begin();
}

void MonsterSkillBase::windUp() { mDelay = std::max(mCfg->delay, 0.0f); }
bool MonsterSkillBase::endsWindUp(float dt) { return ends(mDelay, dt); }
void MonsterSkillBase::playBeginAction() {
    mUnit->SetInteger(EAnimParametor::SkillValue, mSkillIndex);
    mUnit->SetTrigger(EAnimParametor::Skill);
}
void MonsterSkillBase::playOverAction() { mUnit->SetTrigger(EAnimParametor::SkillOver); }

Vec3 MonsterSkillBase::heroPos() { return MapMgr::GetInstance().mCenterPos; }
Vec3 MonsterSkillBase::toHero() const { return toward(mUnit->Pos(), heroPos()); }
EffectItem* MonsterSkillBase::effectBelow(int32_t index) const { return effectOnMap(index, mUnit->Pos(), mUnit->mEulerY); }

static DefineOfBattle<MonsterSkillData> monsterSkillData("MonsterSkillData", {
    {"mCfg", &MonsterSkillData::mCfg}, {"Cfg", getter(+[](MonsterSkillData& self) { return self.mCfg; })},
    {"mSkillType", getter(+[](MonsterSkillData& self) { return self.mCfg->type; })},
    {"mUnit", getter(+[](MonsterSkillData& self) { return self.mUnit; })},
    {"mCdTime", &MonsterSkillData::mCdTime}, {"CdTime", &MonsterSkillData::mCdTime},
    FIELDS(MonsterSkillData, mIndex, mMaxCdTime, mPassiveMultAttack, mPassiveMultCrit),
    {"CreateSkill", method([](MonsterSkillData& self) { return &self.mUnit->mSkillLst.add(self.CreateSkill()); })},  // under way at once
    {"CheckCanUse", &MonsterSkillData::CheckCanUse},
    {"beginUse", &MonsterSkillData::beginUse},
});
static DefineOfBattle<MonsterSkillBase, Cast> monsterSkillBase("MonsterSkillBase", {
    {"mCanLogic", &MonsterSkillBase::mCanLogic}, {"CheckCanLogic", method([](MonsterSkillBase& self) { return self.mCanLogic; })},
    {"mSkillIndex", &MonsterSkillBase::mSkillIndex}, {"Index", &MonsterSkillBase::mSkillIndex},
    {"mUnit", getter(+[](MonsterSkillBase& self) { return self.mUnit; })},
    {"mCfg", &MonsterSkillBase::mCfg},
    {"playBeginAction", &MonsterSkillBase::playBeginAction}, {"playOverAction", &MonsterSkillBase::playOverAction},
});
