/*
 * Runs a game server inside the test and talks to it through TestClient connections, to check
 * sign-in, saving, reconnecting and the handling of bad input and bad tables. A test builds a
 * GameServer on the tables and an accounts folder, signs in, sends requests, and compares replies
 * and pushes. What no reply shows is read with editAccount, whose callback gets the stored
 * account. A running server locks its accounts folder, so tests that restart it end the block of
 * the first server before they build the next. Messages about faulty files and rows are looked up
 * in `problems`.
 */
#include "server/game_server.h"

#include <gmock/gmock.h>
#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>

#include "game_test.h"
#include "net/request.h"
#include "platform/files/storage.h"
#include "server/set_server_time.h"
#include "server/test_client.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

// The server and its clients are local variables of a test, with the server declared first.
// Destruction runs in reverse order, so the clients disconnect before the server stops.
class ServerTest : public GameTest {
   protected:
    /// Returns the file of the only account.
    std::string accountFile() const {
        // The order of a directory iteration is unspecified, so with several accounts the result
        // would be arbitrary. Files that were set aside as ".json.damaged" have another extension
        // and are passed over.
        for (const auto& file : fs::directory_iterator(path("accounts")))
            if (file.path().extension() == ".json") return file.path();
        throw std::runtime_error("there is no account");
    }
    // Waits for the reply, so the seed is planted or refused when this returns. Plots count from 1
    // here, but from 0 in the account: plot 1 is farms(0).
    static msg::eResult plant(TestClient& client, int plot) {
        msg::cFarmPlant request;
        request.set_index(plot);
        request.set_id(6001);
        return client.request<msg::sFarmPlant>(messageID::CfarmPlant, request).result();
    }
    // Finds the request types by reflection, so a request that is added to the schema is tested
    // without a change here. cLogin is left out because it would switch the connection to another
    // account. The descriptors belong to protobuf and must not be deleted.
    static std::vector<const google::protobuf::Descriptor*> requests() {
        std::vector<const google::protobuf::Descriptor*> found;
        const auto* schema = msg::cLogin::descriptor()->file();
        for (int i = 0; i < schema->message_type_count(); ++i)
            if (const auto* type = schema->message_type(i); type->name()[0] == 'c' && type->name() != "cLogin")
                found.push_back(type);
        return found;
    }
    // Derives the name of the enum value from that of the message: cFarmPlant becomes CFarmPlant.
    // A message without such a value ends the test with an exception.
    static messageID idOf(const google::protobuf::Descriptor& request) {
        const auto* id = msg::messageID_descriptor()->FindValueByName("C" + request.name().substr(1));
        if (!id) throw std::runtime_error("messageID in message.proto lacks " + request.name());
        // Checks the opposite direction too: the message that newMessage creates for this id must
        // have the type that we started from.
        EXPECT_EQ(newMessage(static_cast<messageID>(id->number()))->GetDescriptor(), &request) << request.name();
        return static_cast<messageID>(id->number());
    }

    // Relative to the working directory, so the tests must be started in the folder that contains
    // content.
    const std::string tables = "content/tables";
};

