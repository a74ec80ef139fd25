#include "server/game_server.h"

#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>

#include "game_test.h"
#include "platform/storage.h"
#include "server/client.h"

class ServerTest : public GameTest {
   protected:
    const std::string tables = PROJECT_DIR "/content/tables";
};

/// The lists that a client asks for once it has signed in, in its order.
constexpr int Lists[] = {1003,  17001, 2001,  3001,  5001,  6001,  8001,  9001, 11001, 12001,
                         13001, 16001, 14001, 10001, 15001, 18001, 7001, 19001, 13013};

TEST_F(ServerTest, SignsPlayersIn) {
    const GameServer server(tables, path("accounts"));
    Client client(server);
    EXPECT_EQ(client.signIn("@").result(), 1);
    const msg::sLogin login = client.signIn("u1@u1");
    EXPECT_EQ(login.result(), 0);
    EXPECT_EQ(login.isnew(), 0);
    EXPECT_EQ(login.regeditstate(), 0);
    EXPECT_EQ(login.time(), server.time());

    msg::cRegedit person;
    person.set_name("李明");
    person.set_idnum("110101199913011234");  // there is no 13th month
    EXPECT_EQ(client.ask<msg::sRegedit>(messageID::Cregedit, person).result(), msg::fail);
    person.set_idnum("11010119990301123X");
    const auto registered = client.ask<msg::sRegedit>(messageID::Cregedit, person);
    EXPECT_EQ(registered.result(), msg::ok);
    EXPECT_EQ(registered.playtime(), -1);

    msg::cCreateName name;
    name.set_nickname("云中客");
    EXPECT_EQ(client.ask<msg::sCreateName>(messageID::CcreateName, name).result(), msg::ok);
    EXPECT_EQ(client.ask<msg::sPlayer>(messageID::Cplayer).nickname(), "云中客");
    for (const int list : Lists) client.ask<msg::sPlayer>(static_cast<messageID>(list));
    EXPECT_EQ(client.ask<msg::sRoleList>(messageID::CroleList).roles_size(), 1);

    Client other(server);
    EXPECT_NE(other.signIn("u2@u2").playerid(), login.playerid());
    const auto refused = other.ask<msg::sCreateName>(messageID::CcreateName, name);
    EXPECT_EQ(refused.result(), msg::repeated_name);
    EXPECT_EQ(refused.nickname(), "云中客");

    EXPECT_NE(client.signIn("u1@u1").isnew(), 0);
}

TEST_F(ServerTest, AMinorPlaysAnHourADay) {
    GameServer server(tables, path("accounts"));
    Client client(server);
    client.signIn("kid");
    msg::cRegedit person;
    person.set_name("小明");
    person.set_idnum("110101201501011234");
    EXPECT_NEAR(client.ask<msg::sRegedit>(messageID::Cregedit, person).playtime(), 3600, 5);
    server.moveClock(3600);
    const int left = client.signIn("kid").playtime();
    EXPECT_TRUE(left == 0 || left == 3600) << left;  // the hour may have led into the next day
}

// Whoever sends rubbish loses his line at the most; the others play on.
TEST_F(ServerTest, OutlivesBadInput) {
    GameServer::Options impatient;
    impatient.silence = std::chrono::milliseconds(10);
    const GameServer other(tables, path("other"), impatient);
    Client silent(other);
    EXPECT_TRUE(silent.closed());

    GameServer server(tables, path("accounts"));
    Client huge(server);
    huge.sendBytes("\x03\xED\xFF\xFF\xFF\xFF");
    EXPECT_TRUE(huge.closed());
    Client(server).sendBytes("\x03");  // and gone

    // Before the sign-in only it and the heartbeat are answered; unknown numbers and broken bodies cost nothing.
    Client client(server);
    client.sendBytes(Client::frame(messageID::CbagList) + Client::frame(static_cast<messageID>(2), "x") +
                     Client::frame(messageID::Cheart));
    EXPECT_FALSE(client.wait(messageID::Sheart).empty());
    EXPECT_TRUE(client.others.empty());
    client.signIn("u1");
    client.sendBytes(Client::frame(messageID::CfarmPlant, "\xFF\xFF\xFF"));
    EXPECT_EQ(client.wait(messageID::SfarmPlant), "\x08\x01");  // refused

    // One byte at a time, then several frames at once.
    for (const char byte : Client::frame(messageID::Cheart)) client.sendBytes({&byte, 1});
    client.wait(messageID::Sheart);
    client.sendBytes(Client::frame(messageID::CbagList) + Client::frame(messageID::Cheart));
    client.wait(messageID::SbagList);
    client.wait(messageID::Sheart);
}

