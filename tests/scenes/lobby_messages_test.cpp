#include <google/protobuf/message.h>

#include "flow/scene_mgr.h"
#include "lobby/lobby_test.h"
#include "lobby/player_data_mgr.h"
#include "net/message.pb.h"
#include "net/network_test.h"
#include "net/scripted_server.h"
#include "net/request.h"
#include "net/router.h"
#include "platform/files/storage.h"
#include "scenes/lobby_requests.h"
#include "scenes/lobby_scene.h"

/// The lobby scene with a scripted server: checks which messages requests send, and which events replies raise.
class LobbyMessagesTest : public NetworkFixture<LobbyTest> {
   protected:
    LobbyMessagesTest() {
        protectedSettings().open(path("secrets.json"), true);
        SceneMgr::callbacks().regNetNotifys(scenes());
        scenes().mCurState = ESCENESTATE::LOBBY;
        scenes().mCurScene = std::make_shared<LobbyScene>();
        scenes().mCurScene->onEnable({});
        run(R"(
            function ask(event, arguments) SceneMgr.GetInstance:SendMsg(ESceneEvent[event], arguments) end
            function say(name, fields)
                local id = messageID['S' .. name:sub(1, 1):lower() .. name:sub(2)]
                Router.GetInstance:RecvMsg(SocketType.TCP, id, ProtobufExtention.Deserialize(_G['s' .. name](fields)))
            end)");
        events();
    }
    static SceneMgr& scenes() { return SceneMgr::GetInstance(); }

    /// Accepts a connection and reads the sign-in that starts each one.
    void accept() {
        ASSERT_TRUE(waitUntil([&] { return server.hasPendingConnection(0); }));
        server.accept();
        ASSERT_TRUE(waitUntil([&] { return server.hasData(0); }));
        EXPECT_TRUE(nextMessage().starts_with("1001 0A 03 74 6F 6D"));
    }
    void connect() {
        LobbyMessageMgr::GetInstance().mLoginCode = "tom";
        Router::GetInstance().CreateSocket(SocketType::TCP, {1, server.url()});
        accept();
    }
    testing::AssertionResult waitForEvent(const char* event) {
        return waitUntil([&] { return events().find(event) != std::string::npos; });
    }
    /// Returns the id and the bytes of the next message that is not a heartbeat.
    std::string nextMessage() {
        for (;;) {
            const std::string header = server.read(6);
            if (header.size() < 6) return "nothing";
            const auto at = [&](size_t i) { return static_cast<uint8_t>(header[i]); };
            std::string line = std::to_string(at(0) << 8 | at(1));
            for (const char byte : server.read(size_t{at(4)} << 8 | at(5)))
                line += fmt::format(" {:02X}", static_cast<uint8_t>(byte));
            if (line != "1005") return line;
        }
    }

    ScriptedServer server;
};

TEST_F(LobbyMessagesTest, RequestsCarryTheirArgumentsOrAreNotSent) {
    connect();
    const LobbyCase cases[] = {
        {"ask('DrugPutIn', {5, 2})", "7007 08 05 10 02"},
        {"ask('DrugUse', {5, 2})", "7020 08 02 10 05"},  // the message has the two values in reverse order
        {"ask('DrugSpeedUp', {3, 2, 0})", "7011 08 03 10 02"},
        {"ask('TaskGetReward', {(1 << 32) + 7})", "11003 08 07"},
        {"ask('MissionStart', {5, {11, 12, 13}})", "10003 08 05 12 03 0B 0C 0D"},
        {"ask('EquipAdvance', {0, {7, 7}})", "4003 12 02 07 07"},
        {"ask('FarmGain', {{}})", "9007"},
        {"ask('TestAddProps', {'abc'})", "0 0A 03 61 62 63"},
        {"ask('CreateName', {12})", "1020 0A 02 31 32"},
        {"ask('Mails')", "14001"},
        {"ask('CDeleteUser', {})", "1015"},
        {"ask('GuideStep', {5, 3})", "17003 08 05 10 03"},
        {"ask('EnterDungeon', {1203})", "5003 08 B3 09"},
    };
    for (const auto& [code, expected] : cases) {
        for (const char* wrong : {"ask('DrugUse', {5})", "ask('DrugUse', {5, '2'})", "ask('DrugUse', {5.5, 2})",
                                  "ask('DrugUse', 5)", "ask('FarmGain', {3})", "ask('FarmGain', {{1, 'x'}})",
                                  "ask('PowerBuy', {'x'})",
                                  "ask('CreateName')", "ask('EnterDungeon', {'x'})", "ask('GuideStep', {5})",
                                  "Router.GetInstance:SendMsg(1003, 5)", "Router.GetInstance:SendMsg(70000)"})
            EXPECT_NE(run(wrong), "") << wrong;
        for (const char* unsent : {"ask('UnloadEquip', {1, 2})", "ask('EatFood')", "ask('PlayerChange')",
                                   "ask('NickName', {'Tom'})"})
            EXPECT_EQ(run(unsent), "");
        EXPECT_EQ(run(code), "");
        EXPECT_EQ(nextMessage(), expected) << code;
    }
    EXPECT_EQ(PlayerDataMgr::GetInstance().mName, "Tom");
}

