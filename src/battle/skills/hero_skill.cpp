#include "battle/skills/hero_skill.h"

#include "battle/define.h"
#include "battle/skills/kinds.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "config/tables/skills.h"

// ------------------------------------------------------------------ casts

void HeroSkillBase::InitData(LogicHero& unit, const std::shared_ptr<PositiveSkillCfgItem>& cfg, int32_t index, float mult,
                             float chuMo) {
    initCast(unit, cfg->bullets, cfg->effects, cfg->audio);
    mUnit = &unit;
    mCfg = bearable(cfg);
    mIndex = index;
    mTime = cfg->time;
    calacAttack();
    unit.mChumoAttackMult = chuMo;  // armed for the next cast
    mAttack = part(mult, mAttack);
    begin();
}

void HeroSkillBase::calacAttack() {
    const UnitHeroData& data = *mUnit->mHeroData;
    const auto [type, multiplier] = school();
    mAttackType = type;
    mAttack = raised(data.Attack(), std::exchange(mUnit->mChumoAttackMult, 0.0f));  // armed by an earlier cast
    if (multiplier != EAttackType::End) mAttack = part(data.GetAttackTypeMult(multiplier), mAttack);
    mBareAttack = mAttack;
}

Vec3 HeroSkillBase::heroPos() const { return mUnit->Pos(); }
Vec3 HeroSkillBase::facing() const { return mUnit->Direct(); }
EffectItem* HeroSkillBase::lasting(EffectItem* effect) const {
    if (effect && !effect->loop) effect->SetTime(mTime);
    return effect;
}
void HeroSkillBase::armFollowUp(IBulletBase& bullet) const {
    if (mUnit->mNingJian) bullet.SetNingJianProb(mUnit->mNingJianProb, mUnit->mNingJianBulletId);
}

// ------------------------------------------------------------------ slots

void PositiveSkillData::initData(const std::shared_ptr<PositiveSkillCfgItem>& cfg, LogicHero& unit, int32_t index) {
    mCfg = bearable(cfg);
    mUnit = &unit;
    mIndex = index;
    mBaseMaxCd = cfg->cd;
    mOwn.mMaxMult = cfg->maxmultiple;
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
    for (const UpsField& field : mFields)
        for (const Change& change : field.changes)
            if (change.code == code) field.apply(change, mOwn, value);
}

bool UpsField::isCount() const {
    using enum ESkillAttrType;
    return std::holds_alternative<int32_t SkillUps::*>(place) && std::ranges::any_of(changes, [](const Change& change) {
        return change.code == BulletCount || change.code == PerCount || change.code == Times || change.code == DangMoLeiHuan2;
    });
}
static int32_t valueFor(int32_t, double value) { return toInt(value); }
static float valueFor(float, double value) { return static_cast<float>(value); }
void UpsField::apply(const Change& change, SkillUps& ups, float value) const {
    if (change.does == Change::Own) return change.own(ups, value);
    if (auto* const flag = std::get_if<bool SkillUps::*>(&place)) {
        ups.**flag = true;
        return;
    }
    const auto number = [&](auto& field) {
        if (change.does == Change::Add) field = valueFor(field, static_cast<double>(field) + valueFor(field, value));
        if (change.does == Change::Set) field = valueFor(field, value);
        if (change.does == Change::Less) field = valueFor(field, std::max(static_cast<float>(field) - value, change.least));
    };
    if (auto* const whole = std::get_if<int32_t SkillUps::*>(&place)) {
        number(ups.**whole);
        if (isCount()) ups.**whole = bearable(ups.**whole);
    }
    if (auto* const real = std::get_if<float SkillUps::*>(&place)) number(ups.**real);
}

void PositiveSkillData::onUpdate(float dt) {
    if (mCdTime > 0) mCdTime -= mCdMult * dt;
}
void PositiveSkillData::beginUse() {
    mCdTime = mMaxCdTime;
    mUnit->mActions.tell(PassiveActions::SkillUsed, &PassiveAction::onSkillUsed, mAttackType,
                         static_cast<EHeroSkillType>(mCfg->type));
}
/// A chance of 100 still fails when the roll is 100.
int32_t PositiveSkillData::castsOfOneUse() const {
    return mOwn.mMaxMult >= 2 && mOwn.mMultRatio > static_cast<float>(Utils::Random(0, 100)) ? bearable(mOwn.mMaxMult) : 1;
}

