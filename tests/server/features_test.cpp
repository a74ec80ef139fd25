#include <gmock/gmock.h>
#include <google/protobuf/text_format.h>

#include "game_test.h"
#include "server/set_server_time.h"
#include "server/test_client.h"

using testing::IsSupersetOf;

/// Base of tests of the server's features: a new account in the sample game, whose client has signed in and requested
/// all lists.
class FeaturesTest : public GameTest {
   protected:
    FeaturesTest() {
        setToNoon(*server);
        client->signInAsNewClient("u1");
    }
    /// Sends the request cNAME with fields in protobuf text format and returns the `result` field of the reply. Also
    /// sets `reply` to the body of the reply and `pushes` to the ids of the pushes that it caused.
    msg::eResult request(const std::string& name, const std::string& fields = {}) {
        const auto id = static_cast<messageID>(msg::messageID_descriptor()->FindValueByName("C" + name)->number());
        const auto request = newMessage(id), answer = newMessage(replyTo(id));
        EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(fields, request.get()));
        client->otherPackets.clear();
        client->sendBytes(TestClient::frame(id, request->SerializeAsString()) + TestClient::frame(messageID::Cheart));
        client->waitFor(messageID::Sheart);
        const auto got = client->otherPackets.extract(replyTo(id));
        EXPECT_TRUE(got) << "no reply to " << name;
        reply = got ? got.mapped() : "";
        EXPECT_TRUE(answer->ParseFromString(reply));
        pushes.clear();
        for (const auto& [push, body] : client->otherPackets) pushes.push_back(push);
        const auto* result = answer->GetDescriptor()->FindFieldByName("result");
        return static_cast<msg::eResult>(answer->GetReflection()->GetEnumValue(*answer, result));
    }
    template <class Reply>
    Reply replyAs() const {
        Reply message;
        message.ParseFromString(reply);
        return message;
    }
    server::Account account() {
        server::Account copy;
        server->editAccount("u1", [&](server::Account& account) { copy = account; });
        return copy;
    }
    void change(const std::function<void(server::Account&)>& act) { server->editAccount("u1", act); }
    std::vector<int> uidsOf(int item) {
        const server::Account current = account();
        std::vector<int> uids;
        for (const auto& stack : current.bag().items())
            if (stack.id() == item) uids.push_back(stack.uid());
        return uids;
    }
    int uidOf(int item) { return uidsOf(item).at(0); }
    int countOf(int item) {
        const server::Account current = account();
        int count = 0;
        for (const auto& stack : current.bag().items())
            if (stack.id() == item) count += stack.num();
        return count;
    }
    static std::string text(const char* form, auto... values) { return fmt::format(fmt::runtime(form), values...); }

    std::unique_ptr<GameServer> server = std::make_unique<GameServer>("content/tables", path("accounts"),
                                                                      GameServer::Options{.testCommands = true});
    std::unique_ptr<TestClient> client = std::make_unique<TestClient>(*server);
    std::string reply;
    std::vector<messageID> pushes;
};