TEST_F(LobbyMessagesTest, EveryRequestFillsItsFields) {
    for (const auto& [name, number] : enumTypeOf<ESceneEvent>().members) {
        const LobbyRequest* row = lobbyRequestFor(static_cast<ESceneEvent>(number));
        if (!row) continue;
        const auto request = newMessage(row->id);
        ASSERT_EQ(static_cast<size_t>(request->GetDescriptor()->field_count()), row->fields.size()) << name;
        Args arguments;
        for (const char* field : row->fields) {
            const auto* found = request->GetDescriptor()->FindFieldByName(field);
            ASSERT_TRUE(found) << name << " " << field;
            const Value number7 = int64_t{7};
            arguments.push_back(found->is_repeated() ? Value(std::make_shared<Args>(Args{number7})) : number7);
        }
        EXPECT_NO_THROW(makeRequest(row->id, row->fields, arguments)) << name;
    }
}

TEST_F(LobbyMessagesTest, RepliesRaiseScreenEvents) {
    rows<ItemConfig>("id type equipSlot", {"1 1 0", "101 10 1", "102 10 2"});
    const LobbyCase cases[] = {
        {"say('RoleLvUp')", "LvUpSuccess"},
        {"say('RoleLvUp', {result = 3})", "ShowNetMsg:LvLimit"},
        {"say('RoleLvUp', {result = 4})", ""},
        {"say('RoleUpdate')", "UpdateEquip UpdateActor"},
        {"say('RoleUnlock', {result = 6})", "ShowNetMsg:NotFoundRole"},
        {"say('BagUpdate', {items = {{uid = 1, id = 101, num = 1}, {uid = 2, id = 102, num = 1}, {uid = 3, id = 1, num = 5}, "
         "{uid = 4, id = 999, num = 1}}})",
         "UpdateEquip UpdateEquip RefreshPackage UpdateAdvanced"},
        {"say('BagUpdate', {items = {{uid = 1, id = 101}}})", "ChangeEquip RefreshPackage UpdateAdvanced"},
        {"say('EquipUpgrade', {result = 1})", "FinishAdvanced:False:message list"},
        {"say('EquipStar', {items = {{id = 1}}})", "FinishStar:True:message list"},
        {"say('EquipReset', {result = 1})", "ResetEquipReward:message list"},
        {"say('DrugUse')", "UseDrugReward DrugUse"},
        {"say('AlchemyMake')", "MakeAlchemyReward:message list"},
        {"say('AlchemyMake', {extra = {{id = 1}}})", "MakeAlchemyBigReward:message list:message list"},
        {"say('FarmGain')", "ShowReward:message list"},
        {"say('FarmRipening')", "ShowMsg:灵泉不足"},
        {"say('FarmRipening', {result = 1, rewards = {{id = 1}}})", ""},
        {"say('GiftBuy')", "GiftUpdate FinishTaskReward:message list"},
        {"say('GiftBuy', {result = 4})", "ShowMsg:32"},
        {"say('StoreBuy', {result = 4})", "NetMsgResult:NotEnogouhCost"},
        {"say('Delete', {result = 1})", "NetMsgResult:Fail"},
        {"say('MissionFinish', {result = 8})", "MissionFinish:message list"},
        {"say('SignReGet', {result = 1})", "SignReGet:message list"},
        {"say('CreateName', {result = 16, nickName = 'Tom'})", "NickNameFail:Tom"},
        {"say('CreateName', {nickName = 'Däumling'})", "NickNameSuccess"},
        {"say('DungeonStart')", ""},  // ignored: no battle was requested
        {"say('DeleteCancel')", ""},
    };
    for (const auto& [code, expected] : cases) {
        EXPECT_EQ(run(code), "") << code;
        EXPECT_EQ(events(), expected) << code;
    }
    EXPECT_EQ(PlayerDataMgr::GetInstance().mName, "Däumling");
    EXPECT_TRUE(scenes().mDeleteCancel);
}

