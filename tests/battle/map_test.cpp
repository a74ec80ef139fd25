#include "battle/battle_test.h"
#include "battle/map/scene_grass.h"
#include "battle/map_events/task_event.h"
#include "foundation/notify_mgr.h"
#include "platform/scene/template.h"
#include "platform/scripts/script.h"

/// Tests of pickups and map events. Each type of pickup has a row, 1 to 8.
class MapTest : public BattleTest {
   protected:
    MapTest() {
        battle.model(20, R"({"name": "heart", "components": [{"class": "PropAnimItem"}]})");
        prop(1, PoolEnum::MapRecoverHpProp, {{"expNum", 200}});
        prop(2, PoolEnum::MapBuffProp, {{"buffId", 1}, {"time", 0.95}});
        prop(3, PoolEnum::MapItemProp, {});
        prop(4, PoolEnum::MapLunPanProp, {{"value", "[50,3,3]"}});
        prop(5, PoolEnum::MapExpProp, {{"expNum", 3}});
        prop(6, PoolEnum::MapGoldProp, {{"expNum", 7}});
        prop(7, PoolEnum::MapCollectExpProp, {});
        prop(8, PoolEnum::MapTaskProp, {{"effectId", 8}});
        battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAttackMult}, {"time", 9},
                                {"propertyvalue", 0.5}});
        battle.unit(4, "LogicDiaoLuoMonster", "MonsterRender", "Monster");
        battle.unit(5, "LogicTuTengMonster", "MonsterRender", "Monster");
        battle.row<MonsterConfig>({{"id", 4}, {"modelId", 4}, {"hp", 1000}, {"radius", 0.4}, {"propid", "[3,3]"}});
        battle.row<MonsterConfig>({{"id", 5}, {"modelId", 5}, {"hp", 1000}, {"skills", "[1,2]"}});
        battle.model(21, R"({"name": "circle", "components": [
            {"class": "EffectChildItem", "fields": {"loop": true, "mChildLst": ["a", "b"]}}],
            "children": [{"name": "a"}, {"name": "b"}]})");
        battle.row<EffectConfig>({{"id", 8}, {"modelId", 21}});
    }
    MapEvent& event(const BattleFixture::Cells& cells) {
        battle.row<MapEventConfig>(cells);
        return *units.AddMapEvent(std::stoi(cells.begin()->second));
    }
    /// Returns the numbers of monsters after each frame of 0.1 s, joined without spaces.
    std::string monsterCounts(int steps) {
        return countPerFrame(steps, [&] { return units.mMonsterLst.size(); });
    }
    void prop(int32_t id, PoolEnum type, const BattleFixture::Cells& more) {
        battle.row<MapPropConfig>({{"id", id}, {"poolType", type}, {"modelId", 20}, {"pickedRange", 3}}, more);
    }
    size_t pickups() const { return MapMgr::GetInstance().items().size(); }
    GameMgr& game = GameMgr::GetInstance();
    UnitMgr& units = UnitMgr::GetInstance();
};

TEST_F(MapTest, PickupsAreCollectedInRangeOrAutomatically) {
    LogicHero& hero = battle.hero();
    hero.mData->SetHP(500);
    MapMgr& map = MapMgr::GetInstance();
    for (const int32_t id : {1, 2, 4}) map.addProps({1, 0, 0}, id, false);
    for (const int32_t id : {1, 2, 3, 4}) map.addProps({30, 0, 0}, id, false);
    EXPECT_EQ(countPerFrame(14, [&] { return pickups(); }), "77744444433222");
    EXPECT_EQ(hero.mData->HP(), 700);
    EXPECT_EQ(hero.mData->Attack(), 150);
    EXPECT_EQ(game.mPickDataDict, (OrderedMap<int32_t, int32_t>{{1, 1}, {4, 1}, {3, 1}}));
    hero.SetPos({30, 0, 0});
    frames(6, 0.1f);
    EXPECT_EQ(pickups(), 0);
    EXPECT_EQ(hero.mData->HP(), 900);
}

