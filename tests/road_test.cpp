#include "full_game_test.h"
#include "server/account.pb.h"

/// The sample game with real servers, and lobby_flow.lua as its player.
class RoadTest : public FullGameTest {
   protected:
    RoadTest() { LaunchView::sAutoAccept = true; }
    void go(const std::string& way) { runScenario("tests/lobby_flow.lua", way); }
    /// Everything that the lobby shows.
    std::string view() {
        go("printLobby");
        return mSaid;
    }

    void onScenarioYield(const std::string& what) override {
        mSaid = what;
        if (what == "the line breaks") server->closeConnections();
        if (what == "half an hour passes") server->advanceClock(1800);
        if (what == "two days pass") server->advanceClock(2 * 24 * 3600);
        if (what == "the first dungeon is won")
            server->editAccount("Tom", [](server::Account& account) {
                msg::pDungeon& dungeon = *account.mutable_dungeons()->mutable_dungeons(0);
                dungeon.set_status(2);
                dungeon.set_rewards(0, 2);
            });
    }

    /// Four lines break, and one request goes out before the client has signed in again.
    static bool isExpected(const std::string& problem) {
        return std::ranges::any_of(std::array{"socket收到字节小于1", "reConnectTimes=", "it came before the sign-in", "Scripte Destroy", "res/sounds.ab"},
                                   [&](const char* known) { return problem.find(known) != problem.npos; });
    }

   private:
    std::string mSaid;
};

/// From the program's first scene through the update to the running scripts, into the lobby and through all it offers, over
/// four broken lines, and on to another player.
TEST_F(RoadTest, LeadsFromTheFirstSceneToAnotherPlayer) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    EXPECT_THAT(resources->takeRequestedFiles(), testing::IsSupersetOf({"Header.bin", "scenes/lobby.ab"}));
    go("enterAsTom");
    go("useEveryFeature");
    const std::string shown = view();

    go("signOut");
    go("enterAsJerry");
    go("checkNewAccount");

    go("signOut");
    go("enterAsTom");
    EXPECT_EQ(view(), shown);  // the server tells everything anew
    for (const std::string& problem : problems)
        if (!isExpected(problem)) ADD_FAILURE() << problem;
}