TEST_F(FeaturesTest, Heroes) {
    const int sword = uidOf(601), before = account().roles().roles(0).attrs(msg::attack).value();
    EXPECT_EQ(request("RoleChangeEquip", text("roleID: 1 uid: {}", sword)), msg::ok);
    EXPECT_THAT(pushes, IsSupersetOf({messageID::SroleUpdate, messageID::SbagUpdate}));
    EXPECT_GT(account().roles().roles(0).attrs(msg::attack).value(), before);
    // The new sword replaces the first one.
    EXPECT_EQ(request("RoleChangeEquip", text("roleID: 1 uid: {}", uidOf(602))), msg::ok);
    EXPECT_EQ(account().roles().roles(0).equips_size(), 1);
    EXPECT_EQ(countOf(602), 0);
    const auto attack = [&] { return account().roles().roles(0).attrs(msg::attack).value(); };
    const int unsharpened = attack();
    EXPECT_EQ(request("EquipEnhance", text("uid: {} type: 1", account().roles().roles(0).equips(0).uid())), msg::ok);
    EXPECT_GT(client->lastPush<msg::sRoleUpdate>(messageID::SroleUpdate).roles(0).attrs(msg::attack).value(), unsharpened);
    EXPECT_EQ(request("RoleChangeEquip", "roleID: 1 uid: 99999"), msg::not_found_item);
    EXPECT_EQ(request("RoleChangeEquip", text("roleID: 2 uid: {}", sword)), msg::not_found_role);

    EXPECT_EQ(request("RoleLvUp", "roleID: 1"), msg::not_enogouh_cost);
    EXPECT_EQ(request("ExpFromExpPool", "roleID: 1"), msg::ok);
    EXPECT_EQ(request("RoleLvUp", "roleID: 1"), msg::ok);
    EXPECT_EQ(account().roles().roles(0).lv(), 2);
    // The step after level 12 needs a minigame, the one after level 36 a larger minigame and a pill.
    for (const auto& [level, step] : {std::pair{12, "RoleBigLvUp"}, std::pair{36, "RoleHugeLvUp"}}) {
        change([level = level](server::Account& account) {
            account.mutable_roles()->mutable_roles(0)->set_lv(level);
            account.mutable_roles()->mutable_roles(0)->set_exp(1'000'000);
        });
        EXPECT_EQ(request("RoleLvUp", "roleID: 1"), msg::lv_limit);
        EXPECT_EQ(request(step, "roleID: 1"), msg::fail);
        EXPECT_EQ(request(step, "roleID: 1 success: 1"), msg::ok);
        EXPECT_EQ(account().roles().roles(0).lv(), level + 1);
    }
    EXPECT_EQ(countOf(5601), 0);

    EXPECT_EQ(request("RoleUnlock", "roleID: 2 costType: 1"), msg::not_enogouh_cost);
    EXPECT_EQ(request("RoleUnlock", "roleID: 2 costType: 2"), msg::ok);
    EXPECT_EQ(request("RoleUnlock", "roleID: 2 costType: 2"), msg::role_limit);
    EXPECT_EQ(request("RoleSelect", "roleID: 2"), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sPlayerUpdate>(messageID::SplayerUpdate).roleid(), 2);
    EXPECT_EQ(request("RoleChangeAcupoint", "roleID: 1 acupointID: 1 index: 3"), msg::ok);
    EXPECT_EQ(request("RoleChangeAcupoint", "roleID: 1 acupointID: 1 index: 4"), msg::fail);
    EXPECT_EQ(account().roles().roles(0).acupointproperties_size(), 1 + 2 * 3);  // and three of each reached tier
}

/// While the client is away, one item moves to another hero and one to the bag.
TEST_F(FeaturesTest, ReconnectUpdatesEquippedItems) {
    ASSERT_EQ(request("RoleUnlock", "roleID: 2 costType: 2"), msg::ok);
    const int sword = uidOf(601), hat = uidOf(101);
    for (const int piece : {sword, hat}) ASSERT_EQ(request("RoleChangeEquip", text("roleID: 1 uid: {}", piece)), msg::ok);
    server->closeConnections();
    change([&](server::Account& account) {
        msg::pRole &first = *account.mutable_roles()->mutable_roles(0), &second = *account.mutable_roles()->mutable_roles(1);
        *second.add_equips() = first.equips(0);
        *account.mutable_bag()->add_items() = first.equips(1);
        first.clear_equips();
    });
    client = std::make_unique<TestClient>(*server);
    client->signIn("u1");
    client->request<msg::sPlayer>(messageID::Cplayer);
    std::map<std::pair<int, int>, int> counts;  // by hero and item; 0 unequips the item
    const auto heroes = client->lastPush<msg::sRoleUpdate>(messageID::SroleUpdate);
    for (const msg::pRole& role : heroes.roles())
        for (const msg::pItem& piece : role.equips()) counts[{role.id(), piece.uid()}] = piece.num();
    EXPECT_EQ(counts, (std::map<std::pair<int, int>, int>{{{1, sword}, 0}, {{1, hat}, 0}, {{2, sword}, 1}}));
}