TEST_F(MapTest, TimedGoalsAreRewarded) {
    const LogicHero& hero = battle.hero();
    units.mMajor->mData->SetHP(500);
    battle.row<MapEventConfig>({{"id", 1}, {"type", EMapEventType::TimeKillEvent}, {"time", 10}, {"targets", "[2.9]"},
                                {"rewards", R"([{"id":1}])"}, {"progressdesc", "{0:00} s, {1} of {2:0.0}"}});
    const MapEvent& event = *units.AddMapEvent(1);
    ++units.mSpawner.mKillCount;
    frames(12, 0.1f);
    EXPECT_EQ(event.GetTaskProgress(), "09 s, 1 of 2.0");
    ++units.mSpawner.mKillCount;
    frames(18, 0.1f);  // the reward drops after 0.4 s; a hero who stands still searches for pickups every 1.1 s
    EXPECT_TRUE(units.mEventLst.empty());
    EXPECT_EQ(game.mMapEventLst[1], 1);
    EXPECT_EQ(hero.mData->HP(), 700);
}

TEST_F(MapTest, LootMonstersDropItemsAndTotemsSwitchSkills) {
    battle.hero();
    battle.row<MapEventConfig>({{"id", 1}, {"type", EMapEventType::DiaoLuoMonster}, {"time", 1.05},
                                {"monsterid", 4}, {"radius", 5}});
    const auto hit = [](int32_t damage) {
        UnitMgr::GetInstance().mMonsterLst[0]->HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
    };
    units.AddMapEvent(1);
    hit(100);
    hit(100);
    EXPECT_EQ(pickups(), 4);
    frames(12, 0.1f);
    EXPECT_TRUE(units.mEventLst.empty());
    EXPECT_EQ(game.mMapEventLst.size(), 0);  // failed: the time ran out
    units.RemoveEventMonster(*units.mMonsterLst[0]);
    units.AddMapEvent(1);
    hit(1000);
    frames(1, 0.1f);
    EXPECT_EQ(game.mMapEventLst[1], 1);
    EXPECT_TRUE(units.mMonsterLst.empty());

    for (const char* id : {"1", "2"})
        battle.row<MonsterSkillConfig>({{"id", id}, {"type", EMonsterSkillType::SkillHeroBuff}});
    battle.row<MapEventConfig>({{"id", 2}, {"type", EMapEventType::TuTeng}, {"time", 1}, {"monsterid", 5},
                                {"radius", 5}});
    units.AddMapEvent(2);
    const LogicMonster& totem = *units.mMonsterLst[0];
    EXPECT_EQ(totem.mSkillLst[0].mSkillIndex, 0);
    hit(2000);
    frames(1, 0.01f);
    EXPECT_EQ(totem.mSkillLst[0].mSkillIndex, 1);
    frames(10, 0.1f);
    EXPECT_TRUE(units.mMonsterLst.empty());
}

/// An experience magnet attracts only experience. A magnet buff attracts other pickups, too, but no gold.
TEST_F(MapTest, MagnetsAttractPickups) {
    const LogicHero& hero = battle.hero();
    hero.mHeroData->mNextExp = 100;
    MapMgr& map = MapMgr::GetInstance();
    for (const int32_t id : {5, 6, 1}) map.addProps({30, 0, 0}, id, false);
    map.addProps({1, 0, 0}, 7, false);
    EXPECT_EQ(countPerFrame(8, [&] { return pickups(); }), "44433222");
    EXPECT_EQ(hero.mHeroData->mExp, 3);
    EXPECT_NE(map.GetMapItem(map.items()[0].mUid), nullptr);
    map.CollectMapItems();
    EXPECT_EQ(map.GetMapItem(map.items()[0].mUid), nullptr);
    frames(4, 0.1f);
    EXPECT_EQ(pickups(), 1);
    EXPECT_EQ(game.mRelicNum, 0);
    units.mMajor->SetPos({30, 0, 0});
    frames(8, 0.1f);
    EXPECT_EQ(game.mRelicNum, 7);
}

