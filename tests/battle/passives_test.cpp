#include <sstream>

#include "battle/battle_test.h"

using enum EPassiveSkillType;

TEST_F(BattleTest, CountersCarryOverTheRemainder) {
    LogicHero& hero = battle.hero();
    learnPassive(1, PassiveJianYiTongXuan, "[5,0.25,0.5]");
    const auto kill = [&](int count) {
        while (count-- > 0) UnitMgr::GetInstance().RemoveMonster(battle.monster(1, {3, 0, 0}), 0, EAttackType::Common);
        return hero.mData->GetAttackTypeMult(EAttackType::Sword);
    };
    EXPECT_EQ(kill(12), 1.5f);
    EXPECT_EQ(kill(10), 1.5f);  // the maximum is reached

    // Hits on elites and bosses are counted during the cooldown. The next hit after it casts the skill.
    battle.row<PositiveSkillConfig>({{"id", 9}, {"type", EHeroSkillType::TianHuoYin}, {"delay", 0.15}, {"bullets", "[9]"}});
    battle.row<BulletConfig>({{"id", 9}, {"type", EBulletType::Round}, {"damagemult", 2}, {"radius", 1}, {"skill", 9}});
    learnPassive(2, PassiveEquipHurtEliteBossSkill, "[3,1.05,9,0]");
    LogicMonster& boss = battle.monster(2, {5, 0, 0});
    const auto hit = [&] {
        int32_t damage = 1;
        boss.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    };
    for (int i = 0; i < 4; ++i) hit();
    frames(11, 0.1f);
    EXPECT_TRUE(hero.mSkillLst.empty());
    hit();
    frames(4, 0.1f);
    EXPECT_EQ(damageTaken(boss), 5 + 200);
}

TEST_F(BattleTest, PassiveSkillsTriggerOtherSkills) {
    LogicHero& hero = battle.hero();
    LogicMonster& monster = battle.monster(1, {1, 0, 0});
    for (const int id : {1, 2}) battle.row<SkillConfig>({{"id", id}});
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::XuanLongZhua}, {"cd", 1}});
    battle.row<PositiveSkillConfig>({{"id", 2}, {"type", EHeroSkillType::XuanLongYa}, {"cd", 100}});
    battle.row<PositiveSkillConfig>({{"id", 3}, {"type", EHeroSkillType::ShiFuHanJing}, {"time", 0.5}, {"interval", 1},
                                     {"radius", 3}, {"buff", 1}});
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAttackMult}, {"time", 9}});
    for (const int32_t id : {1, 2}) hero.AddSkill(id);
    learnPassive(10, PassiveXuanLongXueMai, "[100,100]");
    learnPassive(11, PssiveShiFuHanJing, "[0,4,3]");
    frames(11, 0.1f);
    EXPECT_GT(hero.GetSkill(2)->mCdTime, 99.8f);  // both skills were just used
    frames(4, 0.1f);
    EXPECT_LT(hero.GetSkill(2)->mCdTime, 99.7f);
    frames(3, 0.1f);
    EXPECT_GT(hero.GetSkill(2)->mCdTime, 99.7f);  // the claw triggered the tooth again
    EXPECT_TRUE(monster.mBuffLst.empty());
    frames(5, 0.1f);
    EXPECT_EQ(monster.mBuffLst.size(), 1);  // the fourth ice skill triggered the frost
}

TEST_F(BattleTest, ActionsMayRemoveThemselvesWhenNotified) {
    struct Once : PassiveAction {
        PassiveActions& mActions;
        int& mCalls;
        Once(PassiveActions& actions, int& calls) : mActions(actions), mCalls(calls) {}
        void onEventBegin() override {
            ++mCalls;
            mActions.remove(*this);
        }
    };
    PassiveActions actions;
    int calls = 0;
    for (int i = 0; i < 3; ++i) actions.add(std::make_unique<Once>(actions, calls), 1u << PassiveActions::EventBegin);
    actions.notify(PassiveActions::EventBegin, &PassiveAction::onEventBegin);
    EXPECT_EQ(calls, 3);
}