TEST_F(FeaturesTest, Equipment) {
    const std::vector<int> hats = uidsOf(101);
    ASSERT_EQ(hats.size(), 3u);
    const int coins = account().player().manaair();
    EXPECT_EQ(request("EquipEnhance", text("uid: {} type: 2", hats[0])), msg::ok);  // as many levels as the coins allow
    const int spent = coins - account().player().manaair();
    EXPECT_GT(spent, 0);
    EXPECT_EQ(request("EquipEnhance", text("uid: {} type: 1", hats[0])), msg::not_enogouh_mana_air);
    EXPECT_EQ(request("EquipReset", text("uid: {}", hats[0])), msg::ok);
    EXPECT_EQ(account().player().manaair(), coins);

    EXPECT_EQ(request("EquipUpgrade", text("uid: {} costs: {}", hats[0], hats[1])), msg::not_enogouh_cost);
    EXPECT_EQ(request("EquipUpgrade", text("uid: {} costs: [{}, {}]", hats[0], hats[1], hats[1])), msg::not_found_item);
    EXPECT_EQ(request("EquipUpgrade", text("uid: {} costs: [{}, {}]", hats[0], hats[1], hats[2])), msg::ok);
    EXPECT_EQ(replyAs<msg::sEquipUpgrade>().items(0).quality(), 1);
    const auto update = client->lastPush<msg::sBagUpdate>(messageID::SbagUpdate);
    EXPECT_EQ(update.items_size(), 3);
    EXPECT_EQ(update.items(0).num(), 0);
    // The jade replaces a copy of the same quality.
    EXPECT_EQ(request("EquipStar", text("uid: {} cost: {}", hats[0], uidOf(7102))), msg::ok);
    EXPECT_EQ(replyAs<msg::sEquipStar>().items(0).star(), 1);
}

TEST_F(FeaturesTest, Pills) {
    EXPECT_EQ(request("TestAdd", "cmd: '2 5000'"), msg::ok);
    EXPECT_EQ(request("ExpFromExpPool", "roleID: 1"), msg::ok);
    const int pills = countOf(5401);
    EXPECT_EQ(request("DrugHolePutIn", "drugID: 5401 roleID: 1"), msg::ok);
    EXPECT_THAT(pushes, IsSupersetOf({messageID::SdrugHoleUpdate, messageID::SbagUpdate}));
    EXPECT_EQ(request("DrugHolePutIn", "drugID: 5401 roleID: 1"), msg::fail);  // there is only one slot
    EXPECT_EQ(request("DrugHoleCountLvUp", "roleID: 1"), msg::ok);
    EXPECT_EQ(request("DrugHolePutIn", "drugID: 5401 roleID: 1"), msg::ok);
    EXPECT_EQ(request("DrugHoleGetOut", "roleID: 1 pos: 1"), msg::ok);
    EXPECT_EQ(countOf(5401), pills - 1);
    EXPECT_EQ(request("DrugHoleEffectLvUp", "roleID: 1"), msg::ok);
    EXPECT_EQ(request("DrugHoleAddBuff", "roleID: 1 itemID: 5201 itemNum: 2"), msg::ok);
    EXPECT_EQ(request("DrugHoleSpeedUp", "roleID: 1 itemNum: 2"), msg::ok);
    EXPECT_EQ(account().pills().roles(0).exppool(), 230);  // 200 + 10 % by the buff + 5 % by the slots
    EXPECT_EQ(account().pills().roles(0).drugholes_size(), 0);
    server->advanceClock(7200);
    EXPECT_EQ(account().pills().roles(0).drugbuffs_size(), 0);

    const int health = account().roles().roles(0).attrs(msg::hpMax).value();
    EXPECT_EQ(request("DrugUse", "roleID: 1 drugID: 5501"), msg::ok);
    EXPECT_EQ(account().roles().roles(0).attrs(msg::hpMax).value(), health + 20);
    EXPECT_EQ(request("DrugUse", "roleID: 1 drugID: 5401"), msg::not_found_item);
}

TEST_F(FeaturesTest, Alchemy) {
    EXPECT_EQ(request("AlchemyMake", "id: 1 num: 2 useExtra: 1"), msg::ok);
    EXPECT_THAT(pushes, IsSupersetOf({messageID::SbagUpdate, messageID::SplayerUpdate}));
    int count = 0;
    const auto pills = replyAs<msg::sAlchemyMake>();
    for (const auto& item : pills.items()) count += item.num();
    EXPECT_EQ(count, 2);
    EXPECT_EQ(request("AlchemyMake", "id: 1 num: 99"), msg::not_enogouh_mana_air);
    EXPECT_EQ(request("AlchemyMake", "id: 3 num: 1"), msg::dungeon_limit);
    EXPECT_EQ(request("AlchemyFurnaceLvUp", "id: 1"), msg::dungeon_limit);
    change([](server::Account& account) { account.mutable_dungeons()->mutable_dungeons(0)->set_status(2); });
    EXPECT_EQ(request("AlchemyFurnaceLvUp", "id: 1"), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sAlchemyInfo>(messageID::SalchemyInfo).furnaces(0).lv(), 2);
}

