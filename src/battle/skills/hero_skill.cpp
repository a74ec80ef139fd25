#include "battle/skills/hero_skill.h"

#include "battle/core/type_binding.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "config/tables/skills.h"

// ------------------------------------------------------------------ casts

int32_t HeroSkillBase::rowId() const { return mCfg ? mCfg->id : 0; }
void HeroSkillBase::InitData(LogicHero& unit, const std::shared_ptr<PositiveSkillCfgItem>& cfg, int32_t index, float mult,
                             float chuMo) {
    initCast(unit, cfg->bullets, cfg->effects, cfg->audio);
    mUnit = &unit;
    mCfg = cfg;
    mIndex = index;
    mTime = cfg->time;
    calacAttack();
    unit.mChumoAttackMult = chuMo;  // for the next cast
    mAttack = scaled(mult, mAttack);
    onBegin();
}

void HeroSkillBase::calacAttack() {
    const UnitHeroData& data = *mUnit->mHeroData;
    const auto [type, multiplier] = attackTypes();
    mAttackType = type;
    mAttack = increasedBy(data.Attack(), std::exchange(mUnit->mChumoAttackMult, 0.0f));  // set by an earlier cast
    if (multiplier != EAttackType::End) mAttack = scaled(data.GetAttackTypeMult(multiplier), mAttack);
    mHeroAttack = mAttack;
}

Vec3 HeroSkillBase::heroPos() const { return mUnit->Pos(); }
Vec3 HeroSkillBase::facing() const { return mUnit->Direct(); }
EffectItem* HeroSkillBase::withCastDuration(EffectItem* effect) const {
    if (effect && !effect->loop) effect->SetTime(mTime);
    return effect;
}
void HeroSkillBase::armFollowUp(IBulletBase& bullet) const {
    if (mUnit->mNingJian) bullet.SetNingJianProb(mUnit->mNingJianProb, mUnit->mNingJianBulletId);
}

// ------------------------------------------------------------------ slots

void CountParams::initFrom(const PositiveSkillCfgItem& row) { mCount = row.times; }

void PositiveSkillData::initData(const std::shared_ptr<PositiveSkillCfgItem>& cfg, LogicHero& unit, int32_t index) {
    mCfg = cfg;
    mUnit = &unit;
    mIndex = index;
    mBaseMaxCd = cfg->cd;
    mParams.mMaxMult = cfg->maxmultiple;
    mMultInterval = cfg->multinternval;
    ApplySkillCd();
    initDefaultData();
    for (const auto& passive : unit.mPassiveSkillLst)
        if (passive->CheckAffectPositiveSkill(*this)) ApplyPassive(*passive->mCfg);
}

void PositiveSkillData::ApplySkillCd() { mMaxCdTime = std::max(mBaseMaxCd * (1 - mUnit->mHeroData->mSkillCdMult), 1.0f); }

void PositiveSkillData::ApplyPassive(const PassiveSkillCfgItem& passive) {
    if (mCfg->passive && std::ranges::find(*mCfg->passive, passive.id) != mCfg->passive->end()) {
        ++mLv;
        if (std::ranges::find(mPassiveIdLst, passive.id) == mPassiveIdLst.end()) mPassiveIdLst.push_back(passive.id);
    }
    for (int32_t i = 0; i < sizeOf(passive.attrtype); ++i)
        applySkillAttr(static_cast<ESkillAttrType>(idAt(passive.attrtype, i)), valueAt(passive.attrvalue, i));
}

void PositiveSkillData::applySkillAttr(ESkillAttrType code, float value) {
    if (code == ESkillAttrType::SkillAttackMult) mSkillAttackMult += value;
    if (code == ESkillAttrType::ChuMo) mChuMoMult = value;
    if (code == ESkillAttrType::SkillCd) {
        mBaseMaxCd -= value;
        ApplySkillCd();
        mCdTime = std::min(mCdTime, mMaxCdTime);
    }
    for (const UpgradableField& field : mFields)
        for (const FieldUpgrade& change : field.changes)
            if (change.code == code) field.apply(change, mParams, value);
}

static int32_t valueFor(int32_t, double value) { return toInt(value); }
static float valueFor(float, double value) { return static_cast<float>(value); }
void UpgradableField::apply(const FieldUpgrade& change, SkillParams& params, float value) const {
    if (change.operation == FieldUpgrade::Custom) return change.custom(params, value);
    if (auto* const flag = std::get_if<bool SkillParams::*>(&member)) {
        params.**flag = true;
        return;
    }
    const auto number = [&](auto& field) {
        if (change.operation == FieldUpgrade::Add) field = valueFor(field, static_cast<double>(field) + valueFor(field, value));
        if (change.operation == FieldUpgrade::Set) field = valueFor(field, value);
        if (change.operation == FieldUpgrade::Subtract)
            field = valueFor(field, std::max(static_cast<float>(field) - value, change.min));
    };
    if (auto* const whole = std::get_if<int32_t SkillParams::*>(&member)) number(params.**whole);
    if (auto* const real = std::get_if<float SkillParams::*>(&member)) number(params.**real);
}

