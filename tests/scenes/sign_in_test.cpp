#include "config/tables.h"
#include "flow/loading_helper.h"
#include "flow/scene_mgr.h"
#include "foundation/build_settings.h"
#include "foundation/res_config.h"
#include "lobby/good_data_mgr.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/player_data_mgr.h"
#include "net/network_test.h"
#include "net/router.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/system/device.h"
#include "platform/system/web_request.h"
#include "resource_server/local_web_server.h"
#include "scenes/reply_handlers.h"
#include "server/account.pb.h"
#include "server/set_server_time.h"

/// Runs the scenes with a real game server and the sample game's tables, without a launch screen and a resource update.
class ScenesTest : public NetworkTest {
   protected:
    ScenesTest() {
        device().dataFolder = device().packagedFolder = folder.string() + "/";
        settings().open(path("settings.json"));
        protectedSettings().open(path("secrets.json"), true);
        ConfigRes::CreateConfigRes();
        for (const auto& [name, table] : ConfigRes::configRes())
            if (const auto text = readFile("content/tables/" + name + ".txt")) table->load(*text);
        createLobbyBundle();
        setToNoon(server);
        BuildSettings::get().set("gameUrl", "tcp://127.0.0.1:" + std::to_string(server.port()));
        BuildSettings::get().set("gameHost", "127.0.0.1");
        BuildSettings::get().set("gamePort", std::to_string(server.port()));
        for (const auto& [name, number] : enumTypeOf<GameEvent>().members)
            NotifyMgr::GetInstance().OnMsg(static_cast<GameEvent>(number), [this, event = GameEvent(number)](const Args& args) {
                events.emplace_back(event, args);
            }, nullptr);
        scenes().InitData();
    }
    /// Creates an empty bundle for the 3D scene behind the sign-in and lobby screens.
    void createLobbyBundle() {
        const std::string bundles = ResConfig::externalResDir();
        const auto row = ModelConfig::GetInstance().GetConfigItem(10000);
        writeFile(bundles + "AssetBundle", makeZip({
            {"index.json", R"({"assets": {"AssetBundleManifest": {"kind": "text", "file": "0"}}, "scenes": []})"},
            {"0", R"({")" + *row->bundle + R"(.ab": []})"},
        }));
        writeFile(bundles + *row->bundle + ".ab", makeZip({
            {"index.json", R"({"assets": {"scenes/world.json": {"kind": "template", "file": "0"}},
                               "scenes": ["scenes/world.json"]})"},
            {"0", R"({"name": "world"})"},
        }));
    }

    void serveRequests() override {
        WebRequest::waitForActivity();
        server.processPending();
    }

    static SceneMgr& scenes() { return SceneMgr::GetInstance(); }
    static PlayerDataMgr& player() { return PlayerDataMgr::GetInstance(); }
    static void send(ESceneEvent event, const Args& args = {}) { scenes().SendMsg(event, args); }
    testing::AssertionResult waitForEvent(GameEvent event) {
        auto result = waitUntil([&] { return findEvent(event) != nullptr; });
        if (!result) result << ": " << enumText(event);
        return result;
    }
    /// Returns the arguments of the first such event since the last `clearEvents`, or null.
    const Args* findEvent(GameEvent event) const {
        const auto found = std::ranges::find(events, event, [](const auto& entry) { return entry.first; });
        return found == events.end() ? nullptr : &found->second;
    }
    void clearEvents() { events.clear(); }

    /// Signs in, registers a new account if necessary, and waits until the lobby is open and filled.
    void enterLobby(const std::string& code) {
        clearEvents();
        hasLists = false;
        Router::GetInstance().OnMsg(messageID::SsuitRaffle, [this](const std::string&) { hasLists = true; }, nullptr);
        send(ESceneEvent::EnsureLogin1, {code});
        ASSERT_TRUE(waitUntil([&] { return findEvent(GameEvent::NickNameOpen) || findEvent(GameEvent::RequestPlayerMsg); }));
        if (findEvent(GameEvent::NickNameOpen)) send(ESceneEvent::CreateName, {"Hero" + std::to_string(code.size())});
        ASSERT_TRUE(waitForEvent(GameEvent::RequestPlayerMsg));
        ASSERT_TRUE(waitUntil([&] { return hasLists; }));
        send(ESceneEvent::OpenLobbyScene);
        ASSERT_TRUE(waitUntil([] { return scenes().mCurState == ESCENESTATE::LOBBY; }));
    }

    bool hasLists = false;
    GameServer server{"content/tables", path("accounts")};
    std::vector<std::pair<GameEvent, Args>> events;
};

