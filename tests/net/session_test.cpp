#include "foundation/notify_mgr.h"
#include "net/packet.h"
#include "net/net_manager.h"
#include "net/network_test.h"
#include "net/scripted_server.h"
#include "net/router.h"

namespace {
const std::string heartbeat("\x03\xED\0\0\0\0", 6);

PacketBlock read(PacketReader& reader, std::string_view bytes) {
    std::ranges::copy(bytes, reader.readBuffer());
    return reader.extractPackets(bytes.size());
}
}  // namespace

TEST(Packet, RoundTripsExactly) {
    EXPECT_EQ(makePacket(1005, ""), heartbeat);
    EXPECT_EQ(makePacket(0, "\x0A\x03" "abc"), std::string("\0\0\0\0\0\x05\x0A\x03" "abc", 11));

    const std::string stream = makePacket(1, "one") + makePacket(2, "") + makePacket(65535, std::string(300, 'x'));
    for (size_t cut = 0; cut <= stream.size(); ++cut) {
        PacketReader reader;
        ReceiveQueue inbox;
        std::vector<std::pair<uint16_t, std::string>> messages;
        for (const auto part : {std::string_view(stream).substr(0, cut), std::string_view(stream).substr(cut)}) {
            inbox.push(read(reader, part));
            while (const auto message = inbox.pop()) messages.emplace_back(message->id, message->body);
        }
        EXPECT_THAT(
            messages,
            testing::ElementsAre(std::pair(1, "one"), std::pair(2, ""), std::pair(65535, std::string(300, 'x'))))
            << "cut at " << cut;
    }
    PacketReader reader;
    const std::string large = makePacket(7, std::string(100'000, 'x')) + heartbeat;
    std::string_view left = large;
    for (; left.size() > 6; left.remove_prefix(std::min(PacketReader::ReadSize, left.size() - 6)))
        EXPECT_EQ(read(reader, left.substr(0, std::min(PacketReader::ReadSize, left.size() - 6))).bytes.size() % 100'006, 0u);
    EXPECT_EQ(read(reader, left).bytes, heartbeat);
    EXPECT_EQ(read(reader, heartbeat + std::string("\0\1\xFF\xFF\xFF\xFF", 6)).bytes, heartbeat);
    EXPECT_THROW(reader.checkNextLength(), FormatError);
}

class SessionTest : public NetworkTest {
   protected:
    SessionTest() {
        for (const GameEvent event : {GameEvent::NetConnect, GameEvent::NetReConnect, GameEvent::NetClosed})
            NotifyMgr::GetInstance().OnMsg(event, [this, event](const Args&) { events.push_back(event); }, nullptr);
    }
    using NetworkTest::waitUntil;
    testing::AssertionResult waitUntil(GameEvent event, long count = 1) {
        return waitUntil([&] { return std::ranges::count(events, event) == count; });
    }
    void connect() {
        router().CreateSocket(SocketType::TCP, {1, server.url()});
        server.accept();
        ASSERT_TRUE(waitUntil(GameEvent::NetConnect));
    }
    static Router& router() { return Router::GetInstance(); }

    ScriptedServer server;
    std::vector<GameEvent> events;
};

TEST_F(SessionTest, DeliversOneMessagePerFrame) {
    router().CreateSocket(SocketType::TCP, {int64_t{0}, "127.0.0.1", std::to_string(server.port)});
    server.accept();
    ASSERT_TRUE(waitUntil(GameEvent::NetConnect));

    router().SendMsg(messageID::CtestAdd, "abc");
    router().SendMsg(messageID::Cheart);
    EXPECT_EQ(server.read(15), makePacket(0, "abc") + heartbeat);

    std::vector<std::string> bodies;
    std::vector<int> arrivalFrames;
    router().OnMsg(messageID::Splayer, [&](const std::string& body) {
        bodies.push_back(body);
        arrivalFrames.push_back(frameCount);
    }, nullptr);
    server.send(makePacket(1004, "1") + makePacket(1004, "") + makePacket(2, "unknown") + makePacket(1004, "3").substr(0, 3));
    ASSERT_TRUE(waitUntil([&] { return bodies.size() == 2; }));
    server.send(makePacket(1004, "3").substr(3));
    ASSERT_TRUE(waitUntil([&] { return bodies.size() == 3; }));
    EXPECT_THAT(bodies, testing::ElementsAre("1", "", "3"));
    EXPECT_EQ(arrivalFrames[1], arrivalFrames[0] + 1);
}

TEST_F(SessionTest, SendsHeartbeatsAndClosesWithoutReplies) {
    connect();
    const auto readHeartbeats = [&](int count) {
        for (int i = 1; i <= count; ++i) {
            ASSERT_TRUE(waitUntil([&] { return server.hasData(0); }));
            ASSERT_EQ(server.read(6), heartbeat) << i;
        }
    };
    readHeartbeats(3);
    bool answered = false;
    router().OnMsg(messageID::Sheart, [&](const std::string&) { answered = true; }, nullptr);
    const auto replyTime = std::chrono::steady_clock::now();
    server.send(makePacket(1006, ""));
    ASSERT_TRUE(waitUntil([&] { return answered; }));
    readHeartbeats(3);
    const int before = frameCount;
    ASSERT_TRUE(waitUntil([&] { return server.hasData(0); }));
    EXPECT_EQ(server.read(6), "");
    EXPECT_GE(frameCount - before, 95);  // two seconds of the session's time
    EXPECT_GE(std::chrono::steady_clock::now() - replyTime, std::chrono::seconds(4)) << "a busy server needs time to reply";
    ASSERT_TRUE(waitUntil(GameEvent::NetReConnect));
    server.accept();
    ASSERT_TRUE(waitUntil(GameEvent::NetConnect, 2));
    readHeartbeats(1);  // the new connection starts with no missed heartbeats
    EXPECT_THAT(events, testing::ElementsAre(GameEvent::NetConnect, GameEvent::NetReConnect, GameEvent::NetConnect));
}

/// A reply that is missing although a later heartbeat was answered is lost.
TEST_F(SessionTest, TellsWhetherEverythingSentWasAnswered) {
    connect();
    const auto sendHeartbeat = [&] { router().SendMsg(messageID::Cheart); };
    const auto answerHeartbeat = [&] {
        const int64_t mark = router().sendMark() - 1;
        server.send(makePacket(1006, ""));
        return waitUntil([&] { return router().isAnswered(mark); });
    };
    sendHeartbeat();
    router().SendMsg(messageID::Cplayer);
    const int64_t mark = router().sendMark();
    ASSERT_TRUE(answerHeartbeat());  // that one was sent before the request
    EXPECT_FALSE(router().isAnswered(mark));
    sendHeartbeat();
    EXPECT_FALSE(router().isAnswered(mark));
    ASSERT_TRUE(answerHeartbeat());
    EXPECT_TRUE(router().isAnswered(mark));

    sendHeartbeat();  // unanswered: the next connection does not wait for it
    server.disconnect();
    ASSERT_TRUE(waitUntil(GameEvent::NetReConnect));
    server.accept();
    ASSERT_TRUE(waitUntil(GameEvent::NetConnect, 2));
    const int64_t later = router().sendMark();
    EXPECT_FALSE(router().isAnswered(later));
    sendHeartbeat();
    ASSERT_TRUE(answerHeartbeat());
    EXPECT_TRUE(router().isAnswered(later));
}

TEST_F(SessionTest, ReconnectsDespiteAnErrorInAListener) {
    connect();
    NotifyMgr::GetInstance().OnMsg(GameEvent::NetReConnect, [](const Args&) { throw FormatError("failed"); }, Value("script"));
    server.disconnect();
    EXPECT_TRUE(waitUntil(GameEvent::NetConnect, 2));
}

TEST_F(SessionTest, ReconnectsThreeTimes) {
    connect();
    const std::function<void()> losses[] = {
        [&] { server.disconnect(); },
        [&] { server.reset(); },
        [&] { server.send(makePacket(1004, "last words") + std::string("\x03\xEC\xFF\xFF\xFF\xFF", 6)); },  // invalid length
    };
    std::string received;
    router().OnMsg(messageID::Splayer, [&](const std::string& body) { received += body; }, nullptr);
    for (size_t i = 0; i < std::size(losses); ++i) {
        frameCount = 0;
        losses[i]();
        ASSERT_TRUE(waitUntil(GameEvent::NetReConnect, static_cast<long>(i) + 1));
        EXPECT_EQ(frameCount >= 50, i > 0) << i;  // the first attempt is immediate, the others follow after a second
        server.accept();
        ASSERT_TRUE(waitUntil(GameEvent::NetConnect, static_cast<long>(i) + 2));
    }
    EXPECT_EQ(received, "last words");
    server.disconnect();
    ASSERT_TRUE(waitUntil(GameEvent::NetClosed));
    networkFrames(200);
    EXPECT_FALSE(server.hasPendingConnection(0));

    router().SendMsg(messageID::Cplayer);  // dropped: there is no connection
    // Ignored: the session keeps the address of its server.
    router().CreateSocket(SocketType::TCP, {1, "tcp://nobody.invalid:1"});
    server.accept();
    ASSERT_TRUE(waitUntil(GameEvent::NetConnect, 5));
    router().SendMsg(messageID::Cheart);
    EXPECT_EQ(server.read(6), heartbeat);
    server.disconnect();
    ASSERT_TRUE(waitUntil(GameEvent::NetReConnect, 4));
    server.accept();
}

/// Messages are handed to the game one per frame. Those in the queue do not delay a reconnection.
TEST_F(SessionTest, ReconnectsWhileMessagesAreQueued) {
    connect();
    std::string bytes;
    for (int i = 0; i < 300; ++i) bytes += makePacket(1004, "");
    int heard = 0;
    router().OnMsg(messageID::Splayer, [&](const std::string&) { ++heard; }, nullptr);
    server.send(bytes);
    server.disconnect();
    ASSERT_TRUE(waitUntil(GameEvent::NetReConnect));
    EXPECT_LT(heard, 200);
    server.accept();
    ASSERT_TRUE(waitUntil([&] { return heard == 300; }));
}

/// An empty host name stands for ::1 and 127.0.0.1. The server listens at the second address only.
TEST_F(SessionTest, TriesEachAddressOfTheServer) {
    std::atomic<bool> isConnected = false;
    const auto connection = Tcp::TcpClient::Connect({"", std::to_string(server.port)}, {
        .OnOpen = [&] { isConnected = true; }, .OnClosed = [] {}, .OnBinary = [](PacketBlock) {}});
    Tcp::waitUntilNetworkIdle();
    EXPECT_TRUE(isConnected);
    connection->Close();
    Tcp::waitUntilNetworkIdle();  // the network thread logs the end of the connection
}

TEST_F(SessionTest, AnAbandonedConnectionDoesNotDisturbTheNext) {
    connect();
    for (int i = 0; i < 20; ++i) router().CreateSocket(SocketType::TCP, {1, server.url()});
    ASSERT_TRUE(waitUntil(GameEvent::NetConnect, 2));
    while (server.hasPendingConnection(0)) server.accept();  // some of the abandoned connections have reached the server
    router().SendMsg(messageID::Cheart);
    EXPECT_EQ(server.read(6), heartbeat);
    networkFrames(90);
    EXPECT_EQ(std::ranges::count(events, GameEvent::NetReConnect), 0);
}

TEST_F(SessionTest, AClosedSessionStaysClosed) {
    connect();
    router().OnMsg(messageID::Slogout, [](const std::string&) { router().CloseSocket(); }, nullptr);
    std::string bytes;
    for (int i = 0; i < 20; ++i) bytes += makePacket(1004, "");
    server.send(bytes + makePacket(1014, "") + makePacket(1014, ""));
    server.disconnect();  // no reconnection: the last message has closed the session
    networkFrames(200);
    EXPECT_FALSE(server.hasPendingConnection(0));
    EXPECT_THAT(events, testing::ElementsAre(GameEvent::NetConnect));
    connect();  // a new session can be opened
}

TEST_F(SessionTest, RejectsInvalidAddresses) {
    const Args wrong[] = {{}, {1}, {1, "somewhere"}, {"1", server.url()}, {1, "tcp://host"},
                          {0, "host", "12x"}, {0, "host", "70000"}, {0, "", 1}};
    for (const Args& args : wrong) EXPECT_ANY_THROW(router().CreateSocket(SocketType::TCP, args));
    connect();
}

TEST_F(SessionTest, CallsTheLastListenerFirstAndSkipsFailures) {
    std::string calls;
    const auto id = messageID::SbagList;
    SceneObject &a = SceneObject::create(), &b = SceneObject::create(), &c = SceneObject::create();
    router().OnMsg(id, [&](const std::string& body) { calls += "a" + body; }, &a);
    router().OnMsg(id, [&](const std::string&) { calls += "again"; }, &a);
    router().OnMsg(id, [&](const std::string&) { throw FormatError("no sBagList"); }, &b);
    router().OnMsg(id, [&](const std::string& body) { calls += "c" + body; }, &c);
    router().InitLuaCallBack([&](uint16_t number, const std::string& body) { calls += std::to_string(number) + body; });
    router().RecvMsg(SocketType::TCP, 3002, "!");
    router().OnLuaMsg(3002);
    router().UnMsg(id, &c);
    router().RecvMsg(SocketType::TCP, 3002, "?");
    EXPECT_EQ(calls, "c!a!a?3002?");
    EXPECT_THAT(problems, testing::Contains("message 3002 of 1 bytes: no sBagList"));
}