TEST_F(ServerTest, SignsPlayersIn) {
    const GameServer server(tables, path("accounts"));
    TestClient client(server);
    EXPECT_EQ(client.signIn("@").result(), 1);
    // The time in the reply must lie between two readings of the server's clock. Comparing with
    // one reading would fail whenever a second passes in between.
    const int64_t before = server.time();
    const msg::sLogin login = client.signIn("u1@u1");
    EXPECT_EQ(login.result(), 0);
    // Despite its name, isnew is 0 for an account that was just created. The later sign-in with
    // the same code returns another value.
    EXPECT_EQ(login.isnew(), 0);
    EXPECT_EQ(login.regeditstate(), 0);
    EXPECT_GE(login.time(), before);
    EXPECT_LE(login.time(), server.time());

    msg::cRegedit person;
    person.set_name("李明");
    person.set_idnum("110101199913011234");  // invalid: month 13
    EXPECT_EQ(client.request<msg::sRegedit>(messageID::Cregedit, person).result(), msg::fail);
    person.set_idnum("11010119990301123X");
    const auto registered = client.request<msg::sRegedit>(messageID::Cregedit, person);
    EXPECT_EQ(registered.result(), msg::ok);
    // An adult gets -1, which means no limit. A minor gets the remaining seconds.
    EXPECT_EQ(registered.playtime(), -1);

    msg::cCreateName name;
    name.set_nickname("云中客");
    EXPECT_EQ(client.request<msg::sCreateName>(messageID::CcreateName, name).result(), msg::ok);
    EXPECT_EQ(client.request<msg::sPlayer>(messageID::Cplayer).nickname(), "云中客");
    using enum messageID;  // the lists that a client requests after signing in, in this order
    // The replies are not examined, so sPlayer serves as the reply type for all of them. What
    // counts is that an answer to each list arrives.
    for (const messageID list : {Cplayer, CguideList, CroleList, CbagList, CdungeonList, CnpcList, CalchemyInfo, CfarmInfo,
                                 CtaskInfo, CshopInfo, CraffleInfo, CsevenInfo, CmailList, CmissionInfo, CsignInfo, CrelicInfo,
                                 CdrugHoleInfo, CstoreInfo, CsuitRaffle})
        client.request<msg::sPlayer>(list);
    EXPECT_EQ(client.request<msg::sRoleList>(messageID::CroleList).roles_size(), 1);

    // A nickname may exist once on the server, so the second player is refused the name that the
    // first one took. The refusal repeats the requested name.
    TestClient other(server);
    EXPECT_NE(other.signIn("u2@u2").playerid(), login.playerid());
    const auto refused = other.request<msg::sCreateName>(messageID::CcreateName, name);
    EXPECT_EQ(refused.result(), msg::repeated_name);
    EXPECT_EQ(refused.nickname(), "云中客");

    // The account has existed since the first sign-in, so the value is no longer 0.
    EXPECT_NE(client.signIn("u1@u1").isnew(), 0);

    // The login is built by hand to set the language. It is sent on a connection that is already
    // signed in as u2, which then belongs to u3.
    msg::cLogin chinese;
    chinese.set_code("u3");
    chinese.set_language(2);
    other.request<msg::sLogin>(messageID::Clogin, chinese);
    EXPECT_EQ(other.request<msg::sMailList>(messageID::CmailList).mails(0).sender(), "云掌门");
}

TEST_F(ServerTest, AMinorPlaysAnHourADay) {
    GameServer server(tables, path("accounts"));
    // The test adds an hour to the clock below. From noon this stays within the same day, whereas
    // after midnight the allowance of a new day could apply.
    setToNoon(server);
    TestClient client(server);
    const int64_t before = server.time();
    client.signIn("kid");
    msg::cRegedit person;
    person.set_name("小明");
    // Digits 7 to 14 are the date of birth, here 1 January 2015.
    person.set_idnum("110101201501011234");
    const int left = client.request<msg::sRegedit>(messageID::Cregedit, person).playtime();
    EXPECT_LE(left, 3600);
    // Time that passes between the first clock reading and the reply may already be deducted. If 2
    // seconds passed, 3598 to 3600 are accepted.
    EXPECT_GE(left, 3600 - (server.time() - before));
    server.advanceClock(3600);
    EXPECT_EQ(client.signIn("kid").playtime(), 0);
}

// Invalid input costs at most the connection of its sender. Other players are not affected.
TEST_F(ServerTest, SurvivesInvalidInput) {
    GameServer server(tables, path("accounts"));
    TestClient huge(server);
    huge.sendBytes("\x03\xED\xFF\xFF\xFF\xFF");
    huge.waitForClose();
    TestClient(server).sendBytes("\x03");  // disconnects in the middle of a header

    TestClient stranger(server);
    // Before a sign-in, one unknown id costs the connection. After the sign-in below, the same id
    // is tolerated once.
    stranger.sendBytes(TestClient::frame(static_cast<messageID>(2), "x"));
    stranger.waitForClose();

    // Before the sign-in only sign-ins and heartbeats are answered.
    TestClient client(server);
    // The heartbeat marks the end: requests are answered in order, so a reply to the bag list
    // would have arrived before that to the heartbeat, and waitFor would have left it in
    // otherPackets.
    client.sendBytes(TestClient::frame(messageID::CbagList) + TestClient::frame(messageID::Cheart));
    EXPECT_FALSE(client.waitFor(messageID::Sheart).empty());
    EXPECT_TRUE(client.otherPackets.empty());
    client.signIn("u1");
    // In a varint, the high bit of a byte says that another byte follows. Here it is set in all
    // three, so the first field tag never ends and the body cannot be parsed. The request is still
    // answered, with a failure.
    client.sendBytes(TestClient::frame(messageID::CfarmPlant, "\xFF\xFF\xFF"));
    EXPECT_EQ(client.waitFor(messageID::SfarmPlant), "\x08\x01");  // result = fail
    // A single unknown request, as by an error in a script, is tolerated.
    client.sendBytes(TestClient::frame(static_cast<messageID>(2)));

    // Packets may arrive in single bytes or several at once.
    for (const char byte : TestClient::frame(messageID::Cheart)) client.sendBytes({&byte, 1});
    // This reply also shows that the unknown request before it did not close the connection.
    client.waitFor(messageID::Sheart);
    client.sendBytes(TestClient::frame(messageID::CbagList) + TestClient::frame(messageID::Cheart));
    client.waitFor(messageID::SbagList);
    client.waitFor(messageID::Sheart);
}

