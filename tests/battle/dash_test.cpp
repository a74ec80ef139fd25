#include "battle/battle_test.h"
#include "platform/scripts/script.h"

/// A hero of each school, who dashes 5 m in half a second in the direction of the last movement.
class DashTest : public BattleTest {
   protected:
    DashTest() {
        for (const char* school : {"2", "3", "4"})
            battle.row<HeroConfig>({{"id", school}, {"modelId", 1}, {"schtype", school}, {"dashSkill", 9}});
        battle.row<PositiveSkillConfig>({{"id", 9}, {"type", EHeroSkillType::Dash}, {"cd", 3}, {"time", 0.45},
                                         {"radius", 10}, {"bullets", "[1]"}});
        battle.row<SkillConfig>({{"id", 9}});
        battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::MoveLine}, {"damagemult", 1}, {"time", 5},
                                  {"speed", 1}});
        battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::Round}, {"damagemult", 1}, {"radius", 3}});
        battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAttackMult}, {"time", 1}, {"propertyvalue", 1}});
    }
    LogicHero& begin(int32_t school) {
        LogicHero& hero = battle.hero(1000, school);
        hero.OpMove(1, 0);
        hero.OpStop();
        return hero;
    }
};

TEST_F(DashTest, ChargesRecoverOneByOne) {
    LogicHero& hero = begin(2);
    upgrade(9, {{ESkillAttrType::DashTimes, 1}, {ESkillAttrType::SkillCd, 2}, {ESkillAttrType::Wound, 0.5f},
                {ESkillAttrType::DashAttackUp, 1}});
    frames(35, 0.1f);  // an additional charge starts empty and recovers after the normal cooldown
    hero.UseDashSkill();
    hero.UseDashSkill();  // ignored: a dash is already running
    EXPECT_EQ(hero.mData->Attack(), 200);
    frames(2, 0.1f);
    EXPECT_NEAR(hero.Pos().x, 2, 0.01f);
    hero.OpMove(0, 1);  // the direction is fixed during a dash
    int32_t damage = 7;
    hero.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    EXPECT_EQ(damageTaken(hero), 4);
    frames(4, 0.1f);
    EXPECT_NEAR(hero.Pos().x, 5, 0.01f);
    EXPECT_FALSE(hero.mInDash);
    std::string dashes;
    for (int i = 0; i < 6; ++i) {
        hero.UseDashSkill();
        dashes += hero.mInDash ? 'x' : '-';
        frames(8, 0.1f);
    }
    EXPECT_EQ(dashes, "x-x--x");  // both charges, then one every two seconds
}

TEST_F(DashTest, SwordDashCutsCooldownsAndIceDashLeavesFrost) {
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::FeiJianShu}, {"cd", 10}});
    battle.row<PositiveSkillConfig>({{"id", 2}, {"type", EHeroSkillType::HanYingBingXian}, {"cd", 10}});
    battle.row<PositiveSkillConfig>({{"id", 3}, {"type", EHeroSkillType::ShuangHuaJing}, {"time", 1},
                                     {"interval", 0.5}, {"radius", 2}});
    for (const char* id : {"1", "2"}) battle.row<SkillConfig>({{"id", id}});
    const auto dashed = [&](int32_t school, int steps) {
        LogicHero& hero = begin(school);
        for (int32_t id : {1, 2}) hero.AddSkill(id);
        upgrade(9, {{ESkillAttrType::SwordSkillCd, -4}, {ESkillAttrType::ShuangHuaJing, 3}, {ESkillAttrType::DashBingCd, 1},
                    {ESkillAttrType::DashIceSkillCd, 0.5f}});
        hero.mSkillCdTime = 100;
        for (const auto& slot : hero.mSkillDataLst) slot->mCdTime = 10;
        hero.UseDashSkill();
        frames(steps, 0.1f);
        return std::array{std::round(hero.mSkillDataLst[0]->mCdTime), std::round(hero.mSkillDataLst[1]->mCdTime)};
    };
    EXPECT_EQ(dashed(2, 6), (std::array{5.0f, 9.0f}));
    EXPECT_EQ(dashed(4, 16), (std::array{8.0f, 4.0f}));
    EXPECT_EQ(UnitMgr::GetInstance().mMajor->mData->Attack(), 200);  // the buff for standing in the frost
}

TEST_F(DashTest, ThunderDashHitsAlongItsPath) {
    LogicHero& hero = begin(3);
    LogicMonster& monster = battle.monster(2, {2, 0, 0});
    upgrade(9, {{ESkillAttrType::HuaLeiJi, 0.5f}, {ESkillAttrType::DashLuoLei, 2}, {ESkillAttrType::DashLuoLeiInterval, 0.2f}});
    frames(1, 0.1f);
    hero.UseDashSkill();
    EXPECT_EQ(bullets(), 1);  // the ball that starts with the dash
    frames(6, 0.1f);
    EXPECT_EQ(damageTaken(monster), 4 * 150);  // three lightning strikes along the path, one at the end
}

/// A script starts a dash and ends it early.
TEST_F(DashTest, InterruptedSwordDashKeepsItsBonus) {
    battle.row<PositiveSkillConfig>({{"id", 1}, {"type", EHeroSkillType::FeiJianShu}, {"cd", 10}});
    battle.row<SkillConfig>({{"id", 1}});
    LogicHero& hero = begin(2);
    hero.AddSkill(1);
    upgrade(9, {{ESkillAttrType::SwordSkillCd, -4}, {ESkillAttrType::SwordAttackUpBuff, 1}});
    hero.mSkillDataLst[0]->mCdTime = 10;
    ScriptEngine().run("local dash = UnitMgr.GetInstance.Major.mDashSkill dash:CreateSkill():Release()", "dash.lua");
    EXPECT_EQ(hero.mSkillDataLst[0]->mCdTime, 6);
    EXPECT_EQ(hero.mData->Attack(), 200);
    EXPECT_FALSE(hero.mInDash || hero.mDashSkill->CheckCanUse());  // the dash used its charge
}