TEST_F(FeaturesTest, Farm) {
    EXPECT_EQ(request("FarmPlant", "index: 5 id: 6001"), msg::fail);
    EXPECT_EQ(request("FarmUnlock", "indexs: 5"), msg::ok);
    EXPECT_EQ(request("FarmPlant", "index: 5 id: 6001"), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sFarmUpdate>(messageID::SfarmUpdate).farms(0).id(), 6001);
    EXPECT_EQ(request("FarmAuto", "index: 5 autoPlant: 1"), msg::ok);
    EXPECT_EQ(request("FarmGain", "indexs: 5"), msg::fail);
    server->advanceClock(1800);
    EXPECT_EQ(request("FarmGain", "indexs: [5, 5]"), msg::fail);
    const int seeds = countOf(6001);
    EXPECT_EQ(request("FarmGain", "indexs: 5"), msg::ok);
    EXPECT_EQ(replyAs<msg::sFarmGain>().rewards(0).id(), 5101);
    EXPECT_EQ(countOf(6001), seeds - 1);  // a seed was used for replanting
    EXPECT_EQ(request("FarmRipening", "index: 5"), msg::ok);
    EXPECT_EQ(replyAs<msg::sFarmRipening>().rewards_size(), 1);
    change([](server::Account& account) { account.mutable_player()->set_water(0); });
    EXPECT_EQ(request("FarmRipening", "index: 5"), msg::ok);
    EXPECT_EQ(replyAs<msg::sFarmRipening>().rewards_size(), 0);
}

TEST_F(FeaturesTest, WarmthLetsPlantsGrowFaster) {
    const auto growthTime = [&](int plot) {
        EXPECT_EQ(request("FarmPlant", text("index: {} id: 6001", plot)), msg::ok);
        return account().farm().farms(plot - 1).time() - server->time();
    };
    const auto before = growthTime(1);
    EXPECT_EQ(request("FarmSkillUp", "type: 2"), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sFarmSkillUpdate>(messageID::SfarmSkillUpdate).farmskills(0).lv(), 2);
    EXPECT_LT(growthTime(2), before * 0.95);
}

TEST_F(FeaturesTest, Relics) {
    EXPECT_EQ(request("RelicLvUp", "id: 11"), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sRelicUpdate>(messageID::SrelicUpdate).properties_size(), 1);
    EXPECT_EQ(request("RelicLvUp", "id: 11"), msg::lv_limit);
    EXPECT_EQ(request("RelicLvUp", "id: 21"), msg::fail);  // needs two relics
    EXPECT_EQ(request("RelicLvUp", "id: 12"), msg::ok);
    EXPECT_EQ(request("RelicLvUp", "id: 21"), msg::not_enogouh_relic);
    change([](server::Account& account) {
        msg::pRelic& relic = *account.mutable_relics()->add_relics();
        relic.set_id(51);
        relic.set_lv(3);
    });
    EXPECT_EQ(account().relics().properties_size(), 2 + 3);  // each level adds an attribute
}

TEST_F(FeaturesTest, Raffles) {
    change([](server::Account& account) {
        account.mutable_player()->set_luck(100);
        account.mutable_player()->set_manastone(2000);
        account.mutable_player()->set_nickname("云中客");
    });
    client->request<msg::sRaffleShowJoin>(messageID::CraffleShowJoin);
    const int tickets = countOf(5110);
    EXPECT_EQ(request("NormalRaffleRandom", "type: 1"), msg::ok);
    EXPECT_EQ(countOf(5110), tickets - 1);
    EXPECT_EQ(request("NormalRaffleRandom", "type: 3"), msg::fail);
    // Paid with luck; one of the ten prizes is a rare one.
    EXPECT_EQ(request("NormalRaffleRandom", "type: 2"), msg::ok);
    EXPECT_EQ(replyAs<msg::sNormalRaffleRandom>().items_size(), 10);
    EXPECT_EQ(client->lastPush<msg::sRaffleShowUpdate>(messageID::SraffleShowUpdate).shows(0).nickname(), "云中客");
    EXPECT_THAT(pushes, testing::Contains(messageID::SbagUpdate));

    EXPECT_EQ(request("UpRaffleRandom", "type: 2"), msg::not_found_item);
    EXPECT_EQ(request("UpRaffleSelect", "id: 603"), msg::ok);
    EXPECT_EQ(request("UpRaffleRandom", "type: 2"), msg::ok);
    EXPECT_GE(countOf(603), 1);
    for (int stage = 1; stage <= 5; ++stage) {
        EXPECT_EQ(request("StepRaffleRandom"), msg::ok);
        EXPECT_EQ(replyAs<msg::sStepRaffleRandom>().items_size(), stage);
    }
    EXPECT_EQ(request("StepRaffleRandom"), msg::fail);
    EXPECT_EQ(request("SuitRaffleRandom", "type: 2 suitID: 1"), msg::ok);
    EXPECT_GE(client->lastPush<msg::sSuitRaffleUpdate>(messageID::SsuitRaffleUpdate).suits(0).ids_size(), 1);
    change([](server::Account& account) {
        account.mutable_player()->set_manastone(2000);
        for (const int piece : {103, 203, 303, 403, 503}) account.mutable_suits()->mutable_suits(0)->add_ids(piece);
    });
    EXPECT_EQ(request("SuitRaffleRandom", "type: 2 suitID: 1"), msg::ok);
    EXPECT_GT(account().suits().suits(0).count(), 0) << "no special prize after all items of the set";
    EXPECT_EQ(request("RaffleShowExit"), msg::ok);
}