// No number that a client can send makes anything out of nothing, and none ends the server.
TEST_F(ServerTest, NoRequestMakesMoney) {
    GameServer server(tables, path("accounts"));
    Client client(server);
    client.signIn("u1");
    const auto wealth = [&] {
        std::map<int, int64_t> held;
        server.visit("u1", [&](server::Account& account) {
            held[1] = account.player().manastone();
            held[2] = account.player().manaair();
            held[6] = account.player().luck();
            for (const auto& item : account.bag().items()) held[item.id()] += item.num();
        });
        return held;
    };
    const auto before = wealth();
    const auto* schema = msg::cLogin::descriptor()->file();
    for (int i = 0; i < schema->message_type_count(); ++i) {
        const auto* type = schema->message_type(i);
        if (type->name()[0] != 'c' || type->field_count() == 0 || type->name() == "cLogin") continue;
        for (const int64_t number : {-1ll, 0x7fffffffll, -0x80000000ll}) {
            std::string body;  // every field holds this number, as a varint
            google::protobuf::io::StringOutputStream stream(&body);
            google::protobuf::io::CodedOutputStream out(&stream);
            for (int field = 1; field <= type->field_count(); ++field) {
                out.WriteTag(static_cast<uint32_t>(field) << 3);
                out.WriteVarint64(static_cast<uint64_t>(number));
            }
            out.Trim();
            const auto id = msg::messageID_descriptor()->FindValueByName("C" + type->name().substr(1));
            client.sendBytes(Client::frame(static_cast<messageID>(id->number()), body));
        }
    }
    client.ask<msg::sHeart>(messageID::Cheart);
    for (const auto& [item, count] : wealth()) EXPECT_LE(count, before.count(item) ? before.at(item) : 0) << item;
}

TEST_F(ServerTest, KeepsPushesWhileTheLineIsDown) {
    GameServer server(tables, path("accounts"));
    Client client(server);
    client.signIn("u1");
    client.ask<msg::sPlayer>(messageID::Cplayer);
    server.cutLines();
    EXPECT_TRUE(client.closed());
    server.visit("u1", [](server::Account& account) { account.mutable_player()->set_manastone(4321); });

    Client again(server);
    again.signIn("u1");
    EXPECT_TRUE(again.others.empty());
    EXPECT_EQ(again.ask<msg::sPlayer>(messageID::Cplayer).manastone(), 4321);
    EXPECT_EQ(again.push<msg::sPlayerUpdate>(messageID::SplayerUpdate).manastone(), 4321);

    // A second device ends the first one's session; so does a kick.
    Client second(server);
    second.signIn("u1");
    EXPECT_EQ(again.push<msg::sLogout>(messageID::Slogout).reason(), 1);
    EXPECT_TRUE(again.closed());
    server.kick("u1", 2);
    EXPECT_EQ(second.push<msg::sLogout>(messageID::Slogout).reason(), 2);
}

TEST_F(ServerTest, FilesTellNoCodes) {
    const std::string code = "../../secret@key";
    int64_t id = 0;
    {
        const GameServer server(tables, path("accounts"));
        Client client(server);
        id = client.signIn(code).playerid();
    }
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
        EXPECT_EQ(file.path().string().find("secret"), std::string::npos);
        if (file.is_regular_file()) {
            EXPECT_EQ(readFile(file.path()).value().find("secret"), std::string::npos) << file.path();
        }
    }
    const GameServer server(tables, path("accounts"));
    Client client(server);
    EXPECT_EQ(client.signIn(code).playerid(), id);
}