TEST_F(ScenesTest, NewPlayerRegistersAndReceivesAllLists) {
    using enum messageID;
    std::string log;
    const LogListener everything([&log](LogLevel, std::string_view line) { log += line; });
    const messageID lists[] = {Splayer, SguideList, SroleList, SbagList, SdungeonList, SnpcList, SalchemyInfo,
                               SfarmInfo, StaskInfo, SshopInfo, SraffleInfo, SsevenInfo, SmailList, SmissionInfo,
                               SsignInfo, SrelicInfo, SdrugHoleInfo, SstoreInfo, SsuitRaffle};
    std::vector<messageID> received;
    for (const messageID list : lists)
        Router::GetInstance().OnMsg(list, [&received, list](const std::string&) { received.push_back(list); }, nullptr);

    send(ESceneEvent::EnsureLogin, {"tom's code"});
    ASSERT_TRUE(waitForEvent(GameEvent::OpenRegedit));
    send(ESceneEvent::EnterRegedit, {"Tom Thumb", "none"});
    ASSERT_TRUE(waitForEvent(GameEvent::RegeditFail));
    send(ESceneEvent::EnterRegedit, {"Tom Thumb", "110101199003070011"});
    ASSERT_TRUE(waitForEvent(GameEvent::NickNameOpen));
    send(ESceneEvent::CreateName, {""});
    ASSERT_TRUE(waitForEvent(GameEvent::NickNameFail));
    send(ESceneEvent::CreateName, {"Däumling"});
    ASSERT_TRUE(waitForEvent(GameEvent::RequestPlayerMsg));
    EXPECT_EQ((*findEvent(GameEvent::SendBuringPointEvent))[0], Value("LoginbyActiveUser"));
    EXPECT_TRUE(findEvent(GameEvent::OpenLoadingUI));

    ASSERT_TRUE(waitUntil([&] { return received.size() == std::size(lists); }));
    EXPECT_THAT(received, testing::ElementsAreArray(lists));
    EXPECT_EQ(player().mName, "Däumling");
    EXPECT_GT(player().mUid, 0);
    EXPECT_NEAR(static_cast<double>(LobbyMessageMgr::GetInstance().mTime), static_cast<double>(server.time()), 2);

    send(ESceneEvent::OpenLobbyScene);
    ASSERT_TRUE(waitUntil([] { return scenes().mCurState == ESCENESTATE::LOBBY; }));
    EXPECT_EQ(*findEvent(GameEvent::OpenLobbyUI), Args{1});
    for (const char* secret : {"tom's code", "Tom Thumb", "110101199003070011"}) EXPECT_EQ(log.find(secret), std::string::npos);
}

TEST_F(ScenesTest, ExternalAccountSignsIn) {
    send(ESceneEvent::LoginFacebookRequest, {"outsider"});
    ASSERT_TRUE(waitForEvent(GameEvent::NickNameOpen));  // without registration
    server.editAccount("outsider@outsider", [](server::Account& account) { EXPECT_GT(account.daysignin(), 0); });
    protectedSettings().set("userId", "outsider");
    clearEvents();
    send(ESceneEvent::LoginGoogle);
    ASSERT_TRUE(waitForEvent(GameEvent::NickNameOpen));
}

