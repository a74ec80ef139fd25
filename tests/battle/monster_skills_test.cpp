#include "battle/battle_test.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/strike.h"

/// Monster 3 is a boss that can do one thing, monster 4 one that dies with who called it.
class MonsterSkillsTest : public BattleTest {
   protected:
    MonsterSkillsTest() {
        arena.row<MonsterConfig>({{"id", "3"}, {"modelId", "3"}, {"hp", "1000"}, {"boss", "1"}, {"skills", "[1]"}, {"atk", "10"}});
        arena.unit(4, "LogicSummonRvoMonster", "MonsterRender", "Monster");
        arena.unit(5, "LogicTuTengMonster", "MonsterRender", "Monster");
        arena.row<MonsterConfig>({{"id", "4"}, {"modelId", "4"}, {"hp", "1000"}, {"radius", "0.4"}});
        arena.row<MonsterConfig>({{"id", "5"}, {"modelId", "5"}, {"hp", "1000"}, {"skills", "[2]"}, {"atk", "10"}});
        arena.row<BulletConfig>({{"id", "1"}, {"type", "0"}, {"damagemult", "1"}, {"w", "1"}, {"h", "20"}});
    }
    void skill(std::initializer_list<std::pair<const char*, std::string>> cells) { arena.row<MonsterSkillConfig>(cells); }
};

TEST_F(MonsterSkillsTest, BeamsSweepOnAndTotemsCanBeTurned) {
    const LogicHero& hero = arena.hero();
    skill({{"id", "1"}, {"type", "11"}, {"delay", "0.25"}, {"time", "2.95"}, {"interval", "0.5"}, {"angle", "90"}, {"bullet", "[1]"}});
    LogicMonster& boss = arena.monster(3, {8, 0, 0});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    frames(30, 0.1f);
    EXPECT_EQ(lost(hero), 10);  // the first shot, then it turns away from him
    EXPECT_TRUE(boss.mSkillLst.empty());

    skill({{"id", "2"}, {"type", "23"}, {"time", "3"}, {"interval", "0.55"}, {"bullet", "[1]"}});
    const LogicMonster& other = arena.monster(2, {-3, 0, 0});
    auto& totem = dynamic_cast<LogicTuTengMonster&>(arena.monster(5, {4, 0, 0}));
    frames(1, 0.1f);
    totem.CreateSkill(0);
    frames(8, 0.1f);
    EXPECT_EQ(lost(hero), 30);
    EXPECT_EQ(lost(other), 0);
    int32_t hurt = 2000;
    totem.HandleHited(hurt, 0, EAttackType::Common, 1);
    EXPECT_FALSE(totem.Die());
    frames(15, 0.1f);
    EXPECT_EQ(lost(hero), 30);
    EXPECT_EQ(lost(other), 20);  // it stays, and fires for the hero
}

TEST_F(MonsterSkillsTest, CrossedBeamsRoamOnWhenTheirCastIsOver) {
    arena.hero();
    skill({{"id", "1"}, {"type", "40"}, {"delay", "0.15"}, {"time", "1"}, {"moveSpeed", "1"}, {"bullet", "[2]"}});
    arena.row<BulletConfig>({{"id", "2"}, {"type", "49"}, {"damagemult", "1"}, {"time", "1.95"}, {"w", "0.5"}, {"h", "30"}, {"anglespeed", "360"},
                             {"interval", "0.1"}});
    LogicMonster& boss = arena.monster(3, {4, 0, 0});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    EXPECT_EQ(watch(25, bullets), "0222222222222222222200000");
    EXPECT_GT(lost(*UnitMgr::GetInstance().mMajor), 20);

    boss.mSkillDataLst[0].mCdTime = 0;
    boss.CreateSkill(0);
    frames(5, 0.1f);
    EXPECT_EQ(bullets(), 2);
    int32_t hurt = 2000;
    boss.HandleHited(hurt, 0, EAttackType::Common, 1);
    frames(1, 0.1f);
    EXPECT_EQ(bullets(), 0);  // they end with their monster
}