TEST_F(FeaturesTest, ShopsAndStores) {
    EXPECT_EQ(request("GiftBuy", "id: 1"), msg::ok);
    EXPECT_THAT(pushes, IsSupersetOf({messageID::SshopUpdate, messageID::SpayActivityUpdate, messageID::SbagUpdate}));
    EXPECT_EQ(request("GiftBuy", "id: 1"), msg::fail);
    EXPECT_EQ(request("PayActivity3Get", "id: 1"), msg::ok);
    EXPECT_EQ(request("PayActivity3Get", "id: 1"), msg::fail);
    EXPECT_EQ(request("PayActivity3Get", "id: 2"), msg::fail);
    EXPECT_EQ(request("PayActivity1Get", "id: 1 day: 1"), msg::ok);
    EXPECT_EQ(request("PayActivity1Get", "id: 1 day: 2"), msg::fail);

    const int stones = account().player().manastone(), coins = account().player().manaair();
    EXPECT_EQ(request("ManaAirBuy", "count: 3"), msg::ok);
    EXPECT_EQ(account().player().manastone(), stones - 3);
    EXPECT_EQ(account().player().manaair(), coins + 300);
    EXPECT_EQ(request("ManaAirBuy", "count: 9999"), msg::not_enogouh_mana_stone);
    const int power = account().player().power();
    EXPECT_EQ(request("PowerBuy", "id: 2"), msg::ok);
    EXPECT_GT(account().player().power(), power);
    EXPECT_EQ(client->request<msg::sPowerShopInfo>(messageID::CpowerShopInfo).num(1), 1);
    EXPECT_EQ(request("PayActivity3Get", "id: 3"), msg::ok);  // the third purchase

    const auto stall = account().stores().stores(0);
    EXPECT_EQ(request("StoreBuy", text("storeID: 1 itemID: {}", stall.items(0).id())), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sStoreUpdate>(messageID::SstoreUpdate).stores(0).items(0).buycount(),
              stall.items(0).buycount() - 1);
    EXPECT_EQ(request("StoreBuy", "storeID: 3 itemID: 1"), msg::lv_limit);
    EXPECT_EQ(request("StoreRefresh", "storeID: 1"), msg::ok);
    EXPECT_EQ(account().stores().stores(0).todayrefresh(0), 1);
    server->advanceClock(24 * 3600);
    EXPECT_EQ(client->request<msg::sPowerShopInfo>(messageID::CpowerShopInfo).num(1), 0);  // counts the purchases of a day
}

