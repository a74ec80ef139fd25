#include <future>
#include <lua.hpp>

#include "battle/game_mgr.h"
#include "config/tables/maps.h"
#include "flow/scene_mgr.h"
#include "full_game_test.h"
#include "server/account.pb.h"

/// The sample game with real servers, and battle_flow.lua as its player.
class BattleRoadTest : public FullGameTest {
   protected:
    BattleRoadTest() { LaunchView::sAutoAccept = true; }
    void go(const std::string& way) { runScenario("tests/battle_flow.lua", way); }
    void onScenarioYield(const std::string& what) override {
        if (what == "Enter") return ui::Root::get().pressKey(ui::Key::Enter);
        said = what;
        if (what == "the line breaks") server->closeConnections();
        if (what == "the server goes") {
            port = server->port();
            server.reset();
        }
        if (what == "the server is back") startServer(port);
        if (what == "the server falls silent") silence();
        if (what == "the server speaks again") {
            speaks.set_value();
            silent.get();
            isServerBlocked = false;
        }
    }
    /// It takes every request, and answers none.
    void silence() {
        std::promise<void> begins;
        silent = std::async(std::launch::async, [&] {
            server->editAccount("Tom", [&](server::Account&) {
                begins.set_value();
                speaks.get_future().wait();
            });
        });
        begins.get_future().wait();
        isServerBlocked = true;
    }
    std::string said;
    uint16_t port = 0;
    std::promise<void> speaks;
    std::future<void> silent;
};

/// From the lobby through waves, choices and a boss to the loot, and back; then once more, without the patience.
TEST_F(BattleRoadTest, LeadsThroughARealmAndBack) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    go("enter");
    go("win");
    EXPECT_THAT(said, testing::StartsWith("won at level"));
    server->editAccount("Tom", [](server::Account& account) {
        EXPECT_EQ(account.dungeons().dungeons(0).status(), 2);
        EXPECT_GT(account.run().end().items_size(), 0);
    });
    go("leave");
    EXPECT_EQ(GameMgr::TryGetInstance(), nullptr);
    for (const std::string& problem : problems) ADD_FAILURE() << problem;
}

/// The player is back in the lobby, and one line says why.
TEST_F(BattleRoadTest, LeadsOutOfARealmThatIsNotWhole) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    go("enter");
    const auto realm = [](const char* id, const char* model) {
        MapConfig::GetInstance().InitData({std::make_shared<ValueMap>(ValueMap{{"id", id}, {"modelId", model}})});
    };
    realm("9002", "1");      // a hero is no scene
    realm("9003", "10000");  // the lobby has no room for a battle
    for (const auto& [id, why] : {std::pair{9001, "there is no scene for 9001"}, {9002, "there is no scene for 9002"},
                                  {9003, "scenes/lobby has no place for the battle's things"}}) {
        problems.clear();
        SceneMgr::GetInstance().SendMsg(ESceneEvent::EnterBattle, {id, nullptr});
        EXPECT_TRUE(waitUntil([] { return SceneMgr::GetInstance().mCurState == ESCENESTATE::LOBBY; })) << why;
        EXPECT_THAT(problems, testing::ElementsAre("this map cannot be played: " + std::string(why)));
    }
}

TEST_F(BattleRoadTest, LeadsOverBrokenLines) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    for (const char* way : {"enter", "leave", "loseOffline"}) go(way);
    server->editAccount("Tom", [](server::Account& account) {
        EXPECT_EQ(account.run().revived(), 1);
        EXPECT_TRUE(account.run().has_end());
    });
    go("leaveWithoutServer");
    bool isHeard = false;
    EXPECT_TRUE(waitUntil([&] {
        server->editAccount("Tom", [&](server::Account& account) { isHeard = account.run().has_end(); });
        return isHeard;
    }));
}

/// The result does not wait for a word that never comes, and neither does the lobby. What he found arrives all the same.
TEST_F(BattleRoadTest, LeadsPastASilentServer) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    for (const char* way : {"enter", "leave", "leaveWithBlockedServer"}) go(way);
    EXPECT_EQ(GameMgr::TryGetInstance(), nullptr);
    EXPECT_TRUE(waitUntil([&] {
        bool isHeard = false;
        server->editAccount("Tom", [&](server::Account& account) { isHeard = account.run().has_end(); });
        return isHeard;
    }));
}

/// Authors err anywhere. What fails closes, and the player goes on or is led back.
TEST_F(BattleRoadTest, LeadsPastMistakesInItsScripts) {
    static std::string file;
    static int line;
    startGame();
    ASSERT_TRUE(waitForScripts());
    go("enter");
    lua_sethook(Lua::LuaMachine::GetInstance().engine().state(), [](lua_State* L, lua_Debug* call) {
        lua_getinfo(L, "S", call);
        if (call->linedefined == line && call->short_src == file) luaL_error(L, "a mistake in line %d", line);  // the log says the same thing once a second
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
        line = 1 + static_cast<int>(std::count(source.begin(), source.begin() + static_cast<ptrdiff_t>(source.find(function)), '\n'));
        problems.clear();
        go("clickUntilLobby");
        EXPECT_THAT(problems, testing::Contains(testing::HasSubstr("a mistake")));
    }
    line = 0;
}

/// He leaves, falls, rises, falls for good, and is thrown out of the battle after that one: the player gets on each time.
TEST_F(BattleRoadTest, LeadsOutOfEveryTrouble) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    for (const char* way : {"enter", "leave", "loseAfterRevival", "signedInElsewhere"}) go(way);
    EXPECT_EQ(GameMgr::TryGetInstance(), nullptr);
    for (const std::string& problem : problems) ADD_FAILURE() << problem;
}
