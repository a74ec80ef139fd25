#include "battle/skills/triggered_skills.h"

#include "battle/core/type_binding.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

UpdateResult SkillWhirlWind::onUpdate(float) {
    fireFromRow(0, {.pos = heroPos(), .dir = facing()});
    return UpdateResult::Finished;
}

void Skill_TianHuoYin::onBegin() {
    mDelay = mCfg->delay;
    PlayEffect();
}
void Skill_TianHuoYin::PlayEffect() { showEffectOnCaster(0); }
void Skill_TianHuoYin::SetTargetPos(Vec3 pos) {
    mTargetPos = pos;
    showEffectOnMap(1, pos);
}
UpdateResult Skill_TianHuoYin::onUpdate(float dt) {
    if (!delayElapsed(mDelay, dt)) return UpdateResult::Continue;
    fireFromRow(0, {.pos = mTargetPos});
    return UpdateResult::Finished;
}

void Skill_RoundQinPing::onBegin() {
    mTargetPos = heroPos();
    Skill_TianHuoYin::onBegin();
}
void Skill_RoundQinPing::PlayEffect() {
    Skill_TianHuoYin::PlayEffect();
    showEffectOnMap(1, mTargetPos);
}
UpdateResult Skill_RoundQinPing::onUpdate(float dt) {
    const UpdateResult result = Skill_TianHuoYin::onUpdate(dt);
    if (result == UpdateResult::Finished) UnitMgr::GetInstance().mSpawner.WaitBornMonsters(mCfg->time);
    return result;
}

// ------------------------------------------------------------------ frost

void Skill_QiongHuaXueJing::onBegin() {
    mPos = heroPos();
    mBuffId = mCfg->buff;
    PlayEffect();
}
void Skill_QiongHuaXueJing::PlayEffect() {
    mEffect = showEffectOnMap(0, mPos);
    if (mEffect) mEffect->SetTime(mTime);  // shown for the whole cast
}
UpdateResult Skill_QiongHuaXueJing::onUpdate(float dt) {
    if (intervalElapsed(mInterval, dt, mCfg->interval)) applySkill();
    return finishIf(countDown(mTime, dt));
}
void Skill_QiongHuaXueJing::applySkill() {
    if (length(heroPos() - mPos) <= mCfg->radius) mUnit->AddBuff(mBuffId);
}

UpdateResult Skill_ShuangHuaJing::onUpdate(float dt) {
    const UpdateResult result = Skill_QiongHuaXueJing::onUpdate(dt);
    if (result == UpdateResult::Finished)
        for (const auto& slot : mUnit->mSkillDataLst)
            if (slot->mAttackType == EAttackType::Ice) slot->ShortSkillCd(mShortValue);
    return result;
}

void Skill_ShiFuHanJing::applySkill() {
    forEachInCircle(mPos, mCfg->radius, GameConsts::monsterMask, area::MaxHits, [&](LogicUnit& unit) {
        unit.AddBuff(mBuffId);
        unit.AddBuff(mOtherBuffId);
    });
}

void Skill_DongSuiBingHan::onBegin() {
    mPos = heroPos();
    mDelay = mCfg->delay;
}
void Skill_DongSuiBingHan::SetExtraData(bool lockMonster) {
    if (lockMonster) mPos = mUnit->GetNearestEnemyPos(0);
    PlayEffect();
}
void Skill_DongSuiBingHan::PlayEffect() { showEffectOnMap(0, mPos); }
UpdateResult Skill_DongSuiBingHan::onUpdate(float dt) {
    if (!countDown(mDelay, dt)) return UpdateResult::Continue;
    fireFromRow(0, {.pos = mPos, .dir = Up});
    return UpdateResult::Finished;
}

static BattleClassBinding<SkillWhirlWind, HeroSkillBase> whirlWind("SkillWhirlWind", {});
static BattleClassBinding<Skill_TianHuoYin, HeroSkillBase> tianHuoYin("Skill_TianHuoYin", {
    FIELDS(Skill_TianHuoYin, mTargetPos, SetTargetPos)});
/// Cast by the pickup with the model of a bell.
static TypeBinding<Skill_RoundQinPing, Skill_TianHuoYin> bell(EHeroSkillType::RoundQinPing, "Skill_RoundQinPing");
static BattleClassBinding<Skill_QiongHuaXueJing, HeroSkillBase> qiongHua("Skill_QiongHuaXueJing", {
    FIELDS(Skill_QiongHuaXueJing, mPos, mBuffId, mEffect)});
static BattleClassBinding<Skill_ShuangHuaJing, Skill_QiongHuaXueJing> shuangHua("Skill_ShuangHuaJing", {
    FIELDS(Skill_ShuangHuaJing, mShortValue)});
static BattleClassBinding<Skill_ShiFuHanJing, Skill_QiongHuaXueJing> shiFu("Skill_ShiFuHanJing", {
    FIELDS(Skill_ShiFuHanJing, mOtherBuffId),
    {"SetExtraData", method([](Skill_ShiFuHanJing& self, bool hasOther, int32_t id) {
         self.mOtherBuffId = hasOther ? id : 0;
     })}});
static BattleClassBinding<Skill_DongSuiBingHan, HeroSkillBase> dongSui("Skill_DongSuiBingHan", {
    FIELDS(Skill_DongSuiBingHan, mPos, SetExtraData)});
