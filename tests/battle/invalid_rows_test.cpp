// Rows with missing references and absurd numbers.
#include "battle/ai/tree.h"
#include "battle/battle_test.h"
#include "battle/bullets/ice_bullets.h"
#include "battle/units/area_query.h"

using testing::ElementsAre;
using testing::HasSubstr;

TEST_F(BattleTest, MissingRowsAreLoggedAndSkipped) {
    LogicHero& hero = battle.hero();
    battle.row<BulletConfig>({{"id", 1}, {"type", 9999}});
    battle.row<BuffConfig>({{"id", 1}, {"type", 9998}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::LongTimeRound}, {"time", 1}, {"damagemult", 1}, {"radius", 1},
                              {"effectId", 5}, {"hiteffect", 5}});
    battle.row<MonsterConfig>({{"id", 7}, {"modelId", 703}, {"hp", 1}});
    battle.row<MonsterConfig>({{"id", 8}, {"modelId", 2}, {"hp", 1000}, {"radius", 0.4}, {"ai", 704}, {"skills", "[705]"}});
    battle.row<BulletConfig>({{"id", 3}, {"type", EBulletType::BulletInfiniteArrow}, {"modelId", 10}, {"time", 9}});
    battle.row<MonsterConfig>({{"id", 10}, {"modelId", 10}, {"hp", 1}});
    battle.row<MonsterConfig>({{"id", 11}, {"modelId", 1}, {"hp", 1}});
    static const TreeDefinition broken(1706, "BTSequence \"root\"\n  BTNap \"here\"");
    battle.row<MonsterConfig>({{"id", 9}, {"modelId", 2}, {"hp", 1000}, {"radius", 0.4}, {"ai", 1706}});

    const std::pair<std::function<bool()>, const char*> cases[] = {
        {[&] { return !fire(shot(), 700, {}); }, "there is no BulletConfig 700"},
        {[&] { return !fire(shot(), 1, {}); }, "there is no class for bullets of type 9999"},
        {[&] { return fire(shot(), 3, {}) != nullptr; }, "there is no `BulletNode` in model 10"},
        {[&] { return !hero.AddBuff(701); }, "there is no BuffConfig 701"},
        {[&] { return !hero.AddBuff(1); }, "there is no class for buffs of type 9998"},
        {[&] { return !spawnEffect(702, {}); }, "there is no EffectConfig 702"},
        {[&] { return !UnitMgr::GetInstance().AddMonster(7, {}); }, "id=703"},
        {[&] { return !UnitMgr::GetInstance().AddMonster(10, {}); }, "there is no unit in model 10"},
        {[&] { return !UnitMgr::GetInstance().AddMonster(11, {}); }, "there is no unit of the expected type in model 1"},
        {[&] { return UnitMgr::GetInstance().AddMonster(8, {1, 0, 0}) != nullptr; }, "there is no tree 704"},
        {[&] { return UnitMgr::GetInstance().AddMonster(9, {1, 0, 0}) != nullptr; },
         R"(tree 1706: BTSequence "root": BTNap "here": there is no node "BTNap")"},
    };
    for (const auto& [request, line] : cases) {
        problems.clear();
        EXPECT_TRUE(request()) << line;
        ASSERT_FALSE(problems.empty()) << line;
        EXPECT_THAT(problems.front(), HasSubstr(line));
        const size_t count = problems.size();
        request();
        EXPECT_EQ(problems.size(), count) << "must not be logged in every frame: " << line;
    }

    const LogicMonster& monster = battle.monster(1, {0, 0, 1});
    fire(shot(), 2, {});  // its effect rows are missing, but it still hits
    frames(2);
    EXPECT_GT(damageTaken(monster), 0);
}

/// An invalid list of monsters spawns nothing, but the battle starts.
TEST_F(BattleTest, InvalidMonsterListsAreLogged) {
    int32_t id = 0;
    for (const char* lists : {"[1,2]", "[[1", "[[{}]]", "7"}) {
        battle.row<MapConfig>({{"id", ++id}, {"normalmonsters", lists}});
        problems.clear();
        UnitMgr::GetInstance().mSpawner.initMapData(MapConfig::GetInstance().GetConfigItem(id));
        EXPECT_THAT(problems, ElementsAre(HasSubstr(lists)));
    }
}

/// The id 0 in a cell means none.
TEST_F(BattleTest, RowIdZeroIsIgnored) {
    battle.hero();
    problems.clear();
    spawnEffect(0, {});
    battle.row<EffectConfig>({{"id", 1}});
    spawnEffect(1, {});
    UnitMgr::GetInstance().mMajor->AddBuff(0);
    EXPECT_THAT(problems, ElementsAre());
}

/// Numbers that no battle needs neither overflow nor move a unit out of the world.
TEST_F(BattleTest, AbsurdNumbersStayInBounds) {
    LogicHero& hero = battle.hero();
    // A bonus on top of the largest attack.
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::LongTimeRound}, {"time", 9}, {"radius", 1}});
    LogicMonster& monster = battle.monster(2, {5, 0, 0});
    auto* const shard = fire<Bullet_HanYingBingXian>(shot(std::numeric_limits<int32_t>::max()), 1, {});
    shard->mBoomAddAttack = 1;
    shard->ApplyBullet(monster);

    hero.SetPos({1e30f, 0, 0});
    EXPECT_EQ(hero.Pos(), Vec3());
    EXPECT_EQ(UnitMgr::GetInstance().AddMonster(1, {1e30f, 0, 0}), nullptr);
}
