#include <lua.hpp>

#include "battle/game_mgr.h"
#include "config/tables/maps.h"
#include "flow/scene_mgr.h"
#include "full_game_test.h"

/// End-to-end tests of battles: the sample game with real servers, driven by the scenarios in battle_flow.lua.
class BattleFlowTest : public FullGameTest {
   protected:
    BattleFlowTest() { LaunchView::sAutoAccept = true; }
    void go(const std::string& scenario) { runScenario("tests/battle_flow.lua", scenario); }
    void onScenarioYield(const std::string& text) override {
        if (text == "Enter") return ui::Root::get().pressKey(ui::Key::Enter);
        yielded = text;
        if (text == "disconnect") server->closeConnections();
        if (text == "stop server") {
            port = server->port();
            server.reset();
        }
        if (text == "start server") startServer(port);
        if (text == "block server") blockServer();
        if (text == "unblock server") unblockServer();
    }
    std::string yielded;
    uint16_t port = 0;
};

/// Plays a dungeon from the lobby through waves, skill choices and a boss to the result and back, then enters and
/// leaves a second battle.
TEST_F(BattleFlowTest, DungeonIsWonAndLeft) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    go("enter");
    go("win");
    EXPECT_THAT(yielded, testing::StartsWith("won at level"));
    server->editAccount("Tom", [](server::Account& account) {
        EXPECT_EQ(account.dungeons().dungeons(0).status(), 2);
        EXPECT_GT(account.run().end().items_size(), 0);
    });
    go("leave");
    EXPECT_EQ(GameMgr::TryGetInstance(), nullptr);
    for (const std::string& problem : problems) ADD_FAILURE() << problem;
}

/// After each failed start the player is back in the lobby, and the log has one line with the reason.
TEST_F(BattleFlowTest, InvalidDungeonReturnsToTheLobby) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    go("enter");
    const auto addMap = [](const char* id, const char* model) {
        MapConfig::GetInstance().InitData({std::make_shared<ValueMap>(ValueMap{{"id", id}, {"modelId", model}})});
    };
    addMap("9002", "1");  // model 1 is a hero, not a scene
    addMap("9003", "10000");  // model 10000 is the lobby's scene, which has no parents for battle objects
    for (const auto& [id, why] : {std::pair{9001, "there is no scene for 9001"}, {9002, "there is no scene for 9002"},
                                  {9003, "scene scenes/lobby has no `sceneRoot` with `model`, `effect` and `prop`"}}) {
        problems.clear();
        SceneMgr::GetInstance().SendMsg(ESceneEvent::EnterBattle, {id, nullptr});
        EXPECT_TRUE(waitUntil([] { return SceneMgr::GetInstance().mCurState == ESCENESTATE::LOBBY; })) << why;
        EXPECT_THAT(problems, testing::ElementsAre("cannot start the battle: " + std::string(why)));
    }
}

TEST_F(BattleFlowTest, SurvivesLostConnections) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    for (const char* scenario : {"enter", "leave", "loseOffline"}) go(scenario);
    server->editAccount("Tom", [](server::Account& account) {
        EXPECT_EQ(account.run().revived(), 1);
        EXPECT_TRUE(account.run().has_end());
    });
}

/// The game server is replaced during a revival, and then at the end of two battles. The player returns to the lobby, and after
/// the second battle signs out.
TEST_F(BattleFlowTest, SurvivesRestartsOfTheServer) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    for (const char* scenario : {"enter", "leave", "reviveWithoutServer"}) go(scenario);
    server->editAccount("Tom", [](server::Account& account) { EXPECT_EQ(account.run().revived(), 1); });
    for (const bool signsOut : {false, true}) {
        go("leaveWithoutServer");
        if (signsOut) go("signOut");
        startServer(port);
        if (signsOut) go("enter");
        EXPECT_TRUE(waitUntil([&] {
            bool hasEnded = false;
            server->editAccount("Tom", [&](server::Account& account) { hasEnded = account.run().has_end(); });
            return hasEnded;
        }));
    }
    EXPECT_TRUE(waitUntil([&] { return listFiles(path("data/UnsentReports")).empty(); }));
}

/// The server gets the result of the run once: after the next sign-in.
TEST_F(BattleFlowTest, ClosingTheGameStoresTheResult) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    for (const char* scenario : {"enter", "leave", "enterDungeon"}) go(scenario);
    GameMgr::GetInstance().onAppQuit();
    networkFrames(5);
    server->editAccount("Tom", [](server::Account& account) { EXPECT_FALSE(account.run().has_end()); });
    EXPECT_EQ(listFiles(path("data/UnsentReports")).size(), 1);
}

/// Neither the result screen nor the lobby waits for the reply. The server still receives the result and stores the
/// loot.
TEST_F(BattleFlowTest, SurvivesAServerThatDoesNotReply) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    for (const char* scenario : {"enter", "leave", "leaveWithBlockedServer"}) go(scenario);
    EXPECT_EQ(GameMgr::TryGetInstance(), nullptr);
    EXPECT_TRUE(waitUntil([&] {
        bool hasEnded = false;
        server->editAccount("Tom", [&](server::Account& account) { hasEnded = account.run().has_end(); });
        return hasEnded;
    }));
}

/// Raises an error in one function after another. The window with the error closes, and the player can go on or is
/// returned to the lobby.
TEST_F(BattleFlowTest, SurvivesScriptErrors) {
    static std::string file;
    static int line;
    startGame();
    ASSERT_TRUE(waitForScripts());
    go("enter");
    lua_sethook(Lua::LuaMachine::GetInstance().engine().state(), [](lua_State* L, lua_Debug* call) {
        lua_getinfo(L, "S", call);
        // A different text for each line, because the log drops repetitions within a second.
        if (call->linedefined == line && call->short_src == file) luaL_error(L, "test error in line %d", line);
    }, LUA_MASKCALL, 0);
    for (const auto& [module, function] : {std::pair{"screens/battle.lua", "function Battle:onOpen"},
                                           {"screens/battle.lua", "function Battle:onClose"},
                                           {"battle/skill_choice.lua", "local function showCards"},
                                           {"battle/skill_choice.lua", "local function close"},
                                           {"battle/pause_menu.lua", "local function open"},
                                           {"battle/revival.lua", "function Revival.open"},
                                           {"battle/revival.lua", "local function giveUp"},
                                           {"battle/result.lua", "function Result.show"},
                                           {"battle/result.lua", "local function leave"}}) {
        SCOPED_TRACE(function);
        const std::string source = *readFile(std::string("content/scripts/") + module);
        file = module;
        const auto begin = source.begin() + static_cast<ptrdiff_t>(source.find(function));
        line = 1 + static_cast<int>(std::count(source.begin(), begin, '\n'));
        problems.clear();
        go("clickUntilLobby");
        EXPECT_THAT(problems, testing::Contains(testing::HasSubstr("test error")));
    }
    line = 0;
}

/// Leaves a battle, loses one after a revival, and is signed out of a third one by another client.
TEST_F(BattleFlowTest, LeavingDyingAndSignOutReturnToTheLobby) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    for (const char* scenario : {"enter", "leave", "loseAfterRevival", "signedInElsewhere"}) go(scenario);
    EXPECT_EQ(GameMgr::TryGetInstance(), nullptr);
    for (const std::string& problem : problems) ADD_FAILURE() << problem;
}
