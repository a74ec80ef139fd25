#include "full_game_test.h"
#include "net/router.h"
#include "server/account.pb.h"

/// End-to-end test of the lobby: the sample game with real servers, driven by the scenarios in lobby_flow.lua.
class LobbyFlowTest : public FullGameTest {
   protected:
    LobbyFlowTest() { LaunchView::sAutoAccept = true; }
    void go(const std::string& scenario) { runScenario("tests/lobby_flow.lua", scenario); }
    /// Returns all lists of the lobby as text.
    std::string lobbyLists() {
        go("printLobby");
        return mYielded;
    }

    /// Starts another server with the same accounts, and waits until the client has received all changes from it.
    void replaceServer() {
        const int64_t time = server->time();
        const uint16_t port = server->port();
        server.reset();
        startServer(port);
        server->advanceClock(time - server->time());
        Router& router = Router::GetInstance();
        bool hasLastPush = false;
        router.OnMsg(messageID::SpayActivityUpdate, [&](const std::string&) { hasLastPush = true; }, &router);
        EXPECT_TRUE(waitUntil([&] { return hasLastPush; }));
        router.UnMsg(messageID::SpayActivityUpdate, &router);
    }
    void onScenarioYield(const std::string& text) override {
        mYielded = text;
        if (text == "disconnect") server->closeConnections();
        if (text == "advance 30 minutes") server->advanceClock(1800);
        if (text == "advance 2 days") server->advanceClock(2 * 24 * 3600);
        if (text == "clear the first dungeon")
            server->editAccount("Tom", [](server::Account& account) {
                msg::pDungeon& dungeon = *account.mutable_dungeons()->mutable_dungeons(0);
                dungeon.set_status(2);
                dungeon.set_rewards(0, 2);
            });
    }

    /// Returns whether the log line follows from the four lost connections, from the request that is sent before the client
    /// has signed in again, or from the missing bundle `res/sounds.ab`, which needs the installed sounds.
    static bool isExpected(const std::string& problem) {
        return std::ranges::any_of(std::array{"socket收到字节小于1", "Write Socket is DisConnected", "reConnectTimes=",
                                              "request before sign-in", "res/sounds.ab"},
                                   [&](const char* known) { return problem.find(known) != problem.npos; });
    }

   private:
    std::string mYielded;
};

/// Starts the program, updates it, signs in, uses every feature of the lobby despite four lost connections, continues with
/// another server, and changes to another account and back.
TEST_F(LobbyFlowTest, UsesEveryFeatureThenAnotherAccount) {
    startGame();
    ASSERT_TRUE(waitForScripts());
    EXPECT_THAT(resources->takeRequestedFiles(), testing::IsSupersetOf({"Header.bin", "scenes/lobby.ab"}));
    go("enterAsTom");
    go("useEveryFeature");
    const std::string shown = lobbyLists();
    replaceServer();
    EXPECT_EQ(lobbyLists(), shown);

    go("signOut");
    go("enterAsJerry");
    go("checkNewAccount");

    go("signOut");
    go("enterAsTom");
    EXPECT_EQ(lobbyLists(), shown);  // after signing in again the client shows the same data
    for (const std::string& problem : problems)
        if (!isExpected(problem)) ADD_FAILURE() << problem;
}
