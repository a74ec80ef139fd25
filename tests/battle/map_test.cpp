#include "battle/battle_test.h"

/// Each prop does one thing, under a number of its own.
class MapTest : public BattleTest {
   protected:
    MapTest() {
        arena.model(20, R"({"name": "heart", "components": [{"class": "PrefabNode"}]})");
        prop("1", PoolEnum::MapRecoverHpProp, {{"expNum", "200"}});
        prop("2", PoolEnum::MapBuffProp, {{"buffId", "1"}, {"time", "0.95"}});
        prop("3", PoolEnum::MapItemProp, {});
        prop("4", PoolEnum::MapLunPanProp, {{"value", "[50,3,3]"}});
        arena.row<BuffConfig>({{"id", "1"}, {"type", "6"}, {"time", "9"}, {"propertyvalue", "0.5"}});
        arena.unit(4, "LogicDiaoLuoMonster", "MonsterRender", "Monster");
        arena.unit(5, "LogicTuTengMonster", "MonsterRender", "Monster");
        arena.row<MonsterConfig>({{"id", "4"}, {"modelId", "4"}, {"hp", "1000"}, {"radius", "0.4"}, {"propid", "[3,3]"}});
        arena.row<MonsterConfig>({{"id", "5"}, {"modelId", "5"}, {"hp", "1000"}, {"skills", "[1,2]"}});
    }
    void prop(const char* id, PoolEnum kind, std::initializer_list<std::pair<const char*, std::string>> more) {
        auto map = std::make_shared<ValueMap>(ValueMap{{"id", id}, {"poolType", std::to_string(int(kind))}, {"modelId", "20"}, {"pickedRange", "3"}});
        for (const auto& [column, cell] : more) (*map)[column] = cell;
        MapPropConfig::GetInstance().InitData({map});
    }
    ~MapTest() override { MapPropConfig::GetInstance().Clear(); }
    size_t lying() const { return MapMgr::GetInstance().items().size(); }
    GameMgr& game = GameMgr::GetInstance();
    UnitMgr& units = UnitMgr::GetInstance();
};

TEST_F(MapTest, PropsComeWhenTheHeroIsNearOrByThemselves) {
    LogicHero& hero = arena.hero();
    hero.mData->SetHP(500);
    MapMgr& map = MapMgr::GetInstance();
    for (const int32_t id : {1, 2, 4}) map.addProps({1, 0, 0}, id, false);
    for (const int32_t id : {1, 2, 3, 4}) map.addProps({30, 0, 0}, id, false);
    EXPECT_EQ(watch(14, [&] { return lying(); }), "77744444433222");
    EXPECT_EQ(hero.mData->HP(), 700);
    EXPECT_EQ(hero.mData->Attack(), 150);
    EXPECT_EQ(game.mPickDataDict, (OrderedMap<int32_t, int32_t>{{4, 1}, {1, 1}, {3, 1}}));
    hero.SetPos({30, 0, 0});
    frames(6, 0.1f);
    EXPECT_EQ(lying(), 0);
    EXPECT_EQ(hero.mData->HP(), 900);
}

TEST_F(MapTest, GoalsAgainstTheClockAreRewarded) {
    const LogicHero& hero = arena.hero();
    units.mMajor->mData->SetHP(500);
    arena.row<MapEventConfig>({{"id", "1"}, {"type", "11"}, {"time", "10"}, {"targets", "[2.9]"}, {"rewards", R"([{"id":1}])"},
                                {"progressdesc", "{0} s, {1} of {2}"}});
    const MapEvent& event = *units.AddMapEvent(1);
    ++units.mKillCount;
    frames(12, 0.1f);
    EXPECT_EQ(event.GetTaskProgress(), "9 s, 1 of 2");
    ++units.mKillCount;
    frames(10, 0.1f);
    EXPECT_TRUE(units.mEventLst.empty());
    EXPECT_EQ(game.mMapEventLst[1], 1);
    EXPECT_EQ(hero.mData->HP(), 700);
}

TEST_F(MapTest, LootMonstersSpillAndTotemsChange) {
    arena.hero();
    arena.row<MapEventConfig>({{"id", "1"}, {"type", "6"}, {"time", "1.05"}, {"monsterid", "4"}, {"radius", "5"}});
    const auto hit = [](int32_t hurt) { UnitMgr::GetInstance().mMonsterLst[0]->HandleHited(hurt, 0, EAttackType::Common, 1); };
    units.AddMapEvent(1);
    hit(100);
    hit(100);
    EXPECT_EQ(lying(), 4);
    frames(12, 0.1f);
    EXPECT_TRUE(units.mEventLst.empty());
    EXPECT_EQ(game.mMapEventLst.size(), 0);  // its time was over
    units.RemoveEventMonster(*units.mMonsterLst[0]);
    units.AddMapEvent(1);
    hit(1000);
    frames(1, 0.1f);
    EXPECT_EQ(game.mMapEventLst[1], 1);
    EXPECT_TRUE(units.mMonsterLst.empty());

    for (const char* id : {"1", "2"}) arena.row<MonsterSkillConfig>({{"id", id}, {"type", "22"}});
    arena.row<MapEventConfig>({{"id", "2"}, {"type", "5"}, {"time", "1"}, {"monsterid", "5"}, {"radius", "5"}});
    units.AddMapEvent(2);
    const LogicMonster& totem = *units.mMonsterLst[0];
    EXPECT_EQ(totem.mSkillLst[0].mSkillIndex, 0);
    hit(2000);
    frames(1, 0.01f);
    EXPECT_EQ(totem.mSkillLst[0].mSkillIndex, 1);
    frames(10, 0.1f);
    EXPECT_TRUE(units.mMonsterLst.empty());
}