TEST_F(LobbyMessagesTest, ForgetsARefusedDungeon) {
    const auto isEntered = testing::Contains("cannot enter the dungeon: the player has no hero");
    run("ask('EnterDungeon', {1}) say('DungeonStart', {result = 4}) say('DungeonStart')");
    EXPECT_THAT(problems, testing::Not(isEntered));
    run("ask('EnterDungeon', {1}) ask('EnterDungeon', {2}) say('DungeonStart', {result = 4}) say('DungeonStart')");
    EXPECT_THAT(problems, isEntered) << "the refusal of the first dungeon does not concern the second";
}

TEST_F(LobbyMessagesTest, ReconnectSignsInAndResendsPendingRequests) {
    connect();
    run("ask('SignReGet') ask('CreateName', {'Tom'}) ask('RoleSelect', {1}) ask('PowerBuy', {2}) ask('PowerBuy', {3})");
    for (const char* request : {"15005", "1020 0A 03 54 6F 6D", "2003 08 01", "12012 08 02", "12012 08 03"})
        EXPECT_EQ(nextMessage(), request);

    server.disconnect();
    accept();
    server.send(makePacket(1002, "\x10\x05\x18\x64"));  // player id 5, server time 100
    ASSERT_TRUE(waitUntil([&] { return LobbyMessageMgr::GetInstance().mTime == 100; }));
    EXPECT_EQ(nextMessage(), "1003");
    server.send(makePacket(1004, ""));
    ASSERT_TRUE(waitForEvent("RefreshScene"));
    for (const char* request : {"12012 08 03", "15005", "1020 0A 03 54 6F 6D"}) EXPECT_EQ(nextMessage(), request);

    // One request refused, the reply to another invalid.
    server.send(makePacket(12013, "\x08\x04") + makePacket(15006, "\xFF") + makePacket(1004, ""));
    ASSERT_TRUE(waitForEvent("RefreshScene"));
    EXPECT_EQ(nextMessage(), "1020 0A 03 54 6F 6D");

    server.send(makePacket(1002, "\x08\x01\x10\x06\x18\x65"));  // this time the server refuses the sign-in
    ASSERT_TRUE(waitForEvent("LoginPassFail"));
    EXPECT_EQ(LobbyMessageMgr::GetInstance().mTime, 100);
    EXPECT_EQ(PlayerDataMgr::GetInstance().mUid, 5);
}

TEST_F(LobbyMessagesTest, ReconnectReportsTheRemainingPlayTime) {
    connect();
    PlayerDataMgr& player = PlayerDataMgr::GetInstance();
    player.mLimitTime = 60;
    server.send(makePacket(1002, "\x28\x1E"));
    ASSERT_TRUE(waitUntil([&] { return player.mLimitTime == 30; }));
    EXPECT_EQ(events().find("PlayTimeLimit"), std::string::npos);
    server.send(makePacket(1002, ""));
    ASSERT_TRUE(waitForEvent("PlayTimeLimit"));
    player.mLimitTime = 0.01f;
    PlayerDataScript& clock = SceneObject::create().add<PlayerDataScript>();
    ASSERT_TRUE(waitForEvent("PlayTimeLimit"));
    clock.object().destroy();
    networkFrames(1);  // a destroyed component still runs until the end of the frame
    server.send(makePacket(1002, "\x28\x1E"));  // the next day
    ASSERT_TRUE(waitUntil([&] { return player.mLimitTime == 30; }));
}