namespace {
using Hero = LogicHero;
float attack(Hero& hero) { return float(hero.mData->Attack()); }
float hp(Hero& hero) { return float(hero.mData->HP()); }
float maxHealth(Hero& hero) { return float(hero.mHeroData->mCurMaxHp); }
float qi(Hero& hero) { return float(hero.mHeroData->mQiHp); }
float qiSpeed(Hero& hero) { return hero.mHeroData->mQiSpeedMult; }
float speed(Hero& hero) { return hero.mData->Speed(); }
float buffs(Hero& hero) { return float(hero.mBuffLst.size()); }
float damageReduction(Hero& hero) { return hero.mData->mWoundMult; }
float critHarm(Hero& hero) { return hero.mData->CritHarm(); }
template <EAttackType School>
float school(Hero& hero) {
    return hero.mData->GetAttackTypeMult(School);
}

float shots(Hero&) { return float(BulletMgr::GetInstance().bullets().size()); }
float casts(Hero& hero) { return float(hero.mSkillLst.size()); }
float thunderCd(Hero& hero) { return hero.mSkillDataLst.empty() ? 0 : hero.mSkillDataLst[0]->mCdTime; }
template <auto Field>
float number(Hero& hero) {
    return float(hero.*Field);
}

template <int To>
void health(Hero& hero) {
    hero.mData->SetHP(To);
}
template <int To>
void qiTo(Hero& hero) {
    hero.mHeroData->SetQiHp(To);
}
template <int Id, int Count, EAttackType School = EAttackType::Common>
void kills(Hero&) {
    UnitMgr& units = UnitMgr::GetInstance();
    for (int i = 0; i < Count; ++i) units.RemoveMonster(*units.AddMonster(Id, {3, 0, 0}), 0, School);
}
template <int Count>
void hitsElite(Hero&) {
    LogicMonster& elite = *UnitMgr::GetInstance().AddMonster(3, {3, 0, 0});
    for (int32_t i = 0, damage = 1; i < Count; ++i)
        elite.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
}
template <int Seconds>
void waits(Hero& hero) {
    hero.mActions.notify(PassiveActions::SkillUpdate, &PassiveAction::onSkillUpdate, float(Seconds));
}
void meetsEvent(Hero& hero) { hero.mActions.notify(PassiveActions::EventBegin, &PassiveAction::onEventBegin); }
void usesIce(Hero& hero) {
    hero.mActions.notify(PassiveActions::SkillUsed, &PassiveAction::onSkillUsed, EAttackType::Ice, EHeroSkillType::XuanLongYa);
}
template <int Id>
void gains(Hero& hero) {
    hero.AddSkill(Id);
}
template <int Cd>
void killsWhileThunderWaits(Hero& hero) {
    gains<52>(hero);
    hero.mSkillDataLst[0]->mCdTime = Cd;
    kills<1, 1>(hero);
}
template <int Hurt>
void isHit(Hero& hero) {
    int32_t damage = Hurt;
    hero.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
}
void dashes(Hero& hero) { hero.mData->SetMultSpeed(2); }
void growPickupRange(Hero& hero) { hero.mHeroData->HandleApplyAttrSkill(ESkillAttrType::PickUpRange, 0.5f); }

/// A value of the hero before the passive skill is learned, with the skill, after an event, and after its replacement
/// by a higher level.
struct PassiveCase {
    EPassiveSkillType type;
    const char* values;
    float (*probe)(Hero&);
    void (*event)(Hero&);
    const char* higherLevel;
    const char* expected;
};
}  // namespace