TEST_F(ScenesTest, InvalidBattleArgumentsAreRejected) {
    const auto before = scenes().mCurState;
    for (const Args& body : {Args{}, Args{"one"}, Args{int64_t{1}, "found"}}) {
        EXPECT_ANY_THROW(scenes().SendMsg(ESceneEvent::EnterBattle, body));
        EXPECT_EQ(scenes().mCurState, before);
    }
}

TEST_F(ScenesTest, AnnouncementIsReportedInEveryCase) {
    const std::pair<const char*, Args> cases[] = {
        {R"({"data": {}})", {1, ""}},
        {R"({"data": {"announce": "unseen"}})", {1, ""}},
        {R"({"data": {"state": 2, "announce": "closed today"}})", {2, "closed today"}},
        {R"({"data": {"state": "two"}})", {3}},
        {"{}", {3}},
        {"[1]", {3}},
        {"<html>", {3}},
    };
    const char* reply = "";
    LocalWebServer service;
    service.Post("/", [&](const auto& request, auto& answer) {
        EXPECT_TRUE(request.body.starts_with("{\"language\":")) << request.body;
        answer.set_content(reply, "application/json");
    });
    const std::string here = "http://127.0.0.1:" + std::to_string(service.start());
    const auto answer = [&](const std::string& address) {
        clearEvents();
        send(ESceneEvent::RequestDataCenter, {address});
        EXPECT_TRUE(waitForEvent(GameEvent::RequestDataCenter));
        return findEvent(GameEvent::RequestDataCenter) ? *findEvent(GameEvent::RequestDataCenter) : Args();
    };
    for (const auto& [body, expected] : cases) {
        reply = body;
        EXPECT_EQ(answer(here + "/"), expected) << body;
    }
    for (const std::string& wrong : {here + "/nothing", std::string("http://127.0.0.1:1/"), std::string("no address")})
        EXPECT_EQ(answer(wrong), Args{3}) << wrong;
}

TEST_F(ScenesTest, SecondAccountSeesNoOldData) {
    enterLobby("first");
    const int64_t first = player().mUid;
    send(ESceneEvent::ExitLobby);
    EXPECT_EQ(scenes().mCurState, ESCENESTATE::LOGIN);
    EXPECT_EQ(LobbyMessageMgr::GetInstance().mTime, 0);
    ASSERT_TRUE(waitForEvent(GameEvent::OpenLoginUI));
    enterLobby("the second");
    EXPECT_EQ(*findEvent(GameEvent::OpenLobbyUI), Args{3});
    EXPECT_NE(player().mUid, first);
    EXPECT_EQ(player().mName, "Hero10");

    clearEvents();
    server.closeConnections();  // the second account must reconnect
    ASSERT_TRUE(waitForEvent(GameEvent::RefreshScene));
    EXPECT_EQ(player().mName, "Hero10");
}

/// Scripts do this when the player is signed out during a battle.
TEST_F(ScenesTest, AScriptMayGoToTheLoginSceneWithoutALogout) {
    enterLobby("Tom");
    const int64_t tom = player().mUid;
    player().mHeroDict.try_emplace(99);  // must be gone after the next sign-in
    Router::GetInstance().CloseSocket();
    send(ESceneEvent::SignReGet);  // cannot be sent, and must not be sent later for another account
    send(ESceneEvent::EnterLogin);
    ASSERT_TRUE(waitForEvent(GameEvent::OpenLoginUI));
    enterLobby("Tom");
    EXPECT_EQ(player().mUid, tom);
    EXPECT_EQ(player().GetHero(99), nullptr);

    clearEvents();
    server.closeConnections();
    ASSERT_TRUE(waitForEvent(GameEvent::RefreshScene));
    networkFrames(10);
    EXPECT_FALSE(findEvent(GameEvent::SignReGet));
}

