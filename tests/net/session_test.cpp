#include "foundation/notify_mgr.h"
#include "net/packet.h"
#include "net/net_manager.h"
#include "net/network_test.h"
#include "net/scripted_server.h"
#include "net/router.h"

namespace {
const std::string beat("\x03\xED\0\0\0\0", 6);

PacketBlock read(PacketReader& reader, std::string_view bytes) {
    std::ranges::copy(bytes, reader.readBuffer());
    return reader.extractPackets(bytes.size());
}
}  // namespace

TEST(Frame, IsWrittenAndReadByteForByte) {
    EXPECT_EQ(makePacket(1005, ""), beat);
    EXPECT_EQ(makePacket(0, "\x0A\x03" "abc"), std::string("\0\0\0\0\0\x05\x0A\x03" "abc", 11));

    const std::string stream = makePacket(1, "one") + makePacket(2, "") + makePacket(65535, std::string(300, 'x'));
    for (size_t cut = 0; cut <= stream.size(); ++cut) {
        PacketReader reader;
        ReceiveQueue inbox;
        std::vector<std::pair<uint16_t, std::string>> seen;
        for (const auto part : {std::string_view(stream).substr(0, cut), std::string_view(stream).substr(cut)}) {
            inbox.push(read(reader, part));
            while (const auto message = inbox.pop()) seen.emplace_back(message->id, message->body);
        }
        EXPECT_THAT(
            seen, testing::ElementsAre(std::pair(1, "one"), std::pair(2, ""), std::pair(65535, std::string(300, 'x'))))
            << "cut at " << cut;
    }
    PacketReader reader;
    const std::string large = makePacket(7, std::string(100'000, 'x')) + beat;
    std::string_view left = large;
    for (; left.size() > 6; left.remove_prefix(std::min(PacketReader::ReadSize, left.size() - 6)))
        EXPECT_EQ(read(reader, left.substr(0, std::min(PacketReader::ReadSize, left.size() - 6))).bytes.size() % 100'006, 0u);
    EXPECT_EQ(read(reader, left).bytes, beat);
    EXPECT_EQ(read(reader, beat + std::string("\0\1\xFF\xFF\xFF\xFF", 6)).bytes, beat);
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
        router().CreateSocket(SocketType::TCP, {1, peer.url()});
        peer.accept();
        ASSERT_TRUE(waitUntil(GameEvent::NetConnect));
    }
    static Router& router() { return Router::GetInstance(); }

    ScriptedServer peer;
    std::vector<GameEvent> events;
};

TEST_F(SessionTest, CarriesMessagesBothWaysOneAFrame) {
    router().CreateSocket(SocketType::TCP, {int64_t{0}, "127.0.0.1", std::to_string(peer.port)});
    peer.accept();
    ASSERT_TRUE(waitUntil(GameEvent::NetConnect));

    router().SendMsg(messageID::CtestAdd, "abc");
    router().SendMsg(messageID::Cheart);
    EXPECT_EQ(peer.read(15), makePacket(0, "abc") + beat);

    std::vector<std::string> bodies;
    std::vector<int> when;
    router().OnMsg(messageID::Splayer, [&](const std::string& body) {
        bodies.push_back(body);
        when.push_back(frameCount);
    }, nullptr);
    peer.send(makePacket(1004, "1") + makePacket(1004, "") + makePacket(2, "unknown") + makePacket(1004, "3").substr(0, 3));
    ASSERT_TRUE(waitUntil([&] { return bodies.size() == 2; }));
    peer.send(makePacket(1004, "3").substr(3));
    ASSERT_TRUE(waitUntil([&] { return bodies.size() == 3; }));
    EXPECT_THAT(bodies, testing::ElementsAre("1", "", "3"));
    EXPECT_EQ(when[1], when[0] + 1);
}

TEST_F(SessionTest, BeatsAndLeavesAServerThatStaysSilent) {
    connect();
    for (int mark = 1; mark <= 3; ++mark) {
        ASSERT_TRUE(waitUntil([&] { return peer.hasData(0); }));
        ASSERT_EQ(peer.read(6), beat) << mark;
    }
    bool answered = false;
    router().OnMsg(messageID::Sheart, [&](const std::string&) { answered = true; }, nullptr);
    peer.send(makePacket(1006, ""));
    ASSERT_TRUE(waitUntil([&] { return answered; }));
    for (int mark = 1; mark <= 3; ++mark) {
        ASSERT_TRUE(waitUntil([&] { return peer.hasData(0); }));
        ASSERT_EQ(peer.read(6), beat) << "after the answer " << mark;
    }
    const int before = frameCount;
    ASSERT_TRUE(waitUntil([&] { return peer.hasData(0); }));
    EXPECT_EQ(peer.read(6), "");
    EXPECT_GE(frameCount - before, 95);  // two seconds of the session's clock
    ASSERT_TRUE(waitUntil(GameEvent::NetReConnect));
    peer.accept();
    ASSERT_TRUE(waitUntil(GameEvent::NetConnect, 2));
    ASSERT_TRUE(waitUntil([&] { return peer.hasData(0); }));
    EXPECT_EQ(peer.read(6), beat);  // the new line starts without a debt
    EXPECT_THAT(events, testing::ElementsAre(GameEvent::NetConnect, GameEvent::NetReConnect, GameEvent::NetConnect));
}

TEST_F(SessionTest, ComesBackThreeTimesAndThenWaitsForItsOwner) {
    connect();
    const std::function<void()> losses[] = {
        [&] { peer.disconnect(); },
        [&] { peer.reset(); },
        [&] { peer.send(makePacket(1004, "last words") + std::string("\x03\xEC\xFF\xFF\xFF\xFF", 6)); },  // no such length
    };
    std::string words;
    router().OnMsg(messageID::Splayer, [&](const std::string& body) { words += body; }, nullptr);
    for (size_t i = 0; i < std::size(losses); ++i) {
        frameCount = 0;
        losses[i]();
        ASSERT_TRUE(waitUntil(GameEvent::NetReConnect, static_cast<long>(i) + 1));
        EXPECT_EQ(frameCount >= 50, i > 0) << i;  // the first time at once, then a second later
        peer.accept();
        ASSERT_TRUE(waitUntil(GameEvent::NetConnect, static_cast<long>(i) + 2));
    }
    EXPECT_EQ(words, "last words");
    peer.disconnect();
    ASSERT_TRUE(waitUntil(GameEvent::NetClosed));
    networkFrames(200);
    EXPECT_FALSE(peer.hasPendingConnection(0));

    router().SendMsg(messageID::Cplayer);  // nobody hears it
    router().CreateSocket(SocketType::TCP, {1, "tcp://nobody.invalid:1"});  // it knows its server
    peer.accept();
    ASSERT_TRUE(waitUntil(GameEvent::NetConnect, 5));
    router().SendMsg(messageID::Cheart);
    EXPECT_EQ(peer.read(6), beat);
    peer.disconnect();
    ASSERT_TRUE(waitUntil(GameEvent::NetReConnect, 4));
    peer.accept();
}

/// What waits to be handed over, one a frame, holds up no reconnection.
TEST_F(SessionTest, ComesBackWhileItStillHasMuchToSay) {
    connect();
    std::string bytes;
    for (int i = 0; i < 300; ++i) bytes += makePacket(1004, "");
    int heard = 0;
    router().OnMsg(messageID::Splayer, [&](const std::string&) { ++heard; }, nullptr);
    peer.send(bytes);
    peer.disconnect();
    ASSERT_TRUE(waitUntil(GameEvent::NetReConnect));
    EXPECT_LT(heard, 200);
    peer.accept();
    ASSERT_TRUE(waitUntil([&] { return heard == 300; }));
}

TEST_F(SessionTest, AnAbandonedConnectionDoesNotDisturbTheNext) {
    connect();
    for (int i = 0; i < 20; ++i) router().CreateSocket(SocketType::TCP, {1, peer.url()});
    ASSERT_TRUE(waitUntil(GameEvent::NetConnect, 2));
    while (peer.hasPendingConnection(0)) peer.accept();  // some of the others came so far
    router().SendMsg(messageID::Cheart);
    EXPECT_EQ(peer.read(6), beat);
    networkFrames(90);
    EXPECT_EQ(std::ranges::count(events, GameEvent::NetReConnect), 0);
}

TEST_F(SessionTest, AClosedSessionStaysClosed) {
    connect();
    router().OnMsg(messageID::Slogout, [](const std::string&) { router().CloseSocket(); }, nullptr);
    std::string bytes;
    for (int i = 0; i < 20; ++i) bytes += makePacket(1004, "");
    peer.send(bytes + makePacket(1014, "") + makePacket(1014, ""));
    peer.disconnect();  // which is no reason to come back: the last word was that the session is over
    networkFrames(200);
    EXPECT_FALSE(peer.hasPendingConnection(0));
    EXPECT_THAT(events, testing::ElementsAre(GameEvent::NetConnect));
    connect();  // a new session can follow
}

TEST_F(SessionTest, RefusesWhatIsNoServer) {
    const Args wrong[] = {{}, {1}, {1, "somewhere"}, {"1", peer.url()}, {1, "tcp://host"}, {0, "host", "12x"}, {0, "host", "70000"}, {0, "", 1}};
    for (const Args& args : wrong) EXPECT_ANY_THROW(router().CreateSocket(SocketType::TCP, args));
    connect();
}

TEST_F(SessionTest, RoutesToTheLastListenerFirstAndPastOneThatFails) {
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