TEST_F(FeaturesTest, MailTasksAndGuides) {
    const auto mails = account().mails().mails();
    ASSERT_EQ(mails.size(), 3);
    EXPECT_EQ(request("MailGet", text("ids: [{}, {}]", mails[0].id(), mails[1].id())), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sMailUpdate>(messageID::SmailUpdate).mails(0).isget(), 1);
    const int letters = countOf(5111);
    EXPECT_EQ(request("MailGet", text("ids: {}", mails[1].id())), msg::ok);
    EXPECT_EQ(countOf(5111), letters);

    EXPECT_EQ(request("TaskGetReward", "id: 301"), msg::fail);
    EXPECT_EQ(request("FarmPlant", "index: 1 id: 6001"), msg::ok);
    EXPECT_THAT(pushes, IsSupersetOf({messageID::StaskUpdate, messageID::SsevenUpdate}));
    EXPECT_EQ(request("TaskGetReward", "id: 301"), msg::ok);
    EXPECT_EQ(request("TaskGetReward", "id: 301"), msg::fail);
    EXPECT_EQ(request("SevenGetReward", "id: 11"), msg::ok);
    EXPECT_EQ(request("SevenGetReward", "stage: 1"), msg::ok);
    EXPECT_EQ(request("SevenGetReward", "stage: 2"), msg::fail);

    EXPECT_EQ(request("GuideStep", "id: 2 step: 4"), msg::ok);
    EXPECT_EQ(client->request<msg::sGuideList>(messageID::CguideList).guides(1).steps(0), 4);
    EXPECT_EQ(request("GuideFinish", "id: 2"), msg::ok);
    EXPECT_EQ(request("GuideFinish", "id: 2"), msg::fail);
    EXPECT_EQ(account().guides().guides_size(), 4);

    for (int day = 0; day < 2; ++day) {  // daily tasks start again
        EXPECT_EQ(request("NormalRaffleRandom", "type: 1"), msg::ok);
        EXPECT_EQ(request("TaskGetReward", "id: 7"), msg::ok);
        EXPECT_EQ(request("TaskGetReward", "id: 7"), msg::fail);
        server->advanceClock(24 * 3600);
    }
}

TEST_F(FeaturesTest, MissionsPeopleAndDays) {
    EXPECT_EQ(request("MissionStart", "uid: 1 roleIDs: 2"), msg::not_found_role);
    EXPECT_EQ(request("MissionStart", "uid: 4 roleIDs: [1, 1]"), msg::role_limit);
    EXPECT_EQ(request("MissionStart", "uid: 1 roleIDs: 1"), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sMissionUpdate>(messageID::SmissionUpdate).missions_size(), 6);
    EXPECT_EQ(request("MissionStart", "uid: 1 roleIDs: 1"), msg::already_start_mission);
    EXPECT_EQ(request("MissionStart", "uid: 2 roleIDs: 1"), msg::role_limit);
    EXPECT_EQ(request("MissionFinish", "uid: 1"), msg::fail);
    server->advanceClock(1800);
    EXPECT_EQ(request("MissionFinish", "uid: 1"), msg::ok);
    EXPECT_EQ(replyAs<msg::sMissionFinish>().rewards_size(), 3);
    const int reward = replyAs<msg::sMissionFinish>().rewards(0).num();
    change([](server::Account& account) { account.mutable_roles()->mutable_roles(0)->set_lv(10); });
    EXPECT_EQ(request("MissionStart", "uid: 1 roleIDs: 1"), msg::ok);
    server->advanceClock(1800);
    EXPECT_EQ(request("MissionFinish", "uid: 1"), msg::ok);
    EXPECT_GT(replyAs<msg::sMissionFinish>().rewards(0).num(), reward);

    EXPECT_EQ(request("NpcFinishTask", "id: 1 taskID: 2"), msg::fail);
    EXPECT_EQ(request("NpcFinishTask", "id: 1 taskID: 1"), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sNpcUpdate>(messageID::SnpcUpdate).npcs(0).taskid(), 0);

    EXPECT_EQ(request("SignGet"), msg::ok);
    EXPECT_EQ(request("SignGet"), msg::fail);
    EXPECT_EQ(request("SignReGet"), msg::fail);
    server->advanceClock(2 * 24 * 3600);
    EXPECT_EQ(request("SignReGet"), msg::ok);
    EXPECT_EQ(request("SignGet"), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sSignUpdate>(messageID::SsignUpdate).getday(), 3);
    EXPECT_EQ(account().npcs().npcs(0).taskid(), 1);
}

