// Passive skills that change the hero when they are learned. Those with a class apply only the difference at a higher level.
#include "battle/game_mgr.h"
#include "battle/passives/types.h"
#include "battle/passives/passive.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

namespace {
using enum EPassiveSkillType;
using Action = const PassiveAction;

/// Improves an attribute at the cost of max HP.
template <auto Improve>
struct MaxHpTrade : PassiveAction {
    float mApplied = 0, mCost = 0;
    void onBegin() override {
        Improve(*mUnit, value(0) - std::exchange(mApplied, value(0)));
        mUnit->mHeroData->SetMaxHp(value(1) - std::exchange(mCost, value(1)));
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
    void onBegin() override { mUnit->AddBuff(count(1)); }
};

PassiveBinding<MaxHpTrade<addAttack>> attackTrade(PassiveUpAttackHpLow, Upgrade::Replace);
PassiveBinding<MaxHpTrade<addCritHarm>> critHarmTrade(PassiveCritHarmHpLow, Upgrade::Replace);
PassiveBinding<MaxHpTrade<shortenCooldowns>> cooldownTrade(PassiveLowCdHpLow, Upgrade::Replace);
PassiveBinding<QiNoHurtSpeedDownAction> steadyQi(PassiveQiRepaireCanotHurt, Upgrade::Replace);
PassiveBinding<ShieldAction> shieldAttack(PassiveHuDunAttackUp, Upgrade::Replace, {buffIdAt(1)});
PassiveBinding<ShieldAction> shieldSpeed(PassiveHuDunSpeedUp, Upgrade::Replace, {buffIdAt(1)});
PassiveBinding<ShieldAction> shieldCritHarm(PassiveHuDunCritHarmUp, Upgrade::Replace, {buffIdAt(1)});
PassiveBinding<PassiveAction> shieldCrit(PassiveHuDunCritMultUp, Upgrade::Replace);
PassiveBinding<PassiveAction> shieldBlast(PassiveHuDunHideAreaHarm, Upgrade::Replace, {bulletIdAt(0)});

// ------------------------------------------------------------------ actions without a class

PassiveBinding<> attributes(PassiveAttr, [](LogicHero& hero, Action& row) { applyAttributes(hero, *row.mCfg); });
PassiveBinding<> attackTypeMult(PassiveEquipAttackMultByType, [](LogicHero& hero, Action& row) {
    hero.mData->ChangeAttackTypeMult(static_cast<EAttackType>(idAt(row.mCfg->attrtype, 0)), row.value(0));
});
PassiveBinding<> swords(PassiveJianXingTongMing, [](LogicHero& hero, Action& row) {
    hero.mData->ChangeAttackTypeMult(EAttackType::Sword, row.value(0));
});
PassiveBinding<> recoverMult(PassiveRecoverMult, [](LogicHero& hero, Action& row) { hero.mHeroData->mRecoverMult += row.value(0); });
PassiveBinding<> restoreHp(PassiveRestoreHp, [](LogicHero& hero, Action& row) { hero.RecoverRatioHp(row.value(0)); });
PassiveBinding<> healing(PassiveRecoverHpHot, [](LogicHero& hero, Action& row) { hero.AddBuff(row.count(0)); }, {buffIdAt(0)});
PassiveBinding<> bloodPrice(PassiveHitHpAddBuff, [](LogicHero& hero, Action& row) {
    hero.AddBuff(row.count(1));
    hero.HandleHpLow(scaled(row.value(0), hero.mData->mMaxHp));
}, {buffIdAt(1)});
PassiveBinding<> resistDeath(PassiveEquipResistDeathHit, [](LogicHero& hero, Action& row) {
    hero.mResistDeathTimes = row.count(0);
    hero.mResistRecoverHp = row.value(1);
    hero.mResistEffect = row.count(2);
});

/// Stores a bonus for swords in the hero, where the bullets read it: whether the hero has it, and two values.
template <bool LogicHero::*Has, int32_t LogicHero::*First, int32_t LogicHero::*Second>
void setSwordBonus(LogicHero& hero, Action& row) {
    hero.*Has = true;
    hero.*First = row.count(0);
    hero.*Second = row.count(1);
}
PassiveBinding<> followParams(PassiveNingJianWeiXin,
                    setSwordBonus<&LogicHero::mNingJian, &LogicHero::mNingJianProb, &LogicHero::mNingJianBulletId>, {targetedBulletIdAt(1)});
PassiveBinding<> formationHurts(PassiveWuQuZhenYan,
                         setSwordBonus<&LogicHero::mWuQuZhenYan, &LogicHero::mWuQuZhenYanBuffId, &LogicHero::mWuQuExtraBuffId>, {buffIdAt(0), buffIdAt(1)});
PassiveBinding<> formationHelps(PassiveWenQuZhenYan,
                         setSwordBonus<&LogicHero::mWenQuZhenYan, &LogicHero::mWenQuZhenYanBuffId, &LogicHero::mWenQuExtraBuffId>, {buffIdAt(0), buffIdAt(1)});

// These change the spawner (new monsters and their drops) and the skill choices.
PassiveBinding<> elites(PassiveEquipEliteBossHitMult,
                 [](LogicHero&, Action& row) { UnitMgr::GetInstance().mSpawner.mEliteBossHitMult += row.value(0); });
PassiveBinding<> drops(PassiveUpPropRatio, [](LogicHero&, Action& row) {
    UnitMgr& units = UnitMgr::GetInstance();
    units.mSpawner.mHaveMiYao = true;
    units.mSpawner.mMiYaoId = row.count(0);
    units.mSpawner.mMiYaoPropRatio = row.count(1);
});
PassiveBinding<> extraSkill(PassiveFirstLvUpExtraSkill, [](LogicHero&, Action&) { GameMgr::GetInstance().mChoices.mFirstExtraSkill = true; });
PassiveBinding<> purple(PassiveFirstStrengthPurple, [](LogicHero&, Action&) { GameMgr::GetInstance().mChoices.mFirstStrengthPurPleSkill = true; });
PassiveBinding<> quality(PassiveUpHighQualityRatio,
                  [](LogicHero&, Action& row) { GameMgr::GetInstance().mChoices.mHighQualityRatio = row.count(0); });

// These only upgrade the active skills that their rows list.
struct SkillUpgradeBinding {
    SkillUpgradeBinding(EPassiveSkillType type) { PassiveDescriptor::add(type, {}); }
} upgradesOnly[] = {PassiveCommon,         PassiveAttackUpSkillNumLow, PassiveLearnSkillAttackUp, PassiveLearnSkillAttackBuff,
              PassiveQiRepaireSpeed, PassiveYuJianXing,          PassiveMangMangShiXian};
}  // namespace