// No number in any request may create items or crash the server.
TEST_F(ServerTest, NoRequestCreatesItems) {
    GameServer server(tables, path("accounts"));
    TestClient client(server);
    client.signIn("u1");
    // Adds up what the player owns, by item id. The currencies, which are not stored in the bag,
    // are counted under the keys 1, 2 and 6. Several stacks of one item are summed, so moving
    // items between stacks changes nothing.
    const auto ownedItems = [&] {
        std::map<int, int64_t> counts;
        server.editAccount("u1", [&](server::Account& account) {
            counts[1] = account.player().manastone();
            counts[2] = account.player().manaair();
            counts[6] = account.player().luck();
            for (const auto& item : account.bag().items()) counts[item.id()] += item.num();
        });
        return counts;
    };
    const auto before = ownedItems();
    for (const auto* type : requests()) {
        if (type->field_count() == 0) continue;  // requests without fields may claim rewards
        // The values are -1 and the two limits of a 32-bit integer, at which sums and products in
        // a request handler would overflow.
        for (const int64_t number : {-1ll, 0x7fffffffll, -0x80000000ll}) {
            std::string body;  // sets every field to this number, as a varint
            google::protobuf::io::StringOutputStream stream(&body);
            google::protobuf::io::CodedOutputStream out(&stream);
            // Relies on fields that are numbered from 1 without gaps. The wire type in the low
            // three bits of the tag is 0, a varint. Where a field has another type, such as a
            // string, the parser treats the value as an unknown field.
            for (int field = 1; field <= type->field_count(); ++field) {
                out.WriteTag(static_cast<uint32_t>(field) << 3);
                // A negative number is extended to 64 bits, so -1 takes ten bytes. This is how
                // protobuf itself writes a negative int32.
                out.WriteVarint64(static_cast<uint64_t>(number));
            }
            // The stream reserves more of the string than it has written. Without this call, the
            // body would end in unused bytes when it is sent below.
            out.Trim();
            client.sendBytes(TestClient::frame(idOf(*type), body));
        }
    }
    // Waits until the server has handled all requests above, because the heartbeat is answered
    // after them.
    client.request<msg::sHeart>(messageID::Cheart);
    // Counts may fall, because requests may spend items. An item that was not owned before must
    // not appear at all.
    for (const auto& [item, count] : ownedItems()) EXPECT_LE(count, before.count(item) ? before.at(item) : 0) << item;
}

