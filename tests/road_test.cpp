#include "play_test.h"
#include "server/account.pb.h"

/// The sample game with real servers, and road.lua as its player.
class RoadTest : public PlayTest {
   protected:
    /// Goes one of the player's ways to its end.
    void go(const std::string& way) {
        SCOPED_TRACE(way);
        const ScriptValue walk = asCoroutine(std::get<ScriptValue>(getField(mPlayer, way).data));
        EXPECT_TRUE(comes([&] {
            const Args said = callFunction(walk, {});
            if (!said.empty() && std::holds_alternative<std::string>(said[0].data)) happen(said[0].as<std::string>());
            return said.empty();
        }));
    }
    std::string view() {
        return arg<std::string>(callFunction(std::get<ScriptValue>(getField(mPlayer, "view").data), {}), 0);
    }
    void findPlayer() {
        const Args made = Lua::LuaMachine::GetInstance().engine().run(*readFile("tests/road.lua"), "road.lua");
        mPlayer = std::get<ScriptValue>(made.at(0).data);
    }

    /// Four lines break, and one request goes out before the client has signed in again.
    static bool isExpected(const std::string& problem) {
        return std::ranges::any_of(std::array{"reConnectTimes=", "it came before the sign-in", "Scripte Destroy", "res/sounds.ab"},
                                   [&](const char* known) { return problem.find(known) != problem.npos; });
    }

   private:
    void happen(const std::string& what) {
        if (what == "the line breaks") return server->cutLines();
        if (what == "half an hour passes") return server->moveClock(1800);
        if (what == "two days pass") return server->moveClock(2 * 24 * 3600);
        ASSERT_EQ(what, "the first dungeon is won");
        server->visit("Tom", [](server::Account& account) {
            msg::pDungeon& dungeon = *account.mutable_dungeons()->mutable_dungeons(0);
            dungeon.set_status(2);
            dungeon.set_rewards(0, 2);
        });
    }
    ScriptValue mPlayer;
};

/// From the program's first scene through the update to the running scripts, into the lobby and through all it offers, over
/// four broken lines, and on to another player.
TEST_F(RoadTest, LeadsFromTheFirstSceneToAnotherPlayer) {
    LaunchView::sAlwaysYes = true;
    start();
    ASSERT_TRUE(scriptsRun());
    EXPECT_THAT(resources->asked(), testing::IsSupersetOf({"Header.bin", "scenes/lobby.ab"}));
    findPlayer();
    go("enterAsTom");
    go("live");
    const std::string shown = view();

    go("leave");
    go("enterAsJerry");
    go("isNew");

    go("leave");
    go("enterAsTom");
    EXPECT_EQ(view(), shown);  // the server tells everything anew
    for (const std::string& problem : problems)
        if (!isExpected(problem)) ADD_FAILURE() << problem;
}