static DefineOfBattle<HeroSkillBase, Cast> heroSkillBase("HeroSkillBase", {
    {"mIndex", &HeroSkillBase::mIndex},
    {"mUnit", getter(+[](HeroSkillBase& self) { return self.mUnit; })},
    {"mCfg", &HeroSkillBase::mCfg},
    {"SetSkillAttackMult", method([](HeroSkillBase& self, float mult) { self.mAttack = part(mult, self.mAttack); })},
    {"SetSkillCritHarmAttackMult", method([](HeroSkillBase& self, float mult) { self.mAttack = raised(self.mAttack, mult); })},
});

/// For scripts: only if the slot is of this school.
template <void (PositiveSkillData::*Change)(float)>
static auto changesSchool = method([](PositiveSkillData& self, EAttackType school, float value) {
    if (school == self.mAttackType) (self.*Change)(value);
});

static DefineOfBattle<PositiveSkillData> positiveSkillData("PositiveSkillData", {
    {"mLv", &PositiveSkillData::mLv},
    {"mUnit", getter(+[](PositiveSkillData& self) { return self.mUnit; })},
    {"mCfg", &PositiveSkillData::mCfg},
    {"mSkillCfg", getter(+[](PositiveSkillData& self) { return std::shared_ptr<SkillCfgItem>(rowOf<SkillConfig>(self.mCfg->id)); })},
    {"mSkillType", getter(+[](PositiveSkillData& self) { return self.mCfg->type; })},
    {"mAttackType", &PositiveSkillData::mAttackType},
    {"mIndex", &PositiveSkillData::mIndex},
    {"mCanUse", &PositiveSkillData::mCanUse},
    {"mCdTime", &PositiveSkillData::mCdTime}, {"CdTime", getter(+[](PositiveSkillData& self) { return self.mCdTime; })},
    {"mBaseMaxCd", &PositiveSkillData::mBaseMaxCd},
    {"mMaxCdTime", &PositiveSkillData::mMaxCdTime},
    {"mCdMult", &PositiveSkillData::mCdMult},
    {"mSkillAttackMult", &PositiveSkillData::mSkillAttackMult},
    {"mChuMoMult", &PositiveSkillData::mChuMoMult},
    {"mMaxMult", getter(+[](PositiveSkillData& self) { return self.mOwn.mMaxMult; },
                        +[](PositiveSkillData& self, int32_t casts) { self.mOwn.mMaxMult = casts; })},
    {"mMultInterval", &PositiveSkillData::mMultInterval},
    {"mMultRatio", getter(+[](PositiveSkillData& self) { return self.mOwn.mMultRatio; },
                          +[](PositiveSkillData& self, float percent) { self.mOwn.mMultRatio = percent; })},
    {"mPassiveIdLst", &PositiveSkillData::mPassiveIdLst},
    {"GetPassiveCount", method([](PositiveSkillData& self) { return self.mPassiveIdLst.size(); })},
    {"ApplyPassive", method([](PositiveSkillData& self, PassiveSkillData& passive) { self.ApplyPassive(*passive.mCfg); })},
    {"applySkillAttr", &PositiveSkillData::applySkillAttr},
    {"ApplySkillCd", &PositiveSkillData::ApplySkillCd},
    {"ChangeSkillCd", &PositiveSkillData::ChangeSkillCd}, {"ChangeSkillCd", changesSchool<&PositiveSkillData::ChangeSkillCd>},
    {"ShortSkillCd", &PositiveSkillData::ShortSkillCd}, {"ShortSkillCd", changesSchool<&PositiveSkillData::ShortSkillCd>},
    {"LessCd", method([](PositiveSkillData& self, float cd) { self.ChangeSkillCd(-cd); })},
    {"SetCdZero", method([](PositiveSkillData& self) { self.mCdTime = 0; })},
    {"SetCdMult", method([](PositiveSkillData& self, float mult) { self.mCdMult = mult; })},
    {"CheckCanUse", &PositiveSkillData::CheckCanUse},
    {"CheckCanMult", method([](PositiveSkillData& self) { return self.castsOfOneUse() > 1; })},
    {"beginUse", &PositiveSkillData::beginUse},
    {"CreateSkill", method([](PositiveSkillData& self) { return &self.mUnit->mSkillLst.add(self.CreateSkill()); })},  // under way at once
});