void PositiveSkillData::onUpdate(float dt) {
    if (mCdTime > 0) countDown(mCdTime, mCdMult * dt);
}
void PositiveSkillData::beginUse() {
    mCdTime = mMaxCdTime;
    mUnit->mActions.notify(PassiveActions::SkillUsed, &PassiveAction::onSkillUsed, mAttackType,
                           static_cast<EHeroSkillType>(mCfg->type));
}
/// A probability of 100 still fails if the roll is 100.
int32_t PositiveSkillData::rollCastCount() const {
    const bool isRepeated = mParams.mMaxMult >= 2 && mParams.mMultRatio > static_cast<float>(Utils::Random(0, 100));
    return isRepeated ? mParams.mMaxMult : 1;
}

static BattleClassBinding<HeroSkillBase, Cast> heroSkillBase("HeroSkillBase", {
    {"mIndex", &HeroSkillBase::mIndex},
    {"mUnit", property(+[](HeroSkillBase& self) { return self.mUnit; })},
    {"mCfg", &HeroSkillBase::mCfg},
    {"PlayEffect", &HeroSkillBase::PlayEffect},
    {"SetSkillAttackMult", method([](HeroSkillBase& self, float mult) { self.mAttack = scaled(mult, self.mAttack); })},
    {"SetSkillCritHarmAttackMult", method([](HeroSkillBase& self, float mult) {
         self.mAttack = increasedBy(self.mAttack, mult);
     })},
});

/// For scripts: changes the slot only if it has this attack type.
template <void (PositiveSkillData::*Function)(float)>
static auto ifOfType = method([](PositiveSkillData& self, EAttackType attackType, float value) {
    if (attackType == self.mAttackType) (self.*Function)(value);
});

static BattleClassBinding<PositiveSkillData> positiveSkillData("PositiveSkillData", {
    {"mLv", &PositiveSkillData::mLv},
    {"mUnit", property(+[](PositiveSkillData& self) { return self.mUnit; })},
    {"mCfg", &PositiveSkillData::mCfg},
    {"mSkillCfg", property(+[](PositiveSkillData& self) {
         return std::shared_ptr<SkillCfgItem>(findRow<SkillConfig>(self.mCfg->id));
     })},
    {"mSkillType", property(+[](PositiveSkillData& self) { return self.mCfg->type; })},
    {"mAttackType", &PositiveSkillData::mAttackType},
    {"mIndex", &PositiveSkillData::mIndex},
    {"mCanUse", &PositiveSkillData::mCanUse},
    {"mCdTime", &PositiveSkillData::mCdTime}, {"CdTime", property(+[](PositiveSkillData& self) { return self.mCdTime; })},
    {"mBaseMaxCd", &PositiveSkillData::mBaseMaxCd},
    {"mMaxCdTime", &PositiveSkillData::mMaxCdTime},
    {"mCdMult", &PositiveSkillData::mCdMult},
    {"mSkillAttackMult", &PositiveSkillData::mSkillAttackMult},
    {"mChuMoMult", &PositiveSkillData::mChuMoMult},
    {"mMaxMult", property(+[](PositiveSkillData& self) { return self.mParams.mMaxMult; },
                        +[](PositiveSkillData& self, int32_t casts) { self.mParams.mMaxMult = casts; })},
    {"mMultInterval", &PositiveSkillData::mMultInterval},
    {"mMultRatio", property(+[](PositiveSkillData& self) { return self.mParams.mMultRatio; },
                          +[](PositiveSkillData& self, float percent) { self.mParams.mMultRatio = percent; })},
    {"mPassiveIdLst", &PositiveSkillData::mPassiveIdLst},
    {"GetPassiveCount", method([](PositiveSkillData& self) { return self.mPassiveIdLst.size(); })},
    {"ApplyPassive", method([](PositiveSkillData& self, PassiveSkillData& passive) { self.ApplyPassive(*passive.mCfg); })},
    {"applySkillAttr", &PositiveSkillData::applySkillAttr},
    {"ApplySkillCd", &PositiveSkillData::ApplySkillCd},
    {"ChangeSkillCd", &PositiveSkillData::ChangeSkillCd}, {"ChangeSkillCd", ifOfType<&PositiveSkillData::ChangeSkillCd>},
    {"ShortSkillCd", &PositiveSkillData::ShortSkillCd}, {"ShortSkillCd", ifOfType<&PositiveSkillData::ShortSkillCd>},
    {"LessCd", method([](PositiveSkillData& self, float cd) { self.ChangeSkillCd(-cd); })},
    {"SetCdZero", method([](PositiveSkillData& self) { self.mCdTime = 0; })},
    {"SetCdMult", method([](PositiveSkillData& self, float mult) { self.mCdMult = mult; })},
    {"CheckCanUse", &PositiveSkillData::CheckCanUse},
    {"CheckCanMult", method([](PositiveSkillData& self) { return self.rollCastCount() > 1; })},
    {"beginUse", &PositiveSkillData::beginUse},
    // Starts the cast at once.
    {"CreateSkill", method([](PositiveSkillData& self) { return &self.mUnit->mSkillLst.add(self.CreateSkill()); })},
});