/// A dropped pickup flies in an arc to its position. Without a flight time it lies there at once.
TEST_F(MapTest, DropsLandAtTheirPosition) {
    battle.model(22, R"({"name": "stone", "components": [{"class": "PropAnimItem", "fields": {"mMaxTime": 0}}]})");
    prop(9, PoolEnum::MapGoldProp, {{"modelId", 22}});
    MapMgr& map = MapMgr::GetInstance();
    for (const auto& [id, steps] : {std::pair(6, 11), std::pair(9, 0)}) {
        const auto& drop = dynamic_cast<MapProp&>(*map.addProps({30, 0, 20}, id, true));
        frames(steps, 0.1f);
        EXPECT_EQ(drop.mRender->transform().position(), drop.center) << id;
    }
}

/// Scripts that moved a solid object raise `BuildObstacles`: monsters walk where it was, and around it where it is now.
TEST_F(MapTest, ObstaclesFollowTheScene) {
    SceneObject& wall = Template::parse(R"({"components": [{"class": "ObstacleCollect"}, {"class": "BoxCollider",
        "fields": {"size": {"x": 1, "y": 2, "z": 40}}}]})", "wall.json")->instantiate();
    for (const auto& [wallX, endX] : {std::pair(3.0f, 2.1f), std::pair(6.0f, 5.1f)}) {
        wall.transform().setPosition({wallX, 0, 0});
        raiseEvent(GameEvent::BuildObstacles);
        const auto agent = units.mCrowd.addAgent(1, {0, 0}, 0.4f, 2);
        for (int step = 0; step < 60; ++step) {
            agent->preferredVelocity = {2, 0};
            units.mCrowd.onUpdate(Crowd::TimeStep);
        }
        EXPECT_NEAR(agent->position.x, endX, 0.1f);
    }
}

/// The grid finds pickups by the cells that the box touches.
TEST_F(MapTest, PickupsAreFoundByArea) {
    MapMgr& map = MapMgr::GetInstance();
    const MapData& here = *map.addProps({4.95f, 0, 1}, 6, false);
    map.addProps({-0.5f, 0, 2.9f}, 6, false);
    const auto found = [&map](Vec3 pos, float size) {
        int count = 0;
        map.Trigger({pos, {size, 0, size}}, [&count](MapData&) { ++count; });
        return count;
    };
    // The first pickup lies in two cells and is found in both.
    EXPECT_EQ(found({5, 0, 1}, 0.1f), 2);
    EXPECT_EQ(found({8, 0, 1}, 3), 0);
    EXPECT_EQ(found({8, 0, 1}, 3.06f), 1);
    EXPECT_EQ(found({8, 0, 1}, 12), 2);
    EXPECT_EQ(map.grid().find(0, 2)->items().size(), 1);
    EXPECT_EQ(map.grid().find(4, 1)->GetMapItem(false), &here);
    map.items()[0].Release();
    EXPECT_EQ(found({5, 0, 1}, 0.1f), 0);
}

/// Obstacles are removed from all areas. Event positions are searched in rings around the hero.
TEST_F(MapTest, SpawnPositionsAreFoundNearTheHero) {
    const auto area = [](Vec3 pos, Vec2 size) {
        const auto result = std::make_shared<ReformData>();
        result->pos = pos;
        result->size = size;
        return result;
    };
    SceneMap scene;
    scene.entryPos = {10.6f, 0, 20.2f};
    scene.mReformDatas = {area({10, 0, 10}, {4, 2})};
    scene.mEventDatas = {area({12.5f, 0, 19.5f}, {1, 1})};
    scene.mBossDatas = {area({12, 0, 12}, {4, 4})};
    scene.mObstacleDatas = {area({11.5f, 0, 10}, {1, 4})};
    MapMgr& map = MapMgr::GetInstance();
    map.applySceneMap(scene);
    std::string row;
    for (int x = 7; x < 15; ++x) row += map.CheckCanBornMonster({static_cast<float>(x), 0, 10}) ? 'x' : '.';
    EXPECT_EQ(row, "..xxx...");
    EXPECT_EQ(map.CalacEventPoint(2), (Vec3{13, 0, 20}));
    map.UpdateMajorPos({30.5f, 0, 20});
    EXPECT_EQ(map.CalacEventPoint(2), (Vec3{30.5f, 0, 20}));
}

