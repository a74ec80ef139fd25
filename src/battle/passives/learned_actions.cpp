// Passive skills that change the hero when he learns them. Of those with a class a higher level brings the difference.
#include "battle/game_mgr.h"
#include "battle/passives/types.h"
#include "battle/passives/passive.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

namespace {
using enum EPassiveSkillType;
using Action = const PassiveAction;

/// Something good for a part of his greatest health.
template <auto Gain>
struct MaxHpTrade : PassiveAction {
    float mGained = 0, mPaid = 0;
    void onBegin() override {
        Gain(*mUnit, value(0) - std::exchange(mGained, value(0)));
        mUnit->mHeroData->SetMaxHp(value(1) - std::exchange(mPaid, value(1)));
    }
};
void addAttack(LogicHero& hero, float more) { hero.mData->mMultAttack += more; }
void addCritHarm(LogicHero& hero, float more) { hero.mData->SetMultCritHarm(hero.mData->mMultCritHarm + more); }
void shortenCooldowns(LogicHero& hero, float more) {
    hero.mHeroData->SetSkillCdMult(hero.mHeroData->mSkillCdMult + more);
    for (const auto& slot : hero.mSkillDataLst) slot->ApplySkillCd();
}

/// His qi comes back under fire, though more slowly.
struct QiNoHurtSpeedDownAction : PassiveAction {
    float mOldChange = 0;
    void onBegin() override {
        UnitHeroData& data = *mUnit->mHeroData;
        data.mRecoverQiNoHurt = true;
        data.SetQiSpeedMult(data.mQiSpeedMult + value(0) - std::exchange(mOldChange, value(0)));
    }
};

/// What the hero learns about shields has no moment of its own: the next shield asks for it. The second number is a buff that
/// comes with learning it.
struct ShieldAction : PassiveAction {
    void onBegin() override { mUnit->AddBuff(count(1)); }
};

PassiveBinding<MaxHpTrade<addAttack>> attackTrade(PassiveUpAttackHpLow, Upgrade::InPlace);
PassiveBinding<MaxHpTrade<addCritHarm>> critHarmTrade(PassiveCritHarmHpLow, Upgrade::InPlace);
PassiveBinding<MaxHpTrade<shortenCooldowns>> cooldownTrade(PassiveLowCdHpLow, Upgrade::InPlace);
PassiveBinding<QiNoHurtSpeedDownAction> steadyQi(PassiveQiRepaireCanotHurt, Upgrade::InPlace);
PassiveBinding<ShieldAction> shieldAttack(PassiveHuDunAttackUp, Upgrade::InPlace, {buffIdAt(1)});
PassiveBinding<ShieldAction> shieldSpeed(PassiveHuDunSpeedUp, Upgrade::InPlace, {buffIdAt(1)});
PassiveBinding<ShieldAction> shieldCritHarm(PassiveHuDunCritHarmUp, Upgrade::InPlace, {buffIdAt(1)});
PassiveBinding<PassiveAction> shieldCrit(PassiveHuDunCritMultUp, Upgrade::InPlace);
PassiveBinding<PassiveAction> shieldBlast(PassiveHuDunHideAreaHarm, Upgrade::InPlace, {bulletIdAt(0)});

// ------------------------------------------------------------------ done at once

PassiveBinding<> attributes(PassiveAttr, [](LogicHero& hero, Action& row) { applyAttributes(hero, *row.mCfg); });
PassiveBinding<> school(PassiveEquipAttackMultByType, [](LogicHero& hero, Action& row) {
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

/// What swords ask the hero for: whether he has it, and two numbers of it.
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

// The battle asks for these: monsters that are born from now on, what they drop, and what is offered to learn.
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

// They do nothing but raise the skills that their row names.
struct SkillUpgradeBinding {
    SkillUpgradeBinding(EPassiveSkillType type) { PassiveDescriptor::add(type, {}); }
} raises[] = {PassiveCommon,         PassiveAttackUpSkillNumLow, PassiveLearnSkillAttackUp, PassiveLearnSkillAttackBuff,
              PassiveQiRepaireSpeed, PassiveYuJianXing,          PassiveMangMangShiXian};
}  // namespace