// Sends random requests. Afterwards no number is negative and no uid exists twice.
TEST_F(ServerTest, RandomRequestsKeepAccountsValid) {
    GameServer server(tables, path("accounts"), {.testCommands = true});
    // The fixed seed yields the same requests in each run, so a failure can be reproduced as long
    // as the schema stays the same.
    std::mt19937 random(7);
    const auto number = [&] {
        constexpr int Ids[] = {-1, 0, 101, 201, 601, 1000, 5101, 5201, 5401, 5501, 5601, 6001, 6002, 7102, 9999};
        // Two of three numbers are small, from 0 to 59, and fit counts, indexes and low ids. The
        // others come from the list, because random numbers would rarely hit a larger id that
        // exists.
        return random() % 3 ? static_cast<int>(random() % 60) : Ids[random() % std::size(Ids)];
    };
    // The clock advances 7 hours after each visit. The last visit thus begins 28 hours after the
    // first, so at least one change of day is included.
    for (int visit = 0; visit < 5; ++visit) {
        TestClient client(server);
        client.signInAsNewClient("u1");
        for (int i = 0; i < 400; ++i) {
            const auto all = requests();
            const auto& type = *all[random() % all.size()];
            const auto request = newMessage(idOf(type));
            for (int index = 0; index < type.field_count(); ++index) {
                const auto* field = type.field(index);
                const auto* access = request->GetReflection();
                if (field->cpp_type() == field->CPPTYPE_STRING)
                    access->SetString(request.get(), field,
                                      random() % 2 ? "pay " + std::to_string(number()) : "Tortoise");
                // Fields of other types, such as nested messages, stay unset.
                if (field->cpp_type() != field->CPPTYPE_INT32) continue;
                if (!field->is_repeated()) access->SetInt32(request.get(), field, number());
                // A list gets 0 to 3 numbers, so empty lists and duplicates occur as well.
                for (size_t count = random() % 4; field->is_repeated() && count > 0; --count)
                    access->AddInt32(request.get(), field, number());
            }
            client.sendBytes(TestClient::frame(idOf(type), request->SerializeAsString()));
        }
        client.request<msg::sHeart>(messageID::Cheart);
        server.editAccount("u1", [](server::Account& account) {
            const std::string text = account.DebugString();
            // The text form writes a field as "name: value", so this finds a negative number at
            // any depth of the account, including fields that are added later. A string cannot
            // match, because its value starts with a quotation mark.
            const size_t negative = text.find(": -");
            EXPECT_EQ(negative, text.npos) << text.substr(negative - 300, 330);
            std::map<int, int> uids;
            for (const auto& item : account.bag().items()) {
                // A stack that is used up must be removed, not kept with the number 0.
                EXPECT_GT(item.num(), 0);
                ++uids[item.uid()];
            }
            // Worn equipment is stored with the hero instead of in the bag. Counting both in one
            // map detects an item that was put on but also stayed in the bag.
            for (const auto& hero : account.roles().roles())
                for (const auto& item : hero.equips()) ++uids[item.uid()];
            for (const auto& [uid, count] : uids) EXPECT_EQ(count, 1) << uid;
        });
        server.advanceClock(7 * 3600);
    }
    // The account can be valid even though a handler failed on the way, so the messages are
    // checked too.
    for (const std::string& line : problems) EXPECT_THAT(line, testing::Not(HasSubstr("request handler failed")));
}

// A client that reconnects receives the pushes that it missed. A newly started client gets none: it requests all lists,
// and would treat updates of unknown items as new items.
TEST_F(ServerTest, SendsMissedPushesAfterAReconnect) {
    GameServer server(tables, path("accounts"));
    TestClient client(server);
    client.signInAsNewClient("u1");
    // Closes the connections before it edits the account, so that no client can receive the
    // pushes. It changes a number and removes an item, which leads to two kinds of push.
    const auto change = [&](int stones) {
        server.closeConnections();
        server.editAccount("u1", [&](server::Account& account) {
            account.mutable_player()->set_manastone(stones);
            account.mutable_bag()->mutable_items()->RemoveLast();
        });
    };
    change(4321);
    client.waitForClose();
    TestClient again(server);
    // signIn acts as a client that lost its connection and still has its lists, signInAsNewClient
    // as one that was just started.
    again.signIn("u1");
    // The missed pushes are not sent with the sign-in. They are expected after the player request
    // below.
    EXPECT_TRUE(again.otherPackets.empty());
    EXPECT_EQ(again.request<msg::sPlayer>(messageID::Cplayer).manastone(), 4321);
    EXPECT_EQ(again.lastPush<msg::sPlayerUpdate>(messageID::SplayerUpdate).manastone(), 4321);
    const auto bag = again.lastPush<msg::sBagUpdate>(messageID::SbagUpdate);
    ASSERT_EQ(bag.items_size(), 1);
    // A removed item is reported with the number 0, which tells the client to drop it.
    EXPECT_EQ(bag.items(0).num(), 0);
    change(5432);
    TestClient fresh(server);
    fresh.signInAsNewClient("u1");
    // Any push that was sent before this reply would be in otherPackets by now.
    fresh.request<msg::sHeart>(messageID::Cheart);
    EXPECT_TRUE(fresh.otherPackets.empty());

    // Signing in on another device ends the first session, as a kick does.
    TestClient second(server);
    second.signIn("u1");
    EXPECT_EQ(fresh.lastPush<msg::sLogout>(messageID::Slogout).reason(), 2);
    // The ended session keeps its connection but is treated as before a sign-in: the heartbeat is
    // answered and the bag list is not.
    fresh.sendBytes(TestClient::frame(messageID::CbagList) + TestClient::frame(messageID::Cheart));
    fresh.waitFor(messageID::Sheart);
    EXPECT_FALSE(fresh.otherPackets.contains(messageID::SbagList));
    server.kick("u1", 2);
    EXPECT_EQ(second.lastPush<msg::sLogout>(messageID::Slogout).reason(), 2);
}