TEST_F(ScenesTest, ScreensOpenWhenTheDownloadsWereDeleted) {
    enterLobby("Tom");
    removeFiles(ResConfig::externalResDir());
    clearEvents();
    send(ESceneEvent::ExitLobby);
    ASSERT_TRUE(waitForEvent(GameEvent::OpenLoginUI));
    EXPECT_LT(findEvent(GameEvent::OpenLoadingUI), findEvent(GameEvent::CloseLoadingUI)) << "nothing closes it afterwards";
}

TEST_F(ScenesTest, RefusalIsReportedOnce) {
    send(ESceneEvent::EnsureLogin1, {"Tom"});
    ASSERT_TRUE(waitForEvent(GameEvent::NickNameOpen));
    int refusals = 0;
    NotifyMgr::GetInstance().OnMsg(GameEvent::LoginPassFail, [&](const Args&) { ++refusals; }, Value("count"));
    send(ESceneEvent::EnsureLogin1, {"@"});
    ASSERT_TRUE(waitForEvent(GameEvent::LoginPassFail));
    networkFrames(10);
    EXPECT_EQ(refusals, 1);
}

TEST_F(ScenesTest, ConnectionFromAScriptRequiresRegistration) {
    Router::GetInstance().CreateSocket(SocketType::TCP, {0, "127.0.0.1", int64_t{server.port()}});
    ASSERT_TRUE(waitUntil([] { return Router::GetInstance().IsOpen(); }));
    send(ESceneEvent::EnsureLogin, {"Tom"});
    EXPECT_TRUE(waitForEvent(GameEvent::OpenRegedit));
}

TEST_F(ScenesTest, EachConnectionBringsOneSignIn) {
    int answers = 0;
    Router::GetInstance().OnMsg(messageID::Slogin, [&](const std::string&) { ++answers; }, nullptr);
    send(ESceneEvent::EnsureLogin1, {"Tom"});
    ASSERT_TRUE(waitForEvent(GameEvent::NickNameOpen));
    Router::GetInstance().CloseSocket();
    send(ESceneEvent::EnsureLogin1, {"Jerry"});
    ASSERT_TRUE(waitUntil([&] { return answers == 2; }));
    networkFrames(200);
    EXPECT_EQ(answers, 2);

    const auto scene = scenes().mCurScene;
    scenes().InitData();  // as when a script initialises the scenes again, over the same connection
    EXPECT_EQ(scenes().mCurScene, scene);
    send(ESceneEvent::EnsureLogin1, {"Jerry"});
    EXPECT_TRUE(waitUntil([&] { return answers == 3; }));
}

TEST_F(ScenesTest, AccountCanChangeBeforeTheLobby) {
    for (const char* name : {"Tom", "Jerry"}) {
        clearEvents();
        bool isComplete = false;
        Object listener;
        Router::GetInstance().OnMsg(messageID::SsuitRaffle, [&](const std::string&) { isComplete = true; }, &listener);
        send(ESceneEvent::EnsureLogin1, {name});
        ASSERT_TRUE(waitForEvent(GameEvent::NickNameOpen));
        send(ESceneEvent::CreateName, {name});
        ASSERT_TRUE(waitUntil([&] { return isComplete; }));
        Router::GetInstance().UnMsg(messageID::SsuitRaffle, &listener);
        EXPECT_EQ(player().mName, name);
        EXPECT_EQ(player().GetHero(99), nullptr) << name;
        player().mHeroDict.try_emplace(99);  // as if this account had an additional hero
    }
}

TEST_F(ScenesTest, LobbyLoadsAfterAnEarlyDisconnect) {
    enterLobby("Tom");
    send(ESceneEvent::ExitLobby);
    ASSERT_TRUE(waitForEvent(GameEvent::OpenLoginUI));
    NotifyMgr::GetInstance().OnMsg(GameEvent::RequestPlayerMsg, [this](const Args&) {
        server.closeConnections();
        send(ESceneEvent::OpenLobbyScene);  // scripts may open the lobby before the lists have arrived
    }, Value("hasty"));
    send(ESceneEvent::EnsureLogin1, {"Tom"});
    ASSERT_TRUE(waitUntil([] { return scenes().mCurState == ESCENESTATE::LOBBY; }));
    EXPECT_TRUE(waitUntil([] { return player().mCurHero && !GoodDataMgr::GetInstance().SortGoodsLst().empty(); }));
}