/// The hero starts each case with attack 100, 500 of 1000 hit points, 100 of 100 qi and speed 4.
TEST_F(BattleTest, PassiveSkillsDoWhatTheirRowsSay) {
    using enum EAttackType;
    const PassiveCase all[] = {
        // Bonuses that follow a value.
        {PassiveLossHpAddAttack, "[0.1,0.02]", attack, health<750>, "[0.1,0.05]", "100 110 104 110"},
        {PassiveLossHpAddIceAttack, "[0.1,0.25]", school<Ice>, health<1000>, "[0.1,0.5]", "1 2.25 1 1"},
        {PassiveEquipHpChangeAttack, "[0.1,0.02]", attack, health<400>, "", "100 100 112"},
        {PassiveEquipHpChangeSpeed, "[0.1,0.25]", speed, health<300>, "", "4 4 11"},
        {PassiveHaveQiAddAttack, "[0.25,0.1]", attack, qiTo<30>, "[0.25,0.2]", "100 140 110 120"},
        {PassiveHaveQiAddSwordAttack, "[0.25,0.5]", school<Sword>, qiTo<50>, "[0,1]", "1 3 2 1"},
        {PassiveEquipQiChangeAttack, "[0.25,0.1]", attack, qiTo<30>, "", "100 100 120"},
        {PassiveSpeedChangeAttack, "[500,0.01]", attack, dashes, "[1000,0.01]", "100 108 116 108"},
        {PassiveEquipSpeedChangeAttack, "[500,0.01]", attack, dashes, "", "100 108 116"},
        {PassiveSpeedChangeLeiXiuAttack, "[500,0.25]", school<Thunder>, dashes, "[500,0.5]", "1 3 5 9"},
        {PassiveCollectChangeAttack, "[0.25,0.1]", attack, growPickupRange, "[0.25,0.2]", "100 100 120 140"},
        {PassiveQiRatioSpeedUp, "[0.5]", speed, qiTo<49>, "[1]", "4 4 6 8"},
        // Triggered when the qi is used up.
        {PassiveQiHideRepaireQi, "[0.5,20]", qi, qiTo<0>, "", "100 100 50"},
        {PassiveQiHideNoHpHurt, "[20]", hp, isHit<150>, "", "500 500 500"},
        {PassiveQiHideAreaAttack, "[100,20]", shots, [](Hero& hero) { qiTo<0>(hero); qiTo<0>(hero); }, "", "0 0 1"},
        // Triggered by kills.
        {PassiveKillPotAddAttack, "[3,0.1]", attack, kills<4, 7>, "[3,0.5]", "100 100 120 120"},
        {PassiveKillPotRecoverHp, "[3,0.1]", hp, kills<4, 3>, "", "500 500 600"},
        {PassiveYuHuMing, "[101,3]", thunderCd, killsWhileThunderWaits<5>, "", "0 0 2"},
        {PassiveChuMoShenLei, "[101,100]", shots, kills<1, 1>, "", "0 0 0"},
        {PassiveChuMoShenLei, "[101,100]", shots, kills<1, 1, Thunder>, "", "0 0 1"},
        {PassiveKillEliteAddAttack, "[0.1]", attack, kills<3, 2>, "", "100 100 120"},
        {PassiveKillEliteRestoreHp, "[0.1]", hp, kills<3, 2>, "", "500 500 700"},
        {PassiveKillEliteRestoreQi, "[0.1]", qi, [](Hero& hero) { qiTo<10>(hero); kills<3, 2>(hero); }, "", "100 100 30"},
        {PassiveKillMonsterRestoreHp, "[2,0.1]", hp, kills<1, 5>, "", "500 500 700"},
        {PassiveKillMonsterRestoreQi, "[2,0.1]", qi, [](Hero& hero) { qiTo<10>(hero); kills<1, 3>(hero); }, "", "100 100 20"},
        {PassiveEquipKillBuff, "[5,100]", buffs, kills<1, 5>, "", "0 0 1"},
        {PassiveEquipKillEliteBuff, "[1,100]", buffs, kills<1, 5>, "", "0 0 0"},
        {PassiveJishuZhuiSha, "[5,100]", buffs, kills<1, 4>, "", "0 0 0"},
        // Triggered by learning skills: 50 is a passive skill that heals, 51 an active one.
        {PassiveLvUpAttackAction, "[2,0.1]", attack, gains<50>, "", "100 110 110"},
        {PassiveRestoreHpAddWoundMult, "[-0.25]", damageReduction, gains<50>, "", "0 0 0.25"},
        {PassiveSkillAddAttack, "[0.1]", attack, gains<51>, "[0.25]", "100 100 110 125"},
        {PassiveSkillChangeAttackUpBuff, "[100]", buffs, gains<51>, "", "0 0 1"},
        {PassiveEquipAddSkillAddAttack, "[0.1]", attack, gains<51>, "", "100 100 110"},
        {PassiveEquipAddSkillRevoerHp, "[1,100,0.1]", attack, gains<50>, "", "100 100 110"},
        // Triggered by actions of the hero and by events.
        {PassiveQiongHuaHanJing, "[9,1,53]", casts, usesIce, "", "0 0 1"},
        {PassiveDongSuiBingHan, "[9,2,53]", casts, [](Hero& hero) { for (int i = 0; i < 5; ++i) usesIce(hero); }, "", "0 0 1"},
        {PassiveLanDun, "[100,3]", buffs, waits<2>, "", "0 0 0"},
        {PassiveLanDun, "[100,3]", buffs, waits<3>, "", "0 0 1"},
        {PassiveEquipMapEventBuff, "[100]", buffs, meetsEvent, "", "0 0 1"},
        {PassiveEquipBaoShang, "[2,100]", buffs, hitsElite<2>, "", "0 0 1"},
        {PassiveEquipHurtEliteBossBuff, "[3,9,100]", buffs, hitsElite<2>, "", "0 0 0"},
        {PassiveEquipHurtEliteBossBuff, "[3,9,100]", buffs, hitsElite<3>, "", "0 0 1"},
        // Bonuses with a penalty. Hit points above a lowered maximum are lost.
        {PassiveUpAttackHpLow, "[0.25,-0.625]", attack, health<1000>, "[0.5,-0.75]", "100 125 125 150"},
        {PassiveUpAttackHpLow, "[0.25,-0.625]", hp, health<1000>, "[0.5,-0.75]", "500 375 375 250"},
        {PassiveCritHarmHpLow, "[0.5,-0.1]", critHarm, health<1000>, "[1,-0.2]", "1 1.5 1.5 2"},
        {PassiveLowCdHpLow, "[0.25,-0.125]", maxHealth, health<1000>, "[0.5,-2]", "1000 875 875 1"},
        {PassiveQiRepaireCanotHurt, "[-0.5]", qiSpeed, isHit<1>, "[-0.25]", "1 0.5 0.5 0.75"},
        // Applied once when learned, or used by other parts of the battle.
        {PassiveHitHpAddBuff, "[0.2,100]", hp, nullptr, "[0.1,100]", "500 300 200"},
        {PassiveHitHpAddBuff, "[0.9,0]", hp, nullptr, "", "500 1"},
        {PassiveRecoverHpHot, "[100]", buffs, nullptr, "", "0 1"},
        {PassiveEquipResistDeathHit, "[1,0.25]", hp, isHit<9999>, "", "500 500 250"},
        {PassiveJianXingTongMing, "[0.5]", school<Sword>, nullptr, "", "1 1.5"},
        {PassiveRecoverMult, "[0.5]", hp, [](Hero& hero) { hero.AddHp(100); }, "", "500 500 650"},
        {PassiveNingJianWeiXin, "[30,7]", number<&Hero::mNingJianBulletId>, nullptr, "", "0 7"},
        {PassiveWuQuZhenYan, "[5,8]", number<&Hero::mWuQuExtraBuffId>, nullptr, "", "0 8"},
        {PassiveWenQuZhenYan, "[6,9]", number<&Hero::mWenQuZhenYanBuffId>, nullptr, "", "0 6"},
        // Triggered by damage to the hero.
        {PassiveHurtHuDunAction, "[100,9]", buffs, isHit<1>, "", "0 0 1"},
        {PassiveTenPercentNoHurt, "[0.25,100]", hp, isHit<400>, "", "500 500 500"},
    };
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"elite", 1}});
    battle.row<MonsterConfig>({{"id", 4}, {"modelId", 2}, {"hp", 1000}, {"pot", 1}});
    battle.row<BuffConfig>({{"id", 100}, {"type", EBuffType::Buff_Forbid_RecoverQi}, {"time", 9}});
    battle.row<SkillConfig>({{"id", 50}, {"passive", 1}, {"skillpool", 1}});
    battle.row<PassiveSkillConfig>({{"id", 50}, {"type", PassiveRestoreHp}, {"attrvalue", "[0]"}});
    for (const int id : {51, 52, 53}) battle.row<SkillConfig>({{"id", id}});
    battle.row<PositiveSkillConfig>({{"id", 51}, {"type", EHeroSkillType::XuanLongZhua}, {"cd", 9}});
    battle.row<PositiveSkillConfig>({{"id", 52}, {"type", EHeroSkillType::ZhuXieLeiFa}, {"cd", 9}});
    battle.row<PositiveSkillConfig>({{"id", 53}, {"type", EHeroSkillType::DongSuiBingHan}, {"cd", 9}});
    battle.row<BulletConfig>({{"id", 100}, {"type", EBulletType::Round}});
    for (int id = 100; const PassiveCase& test : all) {
        BulletMgr::GetInstance().Release();
        Hero& hero = battle.hero();
        hero.mData->mHp = 500;
        hero.mHeroData->mBaseQiHp = hero.mHeroData->mMaxQiHp = hero.mHeroData->mQiHp = 100;
        std::ostringstream actual;
        actual << test.probe(hero);
        learnPassive(++id, test.type, test.values);
        actual << ' ' << test.probe(hero);
        if (test.event) {
            test.event(hero);
            actual << ' ' << test.probe(hero);
        }
        if (*test.higherLevel) {
            learnPassive(++id, test.type, test.higherLevel, true);
            actual << ' ' << test.probe(hero);
        }
        EXPECT_EQ(actual.str(), test.expected) << "passive skill " << typeId(test.type);
    }
}