/// A client closes a connection on which no reply arrives for some seconds, for example because the disk is busy. The server then
/// still handles the requests on it.
TEST_F(ServerTest, SendsPushesThatNobodyReceivedAgain) {
    GameServer server(tables, path("accounts"));
    // Held by a pointer so that the callback below can close the connection before the test ends.
    auto client = std::make_unique<TestClient>(server);
    client->signInAsNewClient("u1");
    server.editAccount("u1", [&](server::Account&) {  // on the server's thread, which reads the request only afterwards
        msg::cFarmPlant request;
        request.set_index(1);
        request.set_id(6001);
        client->sendBytes(TestClient::frame(messageID::CfarmPlant, request.SerializeAsString()));
        // The request is already on its way when the connection closes. The server is still busy
        // with this callback, so it handles the request later and sends the pushes to nobody.
        client.reset();
    });
    TestClient again(server);
    again.signIn("u1");
    again.request<msg::sPlayer>(messageID::Cplayer);
    // Shows that the request took effect although its sender was gone.
    EXPECT_EQ(again.request<msg::sFarmInfo>(messageID::CfarmInfo).farms(0).id(), 6001);
    again.request<msg::sHeart>(messageID::Cheart);
    EXPECT_TRUE(again.otherPackets.contains(messageID::SfarmUpdate));
    EXPECT_TRUE(again.otherPackets.contains(messageID::SbagUpdate));
}

/// The connection is lost after the server has handled a request, and the client repeats the request.
TEST_F(ServerTest, RepeatedRequestsChargeNothingTwice) {
    GameServer server(tables, path("accounts"));
    // Sends a request, drops the connection after the reply, reconnects and sends the same request
    // again. Returns the second reply, which must be a success. The last parameter passes the
    // reply type and is then overwritten, so its initial value does not matter.
    const auto repeat = [&]<class Reply>(messageID id, const google::protobuf::Message& request, Reply reply) {
        {
            TestClient client(server);
            client.signInAsNewClient("u1");
            client.request<Reply>(id, request);
        }
        TestClient client(server);
        // Must be signIn and not signInAsNewClient, because the repetition comes from the same
        // client after a reconnect.
        client.signIn("u1");
        client.request<msg::sPlayer>(messageID::Cplayer);
        reply = client.request<Reply>(id, request);
        EXPECT_EQ(reply.result(), msg::ok);
        return reply;
    };
    server::Account account;
    // Copies the account inside the callback, so the checks work on the test's own copy and not on
    // data of the server.
    const auto readAccount = [&] { server.editAccount("u1", [&](server::Account& stored) { account = stored; }); };
    readAccount();
    const int stones = account.player().manastone(), power = account.player().power(), costOfDungeon = 6;

    msg::cPowerBuy purchase;
    purchase.set_id(2);
    // The repetition gets the full reply with the purchased 60, as if it were the first. The
    // account below shows a single purchase: 50 stones less and 60 stamina more, not 100 and 120.
    EXPECT_EQ(repeat(messageID::CpowerBuy, purchase, msg::sPowerBuy()).items(0).num(), 60);
    readAccount();
    EXPECT_EQ(account.player().manastone(), stones - 50);
    EXPECT_EQ(account.player().power(), power + 60);

    msg::cDungeonStart start;
    start.set_id(1);
    EXPECT_GT(repeat(messageID::CdungeonStart, start, msg::sDungeonStart()).skills_size(), 0);
    readAccount();
    // One battle is charged: the stamina is 60 - 6 = 54 above the initial value. A second charge
    // would leave 48.
    EXPECT_EQ(account.player().power(), power + 60 - costOfDungeon);
    EXPECT_EQ(account.run().loot_size(), 3);

    repeat(messageID::CdungeonRebirth, msg::cDungeonRebirth(), msg::sDungeonRebirth());
    readAccount();
    EXPECT_EQ(account.run().revived(), 1);

    // The next battle costs stamina again.
    msg::cDungeonEnd report;
    report.set_id(1);
    repeat(messageID::CdungeonEnd, report, msg::sDungeonEnd());
    // The message equals the earlier one but is no repetition, because that battle has ended. The
    // two starts within this call count once, so two battles are charged in total: 60 - 2 * 6 =
    // 48.
    repeat(messageID::CdungeonStart, start, msg::sDungeonStart());
    readAccount();
    EXPECT_EQ(account.player().power(), power + 60 - 2 * costOfDungeon);
}