TEST_F(MapTest, SceneMapSetsTheEntryPosition) {
    SceneObject& scene = SceneObject::create("map");
    scene.tag = "Map";
    SceneMap& map = scene.add<SceneMap>();
    MapMgr::GetInstance().InitData();
    EXPECT_EQ(problems.back(), "cannot start the battle: the scene has no `SceneMap` with an `entryPos`");
    map.entryPos = Vec3{0, 0, 0};
    EXPECT_THROW(MapMgr::GetInstance().InitData(), ArgumentError);  // accepts the position, and finds no row of the map
}

/// At most one event starts in each frame, and the last one in the list first. A task event starts its `subevent` when
/// its pickup is collected.
TEST_F(MapTest, EventsStartByTimeOrKills) {
    battle.hero();
    for (const char* id : {"1", "2", "3"}) battle.row<MapEventConfig>({{"id", id}, {"type", 0}, {"time", 9}});
    battle.row<MapConfig>({{"id", 1}, {"events", "[1,2,9,3]"}, {"eventtime", "[0.25,-1,0.1]"}, {"eventkill", "[-1,5]"}});
    units.mEventDataLst = readSchedule(*MapConfig::GetInstance().GetConfigItem(1));
    const auto running = [&] { return units.mEventLst.size(); };
    EXPECT_EQ(countPerFrame(5, running), "00011");  // event 9 has no row; it only delays the others by a frame
    // A script adds another event, and then puts it off.
    ScriptEngine script;
    EXPECT_EQ(joinValues(script.run(R"(local waiting, event = UnitMgr.GetInstance.mEventDataLst, Game.MapEventData()
        event:initData(3, 0.05, -1) waiting:Add(event) event.mTime = event.mTime + 9
        return waiting.Count, waiting[0].mKillNum, event.mApplyBeTime, event.mApplyed, event.mCfg.time)", "test.lua")),
              "3;5;True;False;9;");
    units.mSpawner.mKillCount = 5;
    EXPECT_EQ(countPerFrame(1, running), "2");
    EXPECT_EQ(problems.back(), "there is no map event 9");

    event({{"id", 4}, {"type", EMapEventType::TaskEvent}, {"time", 30}, {"rewards", R"([{"id":8}])"},
           {"subevent", 3}});
    frames(15, 0.1f);
    EXPECT_EQ(running(), 3);
    EXPECT_EQ(game.mPickDataDict[8], 1);
}

/// The pickup starts its event even after the effect that marks it has ended. A pickup whose effect does not exist
/// starts none.
TEST_F(MapTest, TaskPickupsOutliveTheirMarker) {
    LogicHero& hero = battle.hero();
    battle.row<MapEventConfig>({{"id", 1}, {"type", 0}, {"time", 9}});
    battle.row<EffectConfig>({{"id", 9}, {"modelId", 10}});
    for (const auto& [id, effect] : {std::pair(9, 9), std::pair(10, 77)}) {
        prop(id, PoolEnum::MapTaskProp, {{"effectId", effect}});
        dynamic_cast<MapTaskProp&>(*MapMgr::GetInstance().addProps({30, 0, 0}, id, false)).InitTaskData(30, 1);
        hero.SetPos({});
        frames(10, 0.1f);
        hero.SetPos({30, 0, 0});
        frames(10, 0.1f);
        EXPECT_EQ(units.mEventLst.size(), 1) << id;  // the event of the first pickup
    }
}

TEST_F(MapTest, CircleEventsNeedTheHeroInside) {
    LogicHero& hero = battle.hero();
    MapEvent& talismans = event({{"id", 1}, {"type", EMapEventType::FuTie}, {"time", 20.5}, {"targets", "[4]"},
                                 {"propertyvalues", "[2]"}, {"effect", 8}, {"rewards", R"([{"id":6}])"},
                                 {"progressdesc", "{0} s, {2} of {{0}}: {1}"}});
    const Vec3 middle = talismans.mEventPos;
    hero.SetPos(middle + Vec3{3, 0, 0});
    units.mSpawner.mKillCount = 3;
    frames(1, 0.1f);
    hero.SetPos(middle);
    units.mSpawner.mKillCount += 2;
    frames(1, 0.1f);
    EXPECT_EQ(talismans.GetTaskProgress(), "21 s, 4 of {0}: 2");
    const SceneObject& circle = *SceneObject::find("circle");
    EXPECT_TRUE(circle.transform().find("a")->object().active());
    EXPECT_FALSE(circle.transform().find("b")->object().active());
    units.mSpawner.mKillCount += 2;
    frames(1, 0.1f);
    EXPECT_EQ(game.mMapEventLst[1], 1);

    // The event is lost if a monster enters its circle, even if the hero is inside.
    battle.row<MapEventConfig>({{"id", 2}, {"type", EMapEventType::LvQuan}, {"time", 9}, {"delay", 0.15},
                                {"propertyvalues", "[2]"}});
    for (const bool isTaken : {false, true}) {
        units.AddMapEvent(2);
        if (isTaken) battle.monster(2, hero.Pos());
        EXPECT_EQ(countPerFrame(3, [&] { return units.mEventLst.size(); }), "110");
    }
    EXPECT_EQ(game.mMapEventLst[2], 1);
}

TEST_F(MapTest, MonstersSpawnInLinesAndRings) {
    battle.hero();
    SceneMap wide;
    const auto area = std::make_shared<ReformData>();
    area->pos = {50, 0, 50};
    area->size = {100, 100};
    wide.mReformDatas = {area};
    wide.entryPos = {50, 0, 50};
    MapMgr::GetInstance().applySceneMap(wide);
    battle.row<MapConfig>({{"id", 1}, {"w", 200}, {"h", 60}});
    MapMgr::GetInstance().mMapCfg = MapConfig::GetInstance().GetConfigItem(1);

    event({{"id", 1}, {"type", EMapEventType::LineMonsterEvent}, {"time", 0.35}, {"monsterid", 2}, {"radius", 10},
           {"propertyvalues", "[4,0.2,1.5]"}});
    EXPECT_EQ(monsterCounts(4), "551010");
    event({{"id", 2}, {"type", EMapEventType::RoundMonsterEvent}, {"time", 1}, {"monsterid", 2}, {"radius", 8},
           {"propertyvalues", "[4,9]"}});
    EXPECT_EQ(monsterCounts(1), "14");
    EXPECT_EQ(units.mMonsterLst[10]->Pos(), (Vec3{50, 0.1f, 58}));
    event({{"id", 3}, {"type", EMapEventType::JingQueMiaoZhun}, {"time", 0.25}, {"monsterid", 2}, {"radius", 5},
           {"count", 3}, {"anglespeed", 90}});
    EXPECT_EQ(units.mMonsterLst[14]->Pos(), (Vec3{55, 0.1f, 40}));  // moved away from the edge of the map
    EXPECT_EQ(joinValues(ScriptEngine().run(R"(local events = UnitMgr.GetInstance.mEventLst
        return events[0].mPerCount, events[0].mInterval, events[1].mMonsterLst.Count, events[1].mAngleSpeed)", "test.lua")),
              "4;9;3;90;");
    EXPECT_EQ(monsterCounts(3), "171714");
}

/// Scripts read the progress of events and the objects around a position, make new areas walkable, and end events.
TEST_F(MapTest, ScriptsReadAndChangeAMap) {
    battle.hero();
    event({{"id", 1}, {"type", EMapEventType::StandTimeEvent}, {"time", 9.5}, {"targets", "[3.5]"},
           {"rewards", R"([{"id":6}])"}});
    event({{"id", 2}, {"type", EMapEventType::TimeMonster}, {"time", 9}, {"monsterid", 2}});
    SceneObject::create("grass").add<SceneGrass>();
    ScriptEngine script;
    const auto run = [&](const std::string& code) {
        return joinValues(script.run("local map, events = Game.Map.MapMgr.GetInstance, UnitMgr.GetInstance.mEventLst "
                                 "local here, far = {x = 30, y = 0, z = 0}, {x = 70, y = 0, z = 70} " + code, "test.lua"));
    };
    EXPECT_EQ(run("local exp = map:addProps(here, 5, false) exp:UpdateExp(4) exp.mExpNum = exp.mExpNum * 2 "
                  "return exp.mExpNum, exp.mCfg.expNum, exp.mRender.transform.position.x, map:addProps(here, 8, false).mTaskId"),
              "14;3;30;0;");
    EXPECT_EQ(run("return map:GetGridCount(30, 0), map.mGridDict[30].mDataLst[1].mCfg.id"), "2;8;");

    frames(10, 0.1f);
    EXPECT_EQ(run("local goal = events[0] return goal.mShowTime .. ' s', goal.mTarget, goal.mCurStandTime > 0.8"),
              "9 s;3.5;True;");
    EXPECT_EQ(run("return events[1].mMonster.IsBoss"), "True;");
    run("events[0].mSuccess, events[0].mTime = true, 0");
    frames(1);
    EXPECT_EQ(game.mMapEventLst[1], 1);
    EXPECT_EQ(run("events[0]:addEventReward1(6, here) map:rebuildObstacles() map:CheckMajorNearItems() map.mBossPointDict[9] = 1 "
                  "return map:calacBossCenterPos().x"), "9;");
    frames(5, 0.1f);
    EXPECT_EQ(run("return map:GetGridCount(30, 0)"), "3;");

    EXPECT_EQ(run("local drop = map:addProps(here, 6, false) return Game.Map.MapMgr.sUid - drop.Uid"), "1;");
    EXPECT_EQ(run("return EWallType.UpDown, ECreatFlag.Old"), "8;2;");
    EXPECT_EQ(run("local can = map:CheckCanBornMonster(far) map.mReformDict[map:GetIndexByPos(70, 70)] = 1 "
                  "return can, map:CheckCanBornMonster(far)"), "False;True;");
    run("local box = {center = {x = 0, y = 0, z = 0}, size = {x = 1, y = 1, z = 1}} "
        "SceneStatic.SceneItemMgr.GetInstance.mNodeDict[0]:Trigger(box, function(grass) grass:Hide() end)");
    EXPECT_FALSE(SceneObject::find("grass"));  // find() returns only active objects
    for (const char* code : {"Game.Map.MapData():Release()", "Game.Map.MapGoldProp()", "Game.MapTimeKillEvent()",
                             "map.mPotPointLst = nil", "events[0].mCfg = nil", "events[0]:addEventReward1(6)",
                             "map.mReformDict[1] = nil"})
        EXPECT_THROW(run(code), ScriptError) << code;
}

/// The remaining delay is shown in whole seconds, and an event keeps the position at which it started.
TEST_F(MapTest, EventsKeepTheirPositionAndRoundTheirTime) {
    LogicHero& hero = battle.hero();
    MapEvent& circle = event({{"id", 1}, {"type", EMapEventType::LvQuan}, {"time", 9}, {"delay", 0.15},
                              {"propertyvalues", "[0.1]"}, {"radius", 0}, {"progressdesc", "{0} {1}"}});
    MapEvent& stands = event({{"id", 2}, {"type", EMapEventType::StandTimeEvent}, {"time", 9}, {"targets", "[5]"}});
    const Vec3 began = stands.mEventPos;
    hero.SetPos({9, 0, 0});
    frames(3, 0.1f);
    EXPECT_EQ(circle.GetTaskProgress(), "0 9");
    EXPECT_EQ(stands.mEventPos, began);
    EXPECT_NE(hero.Pos(), began);
}

TEST_F(MapTest, MonsterEventsHandleEdgeCases) {
    battle.hero();
    event({{"id", 1}, {"type", EMapEventType::LineMonsterEvent}, {"time", 0.15}, {"monsterid", 2}, {"radius", 5},
           {"propertyvalues", "[0,9,1]"}});
    EXPECT_EQ(monsterCounts(1), "1");  // only the one in the middle
    event({{"id", 2}, {"type", EMapEventType::TimeMonster}, {"time", 0}, {"monsterid", 2}});
    event({{"id", 3}, {"type", EMapEventType::TimeMonster}, {"time", 0}, {"monsterid", 77}});
    frames(1, 0.1f);
    EXPECT_EQ(game.mMapEventLst[2], 1);
    EXPECT_EQ(game.mMapEventLst[3], 0);  // monster 77 has no row, so the event could not be won
    const size_t before = units.mMonsterLst.size();
    event({{"id", 4}, {"type", EMapEventType::TuTeng}, {"time", 0.15}, {"monsterid", 2}});
    frames(3, 0.1f);
    EXPECT_EQ(units.mMonsterLst.size(), before + 1);  // not a totem: remains after the event
}