TEST_F(ScenesTest, EndedSessionIsNotReconnected) {
    send(ESceneEvent::EnsureLogin1, {"kicked"});
    ASSERT_TRUE(waitForEvent(GameEvent::NickNameOpen));
    server.kick("kicked", 1);  // also ends the session before the lobby is open
    ASSERT_TRUE(waitForEvent(GameEvent::OpenErrorView));
    enterLobby("kicked");
    EXPECT_FALSE(findEvent(GameEvent::OpenErrorView));
    clearEvents();
    server.kick("kicked", 2);
    ASSERT_TRUE(waitForEvent(GameEvent::OpenErrorView));
    EXPECT_EQ(*findEvent(GameEvent::OpenErrorView), Args{2});
    networkFrames(300);
    EXPECT_FALSE(findEvent(GameEvent::NetReConnect));
    send(ESceneEvent::ExitLobby);
    EXPECT_FALSE(scenes().mInLoginOut);
    enterLobby("kicked");
}

TEST_F(ScenesTest, ARefusedSignInChangesNothing) {
    send(ESceneEvent::EnsureLogin1, {"@"});
    ASSERT_TRUE(waitForEvent(GameEvent::LoginPassFail));
    EXPECT_EQ(player().mUid, 0);
    enterLobby("someone");
}

TEST_F(ScenesTest, AnUnreachableServerCanBeReplaced) {
    send(ESceneEvent::EnterIp, {"127.0.0.1", int64_t{1}});
    send(ESceneEvent::EnsureLogin1, {"patient"});
    // Directly in the event, as a script might do.
    NotifyMgr::GetInstance().OnMsg(GameEvent::NetClosed, [&](const Args&) {
        send(ESceneEvent::EnterIp, {"127.0.0.1", int64_t{server.port()}});
        send(ESceneEvent::EnsureLogin1, {"patient"});
    }, &scenes());
    ASSERT_TRUE(waitForEvent(GameEvent::NetClosed));
    ASSERT_TRUE(waitForEvent(GameEvent::NickNameOpen));
    enterLobby("patient");
}

TEST_F(ScenesTest, InvalidRepliesChangeNothing) {
    enterLobby("steady");
    const std::string name = player().mName;
    for (const auto* rows : {&globalReplyHandlers(), &lobbyReplyHandlers()})
        for (const ReplyHandler& reply : *rows) {
            if (reply.id == messageID::Slogout || reply.id == messageID::SdeleteCancel) continue;
            problems.clear();
            Router::GetInstance().RecvMsg(SocketType::TCP, static_cast<uint16_t>(reply.id), "\xFF\xFF");
            EXPECT_EQ(problems.size(), 1u) << enumText(reply.id);
        }
    EXPECT_EQ(player().mName, name);
    EXPECT_EQ(scenes().mCurState, ESCENESTATE::LOBBY);
    send(ESceneEvent::EnterMatch);
    EXPECT_EQ(scenes().mCurState, ESCENESTATE::LOBBY);
}

TEST_F(ScenesTest, LoadingScreenHasAMinimumTime) {
    std::string done;
    LoadingHelper& helper = LoadingHelper::GetInstance();
    helper.CloseLoading([&] { done += "a"; });
    EXPECT_EQ(done, "a");
    helper.BeginLoading(100);
    helper.CloseLoading([&] { done += "b"; });
    helper.CloseLoading([&] { done += "c"; });
    frames(3);
    EXPECT_EQ(done, "a");
    helper.BeginLoading(100);  // cancels the callbacks that were still waiting
    helper.CloseLoading([&] { done += "d"; });
    frames(3);
    EXPECT_EQ(done, "a");
    frames(4);
    EXPECT_EQ(done, "ad");
}