// Two servers on one folder would overwrite each other's files. The second must therefore fail in
// its constructor, while the first still exists.
TEST_F(ServerTest, LocksItsAccounts) {
    const GameServer server(tables, path("accounts"));
    EXPECT_THROW(GameServer(tables, path("accounts")), IoError);
}

TEST_F(ServerTest, FilesDoNotRevealLoginCodes) {
    // The code contains path separators, so it would lead out of the folder if it were used as a
    // file name.
    const std::string code = "../../secret@key";
    int64_t id = 0;
    {
        const GameServer server(tables, path("accounts"));
        TestClient client(server);
        id = client.signIn(code).playerid();
    }
    // The server has been destroyed, so everything that it writes at its end is searched as well.
    // Names of folders are checked too, contents just for regular files.
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
        EXPECT_EQ(file.path().string().find("secret"), std::string::npos);
        if (file.is_regular_file()) {
            EXPECT_EQ(readFile(file.path()).value().find("secret"), std::string::npos) << file.path();
        }
    }
    const GameServer server(tables, path("accounts"));
    TestClient client(server);
    // The same code must still lead to the same account after a restart, although it is not stored
    // in readable form.
    EXPECT_EQ(client.signIn(code).playerid(), id);
}

// Copies the files when a reply arrives: they must already contain the change, in case the server is killed.
TEST_F(ServerTest, SavesBeforeReplying) {
    const GameServer server(tables, path("accounts"));
    TestClient client(server);
    client.signInAsNewClient("u1");
    for (int plot = 1; plot <= 4; ++plot) {
        ASSERT_EQ(plant(client, plot), msg::ok);
        const std::string left = path("left" + std::to_string(plot));
        fs::create_directory(left);
        // The salt must be copied along, because a server refuses to start if it does not match
        // the accounts.
        for (const std::string& file : {accountFile(), path("accounts/salt")})
            fs::copy_file(file, left / fs::path(file).filename());
        // Uses the copy, because the running server still locks the original folder.
        GameServer next(tables, left);
        next.editAccount("u1", [&](server::Account& account) { EXPECT_EQ(account.farm().farms(plot - 1).id(), 6001); });
    }

    // Begins a battle, which the revival below needs.
    msg::cDungeonStart start;
    start.set_id(1);
    ASSERT_EQ(client.request<msg::sDungeonStart>(messageID::CdungeonStart, start).result(), msg::ok);

    // Changes that cannot be saved are refused.
    fs::rename(path("accounts"), path("away"));
    // A plain file now has the name of the folder, so nothing can be saved under that path while
    // the server keeps running.
    writeFile(path("accounts"), "in the way");
    client.request<msg::sFarmAuto>(messageID::CfarmAuto);
    msg::cFarmAuto request;
    request.set_index(1);
    request.set_autoplant(1);
    EXPECT_EQ(client.request<msg::sFarmAuto>(messageID::CfarmAuto, request).result(), msg::fail);
    // The refused change must be undone in memory too. Otherwise the client would see a setting
    // that is lost at the next start.
    EXPECT_EQ(client.request<msg::sFarmInfo>(messageID::CfarmInfo).farms(0).autoplant(), 0);
    // A refused revival would end the battle. The client loses the connection instead, and repeats the request.
    EXPECT_THROW(client.request<msg::sDungeonRebirth>(messageID::CdungeonRebirth), std::system_error);
    // The file must go first, because the folder cannot take its name back while the file exists.
    fs::remove(path("accounts"));
    fs::rename(path("away"), path("accounts"));
    TestClient again(server);
    again.signIn("u1");
    EXPECT_EQ(again.request<msg::sFarmAuto>(messageID::CfarmAuto, request).result(), msg::ok);
    EXPECT_EQ(again.request<msg::sDungeonRebirth>(messageID::CdungeonRebirth).result(), msg::ok);
}

