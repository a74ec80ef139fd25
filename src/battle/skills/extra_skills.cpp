#include "battle/skills/extra_skills.h"

#include "battle/define.h"
#include "battle/skills/kinds.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

Run SkillWhirlWind::onUpdate(float) {
    fire(0, {.pos = heroPos(), .dir = facing()});
    return Run::Over;
}

void Skill_TianHuoYin::begin() {
    mDelay = mCfg->delay;
    effectOnUnit(0);
}
void Skill_TianHuoYin::SetTargetPos(Vec3 pos) {
    mTargetPos = pos;
    effectOnMap(1, pos);
}
Run Skill_TianHuoYin::onUpdate(float dt) {
    if (!waited(mDelay, dt)) return Run::On;
    fire(0, {.pos = mTargetPos});
    return Run::Over;
}

void Skill_RoundQinPing::begin() {
    Skill_TianHuoYin::begin();
    SetTargetPos(heroPos());
}
Run Skill_RoundQinPing::onUpdate(float dt) {
    const Run answer = Skill_TianHuoYin::onUpdate(dt);
    if (answer == Run::Over) UnitMgr::GetInstance().mWaves.WaitBornMonsters(mCfg->time);
    return answer;
}

// ------------------------------------------------------------------ frost

void Skill_QiongHuaXueJing::begin() {
    mPos = heroPos();
    mBuffId = mCfg->buff;
    mEffect = effectOnMap(0, mPos);
    if (mEffect) mEffect->SetTime(mTime);  // seen as long as it works
}
Run Skill_QiongHuaXueJing::onUpdate(float dt) {
    mTime -= dt;
    if (due(mInterval, dt, mCfg->interval)) applySkill();
    return runs(mTime > 0);
}
void Skill_QiongHuaXueJing::applySkill() {
    if (length(heroPos() - mPos) <= mCfg->radius) mUnit->AddBuff(mBuffId);
}

Run Skill_ShuangHuaJing::onUpdate(float dt) {
    const Run answer = Skill_QiongHuaXueJing::onUpdate(dt);
    if (answer == Run::Over)
        for (const auto& slot : mUnit->mSkillDataLst)
            if (slot->mAttackType == EAttackType::Ice) slot->ShortSkillCd(mShortValue);
    return answer;
}

void Skill_ShiFuHanJing::applySkill() {
    inRound(mPos, mCfg->radius, GameConsts::monsterMask, area::Most, [&](LogicUnit& unit) {
        unit.AddBuff(mBuffId);
        unit.AddBuff(mOtherBuffId);
    });
}

void Skill_DongSuiBingHan::begin() {
    mPos = heroPos();
    mDelay = mCfg->delay;
}
void Skill_DongSuiBingHan::SetExtraData(bool lockMonster) {
    if (lockMonster) mPos = mUnit->GetNearestEnemyPos(0);
    effectOnMap(0, mPos);
}
Run Skill_DongSuiBingHan::onUpdate(float dt) {
    if ((mDelay -= dt) > 0) return Run::On;
    fire(0, {.pos = mPos, .dir = Up});
    return Run::Over;
}

static DefineOfBattle<SkillWhirlWind, HeroSkillBase> whirlWind("SkillWhirlWind", {});
static DefineOfBattle<Skill_TianHuoYin, HeroSkillBase> tianHuoYin("Skill_TianHuoYin", {
    FIELDS(Skill_TianHuoYin, mTargetPos, SetTargetPos)});
/// The one that lies on the map, as a bell.
static Kind<Skill_RoundQinPing, Skill_TianHuoYin> bell(EHeroSkillType::RoundQinPing, "Skill_RoundQinPing");
static DefineOfBattle<Skill_QiongHuaXueJing, HeroSkillBase> qiongHua("Skill_QiongHuaXueJing", {FIELDS(Skill_QiongHuaXueJing, mPos, mBuffId, mEffect)});
static DefineOfBattle<Skill_ShuangHuaJing, Skill_QiongHuaXueJing> shuangHua("Skill_ShuangHuaJing", {FIELDS(Skill_ShuangHuaJing, mShortValue)});
static DefineOfBattle<Skill_ShiFuHanJing, Skill_QiongHuaXueJing> shiFu("Skill_ShiFuHanJing", {
    FIELDS(Skill_ShiFuHanJing, mOtherBuffId),
    {"SetExtraData", method([](Skill_ShiFuHanJing& self, bool hasOther, int32_t id) { self.mOtherBuffId = hasOther ? id : 0; })}});
static DefineOfBattle<Skill_DongSuiBingHan, HeroSkillBase> dongSui("Skill_DongSuiBingHan", {FIELDS(Skill_DongSuiBingHan, mPos, SetExtraData)});