TEST_F(FeaturesTest, Dungeons) {
    EXPECT_EQ(request("DungeonStart", "id: 2"), msg::dungeon_limit);
    EXPECT_EQ(request("DungeonEnd", "id: 1 killBosses: [141, 142, 143]"), msg::fail);
    EXPECT_EQ(request("DungeonStart", "id: 1"), msg::ok);
    const auto start = replyAs<msg::sDungeonStart>();
    EXPECT_EQ(start.bossloot_size(), 3);
    EXPECT_EQ(start.heroskills_size(), 0);  // the client knows the skills of the hero itself
    // Upgrades of the sword hero's dash, without those of the thunder hero's dash.
    EXPECT_THAT(start.skills(), testing::AllOf(testing::Contains(2901), testing::Not(testing::Contains(3901))));
    EXPECT_EQ(request("DungeonRebirth", "type: 1"), msg::ok);
    EXPECT_EQ(request("DungeonRebirth", "type: 1"), msg::no_rebirth);
    EXPECT_EQ(request("DungeonRebirth", "type: 2"), msg::ok);
    EXPECT_EQ(request("DungeonRebirth", "type: 2"), msg::no_rebirth);
    EXPECT_EQ(request("DungeonRefresh"), msg::ok);
    EXPECT_EQ(request("DungeonEnd", "id: 1 time: -1 killBosses: [141, 142, 143]"), msg::fail);
    const std::string report = "id: 1 time: 250 relic: 2000000 killBosses: [141, 142, 143] role { lv: 7 }";
    EXPECT_EQ(request("DungeonEnd", report), msg::ok);
    EXPECT_THAT(pushes, IsSupersetOf({messageID::SdungeonUpdate, messageID::SplayerUpdate}));
    const std::string first = reply;
    const auto end = replyAs<msg::sDungeonEnd>();
    EXPECT_TRUE(std::ranges::count(end.tasks(), 201, &msg::pDungeonTask::id));  // the task "Clear the first realm"
    const int relics = account().player().relic();
    EXPECT_LT(relics, 200);
    EXPECT_EQ(request("DungeonEnd", report), msg::ok);  // sent again after a lost connection
    EXPECT_EQ(reply, first);
    EXPECT_EQ(account().player().relic(), relics);
    EXPECT_EQ(request("DungeonRebirth", "type: 2"), msg::fail);

    EXPECT_EQ(request("DungeonGetReward", "id: 1 reward: 2"), msg::ok);
    EXPECT_EQ(request("DungeonGetReward", "id: 1 reward: 2"), msg::fail);
    EXPECT_EQ(request("DungeonGetAllReward"), msg::ok);
    EXPECT_EQ(request("DungeonGetAllReward"), msg::fail);
    EXPECT_EQ(account().dungeons().dungeons(1).status(), 1);
    EXPECT_EQ(account().dungeons().dungeons(2).status(), 0);
    EXPECT_EQ(account().dungeons().dungeons(6).status(), 1) << "clearing a dungeon unlocks the training dungeon";
    EXPECT_EQ(account().player().mapid(), 2);
    EXPECT_EQ(request("WinList", "id: 1"), msg::ok);
    EXPECT_EQ(replyAs<msg::sWinList>().players(0).time(), 250);
}

TEST_F(FeaturesTest, MailsFollowTheLanguage) {
    const auto firstTitle = [&](int language) {
        msg::cLogin login;
        login.set_code("u1");
        login.set_language(language);
        client->request<msg::sLogin>(messageID::Clogin, login);
        return account().mails().mails(0).title();
    };
    const std::string english = firstTitle(0);
    EXPECT_EQ(firstTitle(2), "欢迎上山");
    EXPECT_EQ(firstTitle(0), english);
}

/// Killed monsters give coins, except in the training dungeon, which costs no stamina.
TEST_F(FeaturesTest, LosingBeforeTheFirstBossGivesCoins) {
    const auto coinsOf = [&](int realm) {
        EXPECT_EQ(request("DungeonStart", text("id: {}", realm)), msg::ok);
        EXPECT_EQ(request("DungeonEnd", text("id: {} time: 100 killExtra: 40", realm)), msg::ok);
        const auto end = replyAs<msg::sDungeonEnd>();
        int coins = 0;
        for (const auto& item : end.items()) coins += item.id() == 2 ? item.num() : 0;
        return coins;
    };
    EXPECT_EQ(coinsOf(1), 40);
    change([](server::Account& account) { account.mutable_dungeons()->mutable_dungeons(0)->set_status(2); });
    EXPECT_EQ(coinsOf(9), 0);
}