TEST_F(MonsterSkillsTest, WildWeaponsTurnBackBeforeWalls) {
    for (const Vec3 side : {Vec3{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}}) {
        SceneObject& wall = SceneObject::create("wall");
        wall.layer = "Rock";
        wall.transform().setPosition(side * 12);
        BoxCollider& box = wall.add<BoxCollider>();
        box.size = {side.x != 0 ? 1.0f : 24, 4, side.z != 0 ? 1.0f : 24};
        box.moved();
    }
    frames(1);
    Roaming way{somewhere()};
    Vec3 pos;
    float reached = 0;
    for (int i = 0; i < 3000; ++i) {
        pos = way.step(pos, 2, 0.5f, 0.02f);
        reached = std::max({reached, std::abs(pos.x), std::abs(pos.z)});
    }
    EXPECT_GT(reached, 8);
    EXPECT_LT(reached, 11.5f);

    arena.hero();
    skill({{"id", "1"}, {"type", "50"}, {"count", "2"}, {"radius", "2"}, {"interval", "0.55"}, {"times", "3"}, {"bullet", "[2]"}});
    arena.row<BulletConfig>({{"id", "2"}, {"type", "517"}, {"damagemult", "1"}, {"time", "0.75"}, {"speed", "6"}, {"triggerbullet", "3"}});
    arena.row<BulletConfig>({{"id", "3"}, {"type", "3"}, {"time", "0.15"}});
    LogicMonster& boss = arena.monster(3, {4, 0, 0});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    EXPECT_EQ(watch(9, bullets), "882222860");  // each throws three at once, and again before it ends
}

TEST_F(MonsterSkillsTest, RingsLieWhereTheHeroWas) {
    LogicHero& hero = arena.hero();
    skill({{"id", "1"}, {"type", "17"}, {"delay", "0.25"}, {"time", "0.95"}, {"bullet", "[2]"}});
    arena.model(13, R"({"name": "seal", "components": [{"class": "BulletMoveRender"}, {"class": "SphereCollider",
        "fields": {"radius": 1, "touches": ["Hero"]}}]})");
    arena.row<BulletConfig>({{"id", "2"}, {"type", "507"}, {"damagemult", "1"}, {"modelId", "13"}});
    LogicMonster& boss = arena.monster(3, {8, 0, 0});
    frames(1, 0.1f);
    boss.CreateSkill(0);
    hero.SetPos({0, 0, 5});
    EXPECT_EQ(watch(12, bullets), "001111111000");
    EXPECT_EQ(lost(hero), 0);
    boss.mSkillDataLst[0].mCdTime = 0;
    boss.CreateSkill(0);
    frames(6, 0.1f);
    EXPECT_EQ(lost(hero), 10);  // once, as long as he stays
}

TEST_F(MonsterSkillsTest, WhoWasCalledDiesWithItsCaller) {
    arena.hero();
    skill({{"id", "1"}, {"type", "38"}, {"time", "1"}, {"interval", "0.75"}, {"times", "3"}, {"radius", "5"}, {"monsterId", "4"}});
    LogicMonster& boss = arena.monster(3, {8, 0, 0});
    MapMgr::GetInstance().mBossCenterPos = {20, 0, 0};
    const auto& all = UnitMgr::GetInstance().mMonsterLst;
    frames(1, 0.1f);
    boss.CreateSkill(0);
    EXPECT_EQ(watch(11, [&] { return all.size(); }), "44444444777");
    EXPECT_NEAR(length(all.back()->Pos() - Vec3{20, 0, 0}), 5, 1);
    int32_t hurt = 2000;
    boss.HandleHited(hurt, 0, EAttackType::Common, 1);
    frames(2, 0.1f);
    EXPECT_TRUE(std::ranges::all_of(all, &LogicMonster::Die));
}