TEST_F(ServerTest, RenamesDamagedFiles) {
    // The second round damages a new account while the file from the first is still there. It must
    // get another name, so that no earlier damaged file is overwritten.
    for (const char* aside : {".damaged", ".damaged2"}) {
        {
            const GameServer server(tables, path("accounts"));
            TestClient(server).signInAsNewClient("u1");
        }
        // Cutting the file after 2000 bytes leaves JSON that does not end, as after an interrupted
        // write.
        const std::string file = accountFile(), half = readFile(file)->substr(0, 2000);
        writeFile(file, half);
        // Drops earlier messages, because ElementsAre below accepts exactly one.
        problems.clear();
        const GameServer server(tables, path("accounts"));
        EXPECT_THAT(problems, ElementsAre(HasSubstr("is damaged")));
        EXPECT_EQ(readFile(file + aside), half);
    }
    {
        // Both damaged files were set aside, so a valid account is created again. The checks below
        // need an account that depends on the salt.
        const GameServer server(tables, path("accounts"));
        TestClient(server).signInAsNewClient("u1");
    }
    writeFile(path("accounts/salt"), std::string(32, '\0'));
    // Otherwise all players would get new accounts.
    EXPECT_THROW(GameServer(tables, path("accounts")), std::runtime_error);
    // A missing salt must not be replaced by a new one while there are accounts.
    fs::remove(path("accounts/salt"));
    EXPECT_THROW(GameServer(tables, path("accounts")), std::runtime_error);
}

TEST_F(ServerTest, ReadsAccountsOfOtherVersions) {
    int64_t id = 0;
    {
        const GameServer server(tables, path("accounts"));
        id = TestClient(server).signIn("u1").playerid();
    }
    // Position 1 is right after the opening brace, and the trailing comma joins the existing
    // fields. The unknown field must be ignored and not make the file count as damaged, or the
    // player would get a new id.
    writeFile(accountFile(), readFile(accountFile())->insert(1, R"("aquarium": {"fish": [{"id": 3}]},)"));
    const GameServer server(tables, path("accounts"));
    EXPECT_EQ(TestClient(server).signIn("u1").playerid(), id);
}

// Changes to an account's file take effect while the player is online.
TEST_F(ServerTest, ReloadsEditedFiles) {
    const GameServer server(tables, path("accounts"));
    TestClient client(server);
    client.signInAsNewClient("u1");
    const std::string file = accountFile();
    std::string text = readFile(file).value();
    // Writes the gift into the file as an administrator would with an editor, while the server has
    // the account loaded.
    writeFile(file, text.insert(1, R"("presents": [{"id": 5111, "num": 2}],)"));
    // The resolution of file times is low.
    fs::last_write_time(file, fs::last_write_time(file) + std::chrono::seconds(1));
    const auto update = client.lastPush<msg::sBagUpdate>(messageID::SbagUpdate);
    ASSERT_EQ(update.items_size(), 1);
    EXPECT_EQ(update.items(0).id(), 5111);
    // The gift must be gone from the file when the push arrives. Otherwise the next reload would
    // grant it again.
    EXPECT_EQ(readFile(file)->find("presents"), std::string::npos);
}

// Rows may be removed from the tables. Accounts that refer to them are repaired when the server starts.
TEST_F(ServerTest, DropsReferencesToRemovedRows) {
    const std::string copiedTables = path("tables");
    // The test changes tables, so it works on a copy and leaves those of the other tests
    // untouched.
    fs::copy(tables, copiedTables);
    {
        const GameServer server(copiedTables, path("accounts"));
        TestClient client(server);
        client.signInAsNewClient("u1");
        ASSERT_EQ(plant(client, 1), msg::ok);
    }
    for (const char* table : {"ItemConfig", "SeedConfig"}) {
        std::string text = readFile(copiedTables + "/" + table + ".txt").value();
        // The line break and the tab ensure that 6001 is matched as the id of a row and not as a
        // value in another column. The row is erased with the line break before it, and the one
        // after it still separates its neighbours.
        const size_t row = text.find("\n6001\t");
        writeFile(copiedTables + "/" + table + ".txt", text.erase(row, text.find('\n', row + 1) - row));
    }
    problems.clear();
    GameServer server(copiedTables, path("accounts"));
    EXPECT_THAT(problems, testing::Contains(HasSubstr("ignoring id 6001, which SeedConfig does not have")));
    server.editAccount("u1", [](server::Account& account) {
        // The plot stays but is empty. The bag loses the removed item and keeps the others.
        EXPECT_EQ(account.farm().farms(0).id(), 0);
        EXPECT_EQ(std::ranges::count(account.bag().items(), 6001, &msg::pItem::id), 0);
        EXPECT_GT(account.bag().items_size(), 20);
    });
}

