// Passive skills that change the hero when they are learned. Those with a class apply only the difference at a higher level.
#include "battle/game_mgr.h"
#include "battle/passives/passive_binding.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

namespace {
using enum EPassiveSkillType;
using Passive = const PassiveAction;

/// Improves an attribute at the cost of max HP.
template <auto Improve>
struct MaxHpTrade : PassiveAction {
    float mOldSrcChange = 0, mOldDestChange = 0;  ///< what it has applied so far to the attribute, and to max HP
    void onBegin() override {
        Improve(*mUnit, value(0) - std::exchange(mOldSrcChange, value(0)));
        mUnit->mHeroData->SetMaxHp(value(1) - std::exchange(mOldDestChange, value(1)));
    }
};
void addAttack(LogicHero& hero, float more) { hero.mData->mMultAttack += more; }
void addCritHarm(LogicHero& hero, float more) { hero.mData->SetMultCritHarm(hero.mData->mMultCritHarm + more); }
void shortenCooldowns(LogicHero& hero, float more) {
    hero.mHeroData->SetSkillCdMult(hero.mHeroData->mSkillCdMult + more);
    for (const auto& slot : hero.mSkillDataLst) slot->ApplySkillCd();
}

/// Lets the qi recover while the hero takes damage, but more slowly.
struct QiNoHurtSpeedDownAction : PassiveAction {
    float mOldChange = 0;
    void onBegin() override {
        UnitHeroData& data = *mUnit->mHeroData;
        data.mRecoverQiNoHurt = true;
        data.SetQiSpeedMult(data.mQiSpeedMult + value(0) - std::exchange(mOldChange, value(0)));
    }
};

/// A passive skill about shields. `BuffAddExtraHp` reads its first value when the hero gets a shield; the second one
/// is a buff that is added at once.
struct ShieldAction : PassiveAction {
    void onBegin() override { mUnit->AddBuff(intValue(1)); }
};

// Scripts know each of them by a name of its own.
struct HuDunAttackUpAction : ShieldAction {};
struct HuDunSpeedUpAction : ShieldAction {};
struct HuDunCritHarmUpAction : ShieldAction {};
struct HuDunCritUpAction : PassiveAction {};
struct HuDunHideBulletIdAction : PassiveAction {};

template <auto Improve>
struct MaxHpTradeBinding : PassiveBinding<MaxHpTrade<Improve>> {
    MaxHpTradeBinding(EPassiveSkillType type, const char* name)
        : PassiveBinding<MaxHpTrade<Improve>>(type, LevelUp::Replace, name, {},
                                              {FIELDS(MaxHpTrade<Improve>, mOldSrcChange, mOldDestChange)}) {}
};
MaxHpTradeBinding<addAttack> attackTrade(PassiveUpAttackHpLow, "UpAttackLowHpAction");
MaxHpTradeBinding<addCritHarm> critHarmTrade(PassiveCritHarmHpLow, "UpCritHarmLowHpAction");
MaxHpTradeBinding<shortenCooldowns> cooldownTrade(PassiveLowCdHpLow, "DownCdLowHpAction");

PassiveBinding<QiNoHurtSpeedDownAction> steadyQi(PassiveQiRepaireCanotHurt, LevelUp::Replace, "QiNoHurtSpeedDownAction", {},
                                                 {FIELDS(QiNoHurtSpeedDownAction, mOldChange)});
PassiveBinding<HuDunAttackUpAction> shieldAttack(
    PassiveHuDunAttackUp, LevelUp::Replace, "HuDunAttackUpAction", {"mValue", buffId("mBuffId")});
PassiveBinding<HuDunSpeedUpAction> shieldSpeed(
    PassiveHuDunSpeedUp, LevelUp::Replace, "HuDunSpeedUpAction", {"mValue", buffId("mBuffId")});
PassiveBinding<HuDunCritHarmUpAction> shieldCritHarm(
    PassiveHuDunCritHarmUp, LevelUp::Replace, "HuDunCritHarmUpAction", {"mValue", buffId("mBuffId")});
PassiveBinding<HuDunCritUpAction> shieldCrit(
    PassiveHuDunCritMultUp, LevelUp::Replace, "HuDunCritUpAction", {"mStandard", "mValue"});
PassiveBinding<HuDunHideBulletIdAction> shieldBlast(
    PassiveHuDunHideAreaHarm, LevelUp::Replace, "HuDunHideBulletIdAction", {bulletId("mValue")});

// ------------------------------------------------------------------ actions without a class

PassiveBinding<> attributes(PassiveAttr, [](LogicHero& hero, Passive& passive) { applyAttributes(hero, *passive.mCfg); });
PassiveBinding<> attackTypeMult(PassiveEquipAttackMultByType, [](LogicHero& hero, Passive& passive) {
    hero.mData->ChangeAttackTypeMult(static_cast<EAttackType>(idAt(passive.mCfg->attrtype, 0)), passive.value(0));
});
PassiveBinding<> swords(PassiveJianXingTongMing, [](LogicHero& hero, Passive& passive) {
    hero.mData->ChangeAttackTypeMult(EAttackType::Sword, passive.value(0));
});
PassiveBinding<> recoverMult(PassiveRecoverMult, [](LogicHero& hero, Passive& passive) {
    hero.mHeroData->mRecoverMult += passive.value(0);
});
PassiveBinding<> restoreHp(PassiveRestoreHp, [](LogicHero& hero, Passive& passive) { hero.RecoverRatioHp(passive.value(0)); });
PassiveBinding<> healing(PassiveRecoverHpHot, [](LogicHero& hero, Passive& passive) {
    hero.AddBuff(passive.intValue(0));
}, {buffId("buff")});
PassiveBinding<> bloodPrice(PassiveHitHpAddBuff, [](LogicHero& hero, Passive& passive) {
    hero.AddBuff(passive.intValue(1));
    hero.HandleHpLow(scaled(passive.value(0), hero.mData->mMaxHp));
}, {"lost fraction of max HP", buffId("buff")});
PassiveBinding<> resistDeath(PassiveEquipResistDeathHit, [](LogicHero& hero, Passive& passive) {
    hero.mResistDeathTimes = passive.intValue(0);
    hero.mResistRecoverHp = passive.value(1);
    hero.mResistEffect = passive.intValue(2);
});

/// Stores a bonus for swords in the hero, where the casts read it: whether the hero has it, and two values.
template <bool LogicHero::*Has, int32_t LogicHero::*First, int32_t LogicHero::*Second>
void setSwordBonus(LogicHero& hero, Passive& passive) {
    hero.*Has = true;
    hero.*First = passive.intValue(0);
    hero.*Second = passive.intValue(1);
}
PassiveBinding<> followUps(
    PassiveNingJianWeiXin, setSwordBonus<&LogicHero::mNingJian, &LogicHero::mNingJianProb, &LogicHero::mNingJianBulletId>,
    {"probability", targetedBulletId("bullet")});
PassiveBinding<> formationDebuffs(
    PassiveWuQuZhenYan, setSwordBonus<&LogicHero::mWuQuZhenYan, &LogicHero::mWuQuZhenYanBuffId, &LogicHero::mWuQuExtraBuffId>,
    {buffId("buff"), buffId("second buff")});
PassiveBinding<> formationBuffs(
    PassiveWenQuZhenYan, setSwordBonus<&LogicHero::mWenQuZhenYan, &LogicHero::mWenQuZhenYanBuffId, &LogicHero::mWenQuExtraBuffId>,
    {buffId("buff"), buffId("second buff")});

// These change the spawner (new monsters and their drops) and the skill choices.
PassiveBinding<> elites(PassiveEquipEliteBossHitMult, [](LogicHero&, Passive& passive) {
    UnitMgr::GetInstance().mSpawner.mEliteBossHitMult += passive.value(0);
});
PassiveBinding<> drops(PassiveUpPropRatio, [](LogicHero&, Passive& passive) {
    UnitMgr& units = UnitMgr::GetInstance();
    units.mSpawner.mHaveMiYao = true;
    units.mSpawner.mMiYaoId = passive.intValue(0);
    units.mSpawner.mMiYaoPropRatio = passive.intValue(1);
});
PassiveBinding<> extraSkill(PassiveFirstLvUpExtraSkill, [](LogicHero&, Passive&) {
    GameMgr::GetInstance().mChoices.mFirstExtraSkill = true;
});
PassiveBinding<> purple(PassiveFirstStrengthPurple, [](LogicHero&, Passive&) {
    GameMgr::GetInstance().mChoices.mFirstStrengthPurPleSkill = true;
});
PassiveBinding<> quality(PassiveUpHighQualityRatio, [](LogicHero&, Passive& passive) {
    GameMgr::GetInstance().mChoices.mHighQualityRatio = passive.intValue(0);
});

// These only upgrade the active skills that their rows list.
struct SkillUpgradeBinding {
    SkillUpgradeBinding(EPassiveSkillType type) { PassiveDescriptor::add(type, {}); }
} upgradesOnly[] = {PassiveCommon, PassiveAttackUpSkillNumLow, PassiveLearnSkillAttackUp, PassiveLearnSkillAttackBuff,
                    PassiveQiRepaireSpeed, PassiveYuJianXing, PassiveMangMangShiXian};
}  // namespace
