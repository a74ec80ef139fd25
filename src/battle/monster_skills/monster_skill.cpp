#include "battle/monster_skills/monster_skill.h"

#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/monster_skills/kinds.h"
#include "battle/strike.h"
#include "battle/units/logic_monster.h"
#include "config/tables/skills.h"
#include "platform/class_table.h"

bool MonsterSkillData::CheckCanUse() const { return mCdTime <= GameConsts::sTime && mCfg->id > 0; }
void MonsterSkillData::beginUse() {
    mCdTime = GameConsts::sTime + mCfg->cd;
    mWasUsed = true;
}
/// A kind without a class of its own strikes as usual.
New<MonsterSkillBase> MonsterSkillData::CreateSkill(LogicMonster& unit, int32_t index) const {
    New<MonsterSkillBase> cast = Kinds<MonsterSkillBase>::make(mCfg->type);
    if (!cast) cast = Kinds<MonsterSkillBase>::make(EMonsterSkillType::SkillNormal);
    cast->initData(mCfg, unit, index);
    return cast;
}

void MonsterSkillBase::initData(const std::shared_ptr<MonsterSkillCfgItem>& cfg, LogicMonster& unit, int32_t index) {
    initCast(unit, cfg->bullet, cfg->effects, cfg->audio);
    mCfg = bearable(cfg);
    mUnit = &unit;
    mSkillIndex = index;
    mTime = cfg->time;
    mDelay = cfg->delay;
    mAttack = unit.mData->Attack();
    playBeginAction();
    begin();
}

bool MonsterSkillBase::endsWindUp(float dt) {
    if (mDelay < 0 || (mDelay -= dt) > 0) return false;
    mDelay = -1;
    return true;
}
void MonsterSkillBase::playBeginAction() {
    mUnit->SetInteger(EAnimParametor::SkillValue, mSkillIndex);
    mUnit->SetTrigger(EAnimParametor::Skill);
}
void MonsterSkillBase::playOverAction() { mUnit->SetTrigger(EAnimParametor::SkillOver); }

Vec3 MonsterSkillBase::heroPos() { return MapMgr::GetInstance().mCenterPos; }
Vec3 MonsterSkillBase::toHero() const { return toward(mUnit->Pos(), heroPos()); }
EffectItem* MonsterSkillBase::effectBelow(int32_t index) const { return effectOnMap(index, mUnit->Pos(), mUnit->mEulerY); }

static Define<MonsterSkillData> monsterSkillData("MonsterSkillData", {
    {"mCfg", &MonsterSkillData::mCfg}, {"Cfg", getter(+[](MonsterSkillData& self) { return self.mCfg; })},
    {"mCdTime", &MonsterSkillData::mCdTime}, {"CdTime", &MonsterSkillData::mCdTime},
    {"CheckCanUse", &MonsterSkillData::CheckCanUse},
    {"beginUse", &MonsterSkillData::beginUse},
});
static DefineOfBattle<MonsterSkillBase, Cast> monsterSkillBase("MonsterSkillBase", {
    {"mDelay", &MonsterSkillBase::mDelay},
    {"mTime", &MonsterSkillBase::mTime},
    {"mCanLogic", &MonsterSkillBase::mCanLogic}, {"CheckCanLogic", method([](MonsterSkillBase& self) { return self.mCanLogic; })},
    {"mSkillIndex", &MonsterSkillBase::mSkillIndex}, {"Index", &MonsterSkillBase::mSkillIndex},
    {"mUnit", getter(+[](MonsterSkillBase& self) { return self.mUnit; })},
    {"mCfg", &MonsterSkillBase::mCfg},
});