TEST_F(FeaturesTest, Profile) {
    const auto heads = client->request<msg::sPlayerHeadList>(messageID::CplayerHeadList);
    EXPECT_EQ(request("PlayerHeadChange", text("head: {} frame: 1", heads.heads(1))), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sPlayerUpdate>(messageID::SplayerUpdate).headid(), heads.heads(1));
    EXPECT_EQ(request("PlayerHeadChange", "head: 9999 frame: 1"), msg::not_found_item);
    EXPECT_EQ(request("Feedback", "text: 'more peaches'"), msg::ok);
    // Signing in within a week cancels the deletion of the account.
    const int64_t id = account().id();
    EXPECT_EQ(request("Delete"), msg::ok);
    EXPECT_EQ(client->signIn("u1").playerid(), id);
    client->lastPush<msg::sDeleteCancel>(messageID::SdeleteCancel);
    EXPECT_EQ(request("Delete"), msg::ok);
    server->closeConnections();
    server->advanceClock(7 * 24 * 3600);
    TestClient again(*server);
    EXPECT_NE(again.signIn("u1").playerid(), id);
}

// Cards send mails for a month, and two cards improve pills. Payments are simulated by a test command.
TEST_F(FeaturesTest, Payments) {
    const int stones = account().player().manastone();
    EXPECT_EQ(request("TestAdd", "cmd: 'pay 1'"), msg::ok);
    EXPECT_EQ(account().player().manastone(), stones + 60);
    EXPECT_EQ(client->lastPush<msg::sShopUpdate>(messageID::SshopUpdate).pays(0).num(), 1);
    // The gift for the first purchase.
    EXPECT_EQ(client->lastPush<msg::sMailUpdate>(messageID::SmailUpdate).mails_size(), 1);
    EXPECT_EQ(request("TestAdd", "cmd: 'pay 99'"), msg::not_found_item);
    EXPECT_EQ(request("TestAdd", "cmd: '5401 3'"), msg::ok);
    EXPECT_EQ(request("TestAdd", "cmd: '5401 -3'"), msg::fail);

    const int mails = account().mails().mails_size();
    EXPECT_EQ(request("TestAdd", "cmd: 'pay 11'"), msg::ok);
    EXPECT_EQ(request("TestAdd", "cmd: 'pay 12'"), msg::ok);
    EXPECT_EQ(client->lastPush<msg::sPlayerUpdate>(messageID::SplayerUpdate).bigmonthcard(), 30);
    EXPECT_EQ(account().mails().mails_size(), mails + 2);
    server->advanceClock(24 * 3600);
    EXPECT_EQ(account().player().smallmonthcard(), 29);
    EXPECT_EQ(account().mails().mails_size(), mails + 4);
    EXPECT_EQ(request("DrugHolePutIn", "drugID: 5401 roleID: 1"), msg::ok);
    EXPECT_EQ(request("DrugHoleSpeedUp", "roleID: 1 itemNum: 2"), msg::ok);
    EXPECT_EQ(account().pills().roles(0).exppool(), 220);
    server->advanceClock(30 * 24 * 3600);
    EXPECT_EQ(account().player().smallmonthcard(), 0);
    EXPECT_EQ(account().shop().pays(6).time(), 0);
}

// Accounts may refer to records that somebody removed from the file by hand.
TEST_F(FeaturesTest, AcceptsAccountsWithMissingRecords) {
    EXPECT_EQ(request("RoleUnlock", "roleID: 2 costType: 2"), msg::ok);
    EXPECT_EQ(request("MissionStart", "uid: 1 roleIDs: 2"), msg::ok);
    change([](server::Account& account) {
        account.mutable_roles()->mutable_roles()->RemoveLast();
        account.mutable_sign()->set_getday(-100);
    });
    server->advanceClock(1800);
    EXPECT_EQ(request("MissionFinish", "uid: 1"), msg::ok);
    EXPECT_EQ(request("SignGet"), msg::fail);
}

// Compares the account before and after a restart, and continues growing crops.
TEST_F(FeaturesTest, KeepsAccountsAfterARestart) {
    EXPECT_EQ(request("FarmPlant", "index: 1 id: 6001"), msg::ok);
    EXPECT_EQ(request("RoleChangeEquip", text("roleID: 1 uid: {}", uidOf(601))), msg::ok);
    EXPECT_EQ(request("DungeonStart", "id: 1"), msg::ok);
    const server::Account before = account();
    const int64_t then = server->time();
    client.reset();
    server.reset();
    server = std::make_unique<GameServer>("content/tables", path("accounts"));
    server->advanceClock(then - server->time());
    EXPECT_EQ(account().DebugString(), before.DebugString());
    server->advanceClock(1800);
    client = std::make_unique<TestClient>(*server);
    client->signInAsNewClient("u1");
    EXPECT_LT(client->request<msg::sPlayer>(messageID::Cplayer).power(), 100);
    EXPECT_EQ(request("FarmGain", "indexs: 1"), msg::ok);
}
