// Passive skills that change the hero when he learns them. Of those with a class a higher level brings the difference.
#include "battle/game_mgr.h"
#include "battle/passives/kinds.h"
#include "battle/passives/passive.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

namespace {
using enum EPassiveSkillType;
using Row = const PassiveAction;

/// Something good for a part of his greatest health.
template <auto Gain>
struct HpTrade : PassiveAction {
    float mGained = 0, mPaid = 0;
    void begin() override {
        Gain(*mUnit, value(0) - std::exchange(mGained, value(0)));
        mUnit->mHeroData->SetMaxHp(value(1) - std::exchange(mPaid, value(1)));
    }
};
void attack(LogicHero& hero, float more) { hero.mData->mMultAttack += more; }
void critHarm(LogicHero& hero, float more) { hero.mData->SetMultCritHarm(hero.mData->mMultCritHarm + more); }
void cooldowns(LogicHero& hero, float more) {
    hero.mHeroData->SetSkillCdMult(hero.mHeroData->mSkillCdMult + more);
    for (const auto& slot : hero.mSkillDataLst) slot->ApplySkillCd();
}

/// His qi comes back under fire, though more slowly.
struct QiNoHurtSpeedDownAction : PassiveAction {
    float mOldChange = 0;
    void begin() override {
        UnitHeroData& data = *mUnit->mHeroData;
        data.mRecoverQiNoHurt = true;
        data.SetQiSpeedMult(data.mQiSpeedMult + value(0) - std::exchange(mOldChange, value(0)));
    }
};

/// What the hero learns about shields has no moment of its own: the next shield asks for it. The second number is a buff that
/// comes with learning it.
struct ShieldAction : PassiveAction {
    void begin() override { mUnit->AddBuff(count(1)); }
};

Passive<HpTrade<attack>> attackTrade(PassiveUpAttackHpLow, Upgrade::InPlace);
Passive<HpTrade<critHarm>> critHarmTrade(PassiveCritHarmHpLow, Upgrade::InPlace);
Passive<HpTrade<cooldowns>> cooldownTrade(PassiveLowCdHpLow, Upgrade::InPlace);
Passive<QiNoHurtSpeedDownAction> steadyQi(PassiveQiRepaireCanotHurt, Upgrade::InPlace);
Passive<ShieldAction> shieldAttack(PassiveHuDunAttackUp, Upgrade::InPlace, {buffAt(1)});
Passive<ShieldAction> shieldSpeed(PassiveHuDunSpeedUp, Upgrade::InPlace, {buffAt(1)});
Passive<ShieldAction> shieldCritHarm(PassiveHuDunCritHarmUp, Upgrade::InPlace, {buffAt(1)});
Passive<PassiveAction> shieldCrit(PassiveHuDunCritMultUp, Upgrade::InPlace);
Passive<PassiveAction> shieldBlast(PassiveHuDunHideAreaHarm, Upgrade::InPlace, {bulletAt(0)});

// ------------------------------------------------------------------ done at once

Passive<> attributes(PassiveAttr, [](LogicHero& hero, Row& row) { raiseValues(hero, *row.mCfg); });
Passive<> school(PassiveEquipAttackMultByType, [](LogicHero& hero, Row& row) {
    hero.mData->ChangeAttackTypeMult(static_cast<EAttackType>(idAt(row.mCfg->attrtype, 0)), row.value(0));
});
Passive<> swords(PassiveJianXingTongMing, [](LogicHero& hero, Row& row) {
    hero.mData->ChangeAttackTypeMult(EAttackType::Sword, row.value(0));
});
Passive<> recoverMult(PassiveRecoverMult, [](LogicHero& hero, Row& row) { hero.mHeroData->mRecoverMult += row.value(0); });
Passive<> restoreHp(PassiveRestoreHp, [](LogicHero& hero, Row& row) { hero.RecoverRatioHp(row.value(0)); });
Passive<> healing(PassiveRecoverHpHot, [](LogicHero& hero, Row& row) { hero.AddBuff(row.count(0)); }, {buffAt(0)});
Passive<> bloodPrice(PassiveHitHpAddBuff, [](LogicHero& hero, Row& row) {
    hero.AddBuff(row.count(1));
    hero.HandleHpLow(part(row.value(0), hero.mData->mMaxHp));
}, {buffAt(1)});
Passive<> resistDeath(PassiveEquipResistDeathHit, [](LogicHero& hero, Row& row) {
    hero.mResistDeathTimes = row.count(0);
    hero.mResistRecoverHp = row.value(1);
    hero.mResistEffect = row.count(2);
});

/// What swords ask the hero for: whether he has it, and two numbers of it.
template <bool LogicHero::*Has, int32_t LogicHero::*First, int32_t LogicHero::*Second>
void forSwords(LogicHero& hero, Row& row) {
    hero.*Has = true;
    hero.*First = row.count(0);
    hero.*Second = row.count(1);
}
Passive<> followUps(PassiveNingJianWeiXin,
                    forSwords<&LogicHero::mNingJian, &LogicHero::mNingJianProb, &LogicHero::mNingJianBulletId>, {bulletAtUnit(1)});
Passive<> formationHurts(PassiveWuQuZhenYan,
                         forSwords<&LogicHero::mWuQuZhenYan, &LogicHero::mWuQuZhenYanBuffId, &LogicHero::mWuQuExtraBuffId>, {buffAt(0), buffAt(1)});
Passive<> formationHelps(PassiveWenQuZhenYan,
                         forSwords<&LogicHero::mWenQuZhenYan, &LogicHero::mWenQuZhenYanBuffId, &LogicHero::mWenQuExtraBuffId>, {buffAt(0), buffAt(1)});

// The battle asks for these: monsters that are born from now on, what they drop, and what is offered to learn.
Passive<> elites(PassiveEquipEliteBossHitMult,
                 [](LogicHero&, Row& row) { UnitMgr::GetInstance().mWaves.mEliteBossHitMult += row.value(0); });
Passive<> drops(PassiveUpPropRatio, [](LogicHero&, Row& row) {
    UnitMgr& units = UnitMgr::GetInstance();
    units.mWaves.mHaveMiYao = true;
    units.mWaves.mMiYaoId = row.count(0);
    units.mWaves.mMiYaoPropRatio = row.count(1);
});
Passive<> extraSkill(PassiveFirstLvUpExtraSkill, [](LogicHero&, Row&) { GameMgr::GetInstance().mChoices.mFirstExtraSkill = true; });
Passive<> purple(PassiveFirstStrengthPurple, [](LogicHero&, Row&) { GameMgr::GetInstance().mChoices.mFirstStrengthPurPleSkill = true; });
Passive<> quality(PassiveUpHighQualityRatio,
                  [](LogicHero&, Row& row) { GameMgr::GetInstance().mChoices.mHighQualityRatio = row.count(0); });

// They do nothing but raise the skills that their row names.
struct Raises {
    Raises(EPassiveSkillType type) { PassiveKind::add(type, {}); }
} raises[] = {PassiveCommon,         PassiveAttackUpSkillNumLow, PassiveLearnSkillAttackUp, PassiveLearnSkillAttackBuff,
              PassiveQiRepaireSpeed, PassiveYuJianXing,          PassiveMangMangShiXian};
}  // namespace