/// Rows may end early, and lists may contain other values than a request handler expects.
TEST_F(ServerTest, InvalidRowsDoNotKeepPlayersOut) {
    const std::string copiedTables = path("tables");
    fs::copy(tables, copiedTables);
    // The first row ends after three columns. The other two end with the list [5]. Each starts
    // with a line break, so that the id can be searched for at the start of a line.
    const std::pair<const char*, std::string> rows[] = {{"AlchemyConfig", "\n1\t15401\t5401"},
                                                        {"NewPlayerTaskConfig", "\n11\t1\t44011\t[5]"},
                                                        {"NpcConfig", "\n1\t45119\t1\t1\t17001\t17001\t[5]"}};
    for (const auto& [table, row] : rows) {
        const std::string file = copiedTables + "/" + table + ".txt";
        std::string text = readFile(file).value();
        // Searches for the line break, the id and the tab, such as "\n1\t" for row 1. Searching
        // for the end from start + 1 skips this first line break, and the replacement brings its
        // own.
        const size_t start = text.find(row.substr(0, row.find('\t') + 1));
        writeFile(file, text.replace(start, text.find('\n', start + 1) - start, row));
    }
    const GameServer server(copiedTables, path("accounts"));
    TestClient client(server);
    EXPECT_EQ(client.signIn("u1").result(), msg::ok);
    EXPECT_THAT(problems, testing::Contains(HasSubstr("NewPlayerTaskConfig, row 11, column reward: ")));
    msg::cAlchemyMake request;
    request.set_id(1);
    request.set_num(1);
    // Recipe 1 is the shortened row. The request must fail with a reply instead of ending the
    // server.
    EXPECT_EQ(client.request<msg::sAlchemyMake>(messageID::CalchemyMake, request).result(), msg::fail);
}

/// Dungeons that are added later stand where their row stands, and open if all before them are cleared.
TEST_F(ServerTest, OldAccountsGetNewDungeons) {
    const std::string copiedTables = path("tables"), mapTable = copiedTables + "/MapConfig.txt";
    fs::copy(tables, copiedTables);
    {
        GameServer server(copiedTables, path("accounts"));
        // No client has signed in, so this also creates the account. It is saved in the state of a
        // player who has cleared the first six dungeons.
        server.editAccount("u1", [](server::Account& account) {
            for (msg::pDungeon& dungeon : *account.mutable_dungeons()->mutable_dungeons())
                if (dungeon.id() <= 6) dungeon.set_status(2);
        });
    }
    std::string text = readFile(mapTable).value();
    const size_t second = text.find("\n2\t") + 1;
    // Starts after the single digit of the id and includes the line break at the end, so that any
    // id can be put before it to form a complete row.
    const std::string row = text.substr(second + 1, text.find('\n', second) - second);  // without its id
    // Puts dungeon 7 between 1 and 2, so the order of the rows differs from that of the ids.
    text.insert(second, "7" + row);
    writeFile(mapTable, text + "10" + row);
    GameServer server(copiedTables, path("accounts"));
    server.editAccount("u1", [](server::Account& account) {
        std::string states;
        for (const msg::pDungeon& dungeon : account.dungeons().dungeons())
            states += fmt::format("{}:{} ", dungeon.id(), dungeon.status());
        // Pairs of id and status, in the order of the table. Dungeon 7 gets status 1, open,
        // because dungeon 1 before it is cleared, and the cleared ones keep status 2.
        EXPECT_EQ(states, "1:2 7:1 2:2 3:2 4:2 5:2 6:2 9:1 10:1 ");  // 9 is for training
    });
}
