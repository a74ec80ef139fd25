#include "battle/battle_test.h"

TEST_F(BattleTest, CountersKeepWhatIsAboveTheirGoal) {
    LogicHero& hero = arena.hero();
    learn("1", "5005", "[5,0.25,0.5]");
    const auto kill = [&](int count) {
        while (count-- > 0) UnitMgr::GetInstance().RemoveMonster(arena.monster(1, {3, 0, 0}), 0, EAttackType::Common);
        return hero.mData->GetAttackTypeMult(EAttackType::Sword);
    };
    EXPECT_EQ(kill(12), 1.5f);
    EXPECT_EQ(kill(10), 1.5f);  // it grows no further

    // Hits on elites count while it cools down, and the next one after that brings the cast.
    arena.row<PositiveSkillConfig>({{"id", "9"}, {"type", "49"}, {"delay", "0.15"}, {"bullets", "[9]"}});
    arena.row<BulletConfig>({{"id", "9"}, {"type", "12"}, {"damagemult", "2"}, {"radius", "1"}, {"skill", "9"}});
    learn("2", "101", "[3,1.05,9,0]");
    LogicMonster& boss = arena.monster(2, {5, 0, 0});
    const auto hit = [&] {
        int32_t hurt = 1;
        boss.HandleHited(hurt, 0, EAttackType::Common, 1);
    };
    for (int i = 0; i < 4; ++i) hit();
    frames(11, 0.1f);
    EXPECT_TRUE(hero.mSkillLst.empty());
    hit();
    frames(4, 0.1f);
    EXPECT_EQ(lost(boss), 5 + 200);
}

TEST_F(BattleTest, SkillsCallOthers) {
    LogicHero& hero = arena.hero();
    LogicMonster& monster = arena.monster(1, {1, 0, 0});
    for (const char* id : {"1", "2"}) arena.row<SkillConfig>({{"id", id}});
    arena.row<PositiveSkillConfig>({{"id", "1"}, {"type", "30"}, {"cd", "1"}});
    arena.row<PositiveSkillConfig>({{"id", "2"}, {"type", "36"}, {"cd", "100"}});
    arena.row<PositiveSkillConfig>({{"id", "3"}, {"type", "42"}, {"time", "0.5"}, {"interval", "1"}, {"radius", "3"}, {"buff", "1"}});
    arena.row<BuffConfig>({{"id", "1"}, {"type", "6"}, {"time", "9"}});
    for (const int32_t id : {1, 2}) hero.AddSkill(id);
    learn("10", "6005", "[100,100]");
    learn("11", "6002", "[0,4,3]");
    frames(11, 0.1f);
    EXPECT_GT(hero.GetSkill(2)->mCdTime, 99.8f);  // both were used just now
    frames(4, 0.1f);
    EXPECT_LT(hero.GetSkill(2)->mCdTime, 99.7f);
    frames(3, 0.1f);
    EXPECT_GT(hero.GetSkill(2)->mCdTime, 99.7f);  // the claw woke the tooth
    EXPECT_TRUE(monster.mBuffLst.empty());
    frames(5, 0.1f);
    EXPECT_EQ(monster.mBuffLst.size(), 1);  // the fourth cast of ice brought the frost
}