/// Each case hits a monster with 1000 hit points several times, for 100 damage each.
TEST_F(BattleTest, PassiveSkillsReactToHits) {
    struct Case {
        EPassiveSkillType type;
        const char* values;
        int monster, hits, damage;
        size_t buffs;
    };
    const Case all[] = {
        {PassiveRatioKillElite, "[100]", 3, 1, 100, 0},       {PassiveRatioKillElite, "[100]", 2, 1, 100, 0},
        {PassiveFivePercentKillBoss, "[0.25]", 2, 7, 700, 0}, {PassiveFivePercentKillBoss, "[0.25]", 2, 8, 1000, 0},
        {PassiveEquipHurtEliteBossExtraHurt, "[0.25]", 2, 1, 350, 0},
        {PassiveEquipHurtEliteBossExtraHurt, "[0.25]", 2, 2, 450, 0},
        {PassiveEquipHurtEliteBossExtraHurt, "[0.25]", 1, 1, 100, 0},
        {PassiveDianXiaLeiJing, "[100,100]", 1, 1, 100, 1},   {PassiveChiGuShuangHan, "[100,100]", 1, 1, 100, 1},
        {PassiveDianXiaLeiJing, "[0,100]", 1, 1, 100, 0},     {PassiveTianShengPoDan, "[100,101,100]", 1, 1, 100, 1},
        {PassiveEquipEliteBossHitMult, "[0.5]", 3, 1, 150, 0},
    };
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"elite", 1}});
    battle.row<BuffConfig>({{"id", 100}, {"type", EBuffType::BuffSpeedMult}, {"time", 9}});
    battle.row<BuffConfig>({{"id", 101}, {"type", EBuffType::Buff_MaBi}, {"time", 9}});
    for (int id = 100; const Case& test : all) {
        battle.hero();
        learnPassive(++id, test.type, test.values);
        LogicMonster& monster = battle.monster(test.monster, {5, 0, 0});
        for (int i = 0; i < test.hits; ++i) {
            int32_t damage = 100;
            monster.HandleHited(damage, 7, EAttackType::Ice, DamageNumber::Hit);
        }
        EXPECT_EQ(damageTaken(monster), test.damage) << "passive skill " << typeId(test.type);
        EXPECT_EQ(monster.Die(), test.damage == 1000 || (test.type == PassiveRatioKillElite && test.monster == 3));
        EXPECT_EQ(monster.mBuffLst.size(), test.buffs) << "passive skill " << typeId(test.type);
        for (const BuffBase* buff : monster.mBuffLst) EXPECT_EQ(buff->mSkillId, test.type == PassiveChiGuShuangHan ? 7 : 0);
    }
}
