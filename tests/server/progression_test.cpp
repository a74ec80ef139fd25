#include <google/protobuf/text_format.h>

#include "game_test.h"
#include "net/request.h"
#include "server/session_manager.h"

/// Simulates a player who claims all rewards, equips the best items, spends all coins on them, and plays eight runs a
/// day. Calls the session manager directly, because a connection would be too slow.
class ProgressionTest : public GameTest, public server::ClientConnection {
   protected:
    ProgressionTest() {
        request("Login", "code: 'u1'");
        request("Player");
        request("GuideList");
    }
    /// Prints the number of runs for the table in content/README.md if only this test was requested. The test itself cannot
    /// print it, because output during a test is hidden.
    static void TearDownTestSuite() {
        if (testing::GTEST_FLAG(filter).find("Progression") != std::string::npos) puts(sRunsBeforeDungeon.c_str());
    }
    void send(messageID id, std::string_view body) override {
        if (id == mAwaited) mReply = body;
    }
    void close() override {}
    bool isOpen() override { return true; }

    /// Sends the request cNAME with fields in protobuf text format. Returns whether it was granted.
    bool request(const std::string& name, const std::string& fields = {}) {
        const auto id = static_cast<messageID>(msg::messageID_descriptor()->FindValueByName("C" + name)->number());
        const auto request = newMessage(id), answer = newMessage(replyTo(id));
        EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(fields, request.get()));
        mAwaited = replyTo(id);
        sessions.receive(*this, id, request->SerializeAsString());
        EXPECT_TRUE(answer->ParseFromString(mReply));
        const auto* result = answer->GetDescriptor()->FindFieldByName("result");
        return !result || !result->enum_type() || answer->GetReflection()->GetEnumValue(*answer, result) == msg::ok;
    }
    static std::string text(const char* form, auto... values) { return fmt::format(fmt::runtime(form), values...); }
    server::Account account() {
        server::Account copy;
        sessions.editAccount("u1", [&](server::Account& account) { copy = account; });
        return copy;
    }
    msg::pRole hero() { return account().roles().roles(0); }

    void claimRewards() {
        const server::Account current = account();
        for (const auto& letter : current.mails().mails())
            if (letter.isget() == 0) request("MailGet", text("ids: {}", letter.id()));
        for (const auto& guide : current.guides().guides()) request("GuideFinish", text("id: {}", guide.id()));
        for (const auto* tasks : {&current.tasks().dailytasks(), &current.tasks().onetimetasks()})
            for (const auto& task : *tasks)
                if (task.current() == task.total()) request("TaskGetReward", text("id: {}", task.id()));
        request("SignGet");
        request("DungeonGetAllReward");
    }
    void usePills() {
        for (const int recipe : {11, 12})  // pills that permanently improve health and attack
            while (request("AlchemyMake", text("id: {} num: 1", recipe))) {}
        for (const int pill : {5501, 5502})
            while (request("DrugUse", text("roleID: 1 drugID: {}", pill))) {}
        for (const int pill : {5402, 5401})  // pills for hero experience
            while (request("DrugHolePutIn", text("roleID: 1 drugID: {}", pill))) {}
        request("ExpFromExpPool", "roleID: 1");
        while (request("RoleLvUp", "roleID: 1") || request("RoleBigLvUp", "roleID: 1 success: 1") ||
               request("RoleHugeLvUp", "roleID: 1 success: 1")) {}
    }
    /// Resets the old item before replacing it, which returns its materials.
    void equipBestItems() {
        const auto slotOf = [this](const msg::pItem& piece) { return tables.items.GetConfigItem(piece.id())->equipSlot; };
        const server::Account current = account();
        for (const auto& piece : current.bag().items()) {
            if (slotOf(piece) == 0) continue;
            const msg::pRole now = hero();
            const auto old = std::ranges::find(now.equips(), slotOf(piece), slotOf);
            if (old != now.equips().end() && old->quality() >= piece.quality()) continue;
            if (old != now.equips().end() && old->lv() > 0) request("EquipReset", text("uid: {}", old->uid()));
            request("RoleChangeEquip", text("roleID: 1 uid: {}", piece.uid()));
        }
    }
    void upgradeEquipment() {
        constexpr int Jade = 7102, Weapons = 600, WeaponLead = 3;  // levels that the weapon is kept ahead of other equipment
        const server::Account before = account();
        for (const auto& piece : before.roles().roles(0).equips())
            for (const auto& item : before.bag().items())
                if (item.id() == Jade && item.quality() == piece.quality())
                    request("EquipUpgrade", text("uid: {} costs: [{}, {}]", piece.uid(), item.uid(), item.uid()));
        const auto order = [](const msg::pItem& piece) { return piece.lv() - (piece.id() > Weapons ? WeaponLead : 0); };
        for (bool isEnhanced = true; isEnhanced;) {
            auto equipment = hero().equips();
            std::ranges::sort(equipment, {}, order);
            isEnhanced = std::ranges::any_of(equipment, [this](const msg::pItem& piece) {
                return request("EquipEnhance", text("uid: {} type: 1", piece.uid()));
            });
        }
    }
    /// Plays a dungeon and kills this many bosses. The next day begins after eight runs.
    void playDungeon(int dungeon, size_t bosses) {
        constexpr int RunsADay = 8, Minutes = 8;
        if (++runs % RunsADay == 0) sessions.advanceClock(24 * 3600 - RunsADay * Minutes * 60);
        EXPECT_TRUE(request("DungeonStart", text("id: {}", dungeon))) << "not enough stamina for dungeon " << dungeon;
        sessions.advanceClock(Minutes * 60);
        std::string killed;
        const std::string bossCell = *tables.maps.GetConfigItem(dungeon)->bossmonsters;
        for (size_t at = 0; bosses > 0 && (at = bossCell.find_first_of("0123456789", at)) != std::string::npos; --bosses) {
            killed += text("killBosses: {} ", std::stoi(bossCell.substr(at)));
            at = bossCell.find_first_not_of("0123456789", at);
        }
        EXPECT_TRUE(request("DungeonEnd", text("id: {} time: 480 relic: 5 killExtra: 400 {}", dungeon, killed)));
    }

    const server::Tables tables{"content/tables"};
    server::SessionManager sessions{"content/tables", path("accounts"), false};
    int runs = 0;
    static inline std::string sRunsBeforeDungeon = "runs before each dungeon:";

   private:
    messageID mAwaited{};
    std::string mReply;
};

/// `health` and `attack` are the stats with which tools/balance/measure measures a dungeon.
TEST_F(ProgressionTest, HeroIsReadyForEachDungeonInTime) {
    constexpr struct {
        int dungeon, health, attack, lost;  // runs that are lost there before the first victory
        int maxRuns;  // maximum runs until the hero has these stats
    } Dungeons[] = {{1, 300, 26, 0, 0},   {2, 650, 45, 0, 3},     {3, 1150, 80, 1, 6},
                  {4, 1850, 135, 1, 25}, {5, 2600, 195, 1, 50}, {6, 3400, 250, 1, 100}};
    constexpr size_t AllBosses = 9;
    for (const auto& [dungeon, health, attack, lost, maxRuns] : Dungeons) {
        for (;;) {
            claimRewards();
            usePills();
            equipBestItems();
            upgradeEquipment();
            const msg::pRole now = hero();
            const int hasHealth = now.attrs(msg::hpMax).value(), hasAttack = now.attrs(msg::attack).value();
            if (hasHealth >= health && hasAttack >= attack) break;
            ASSERT_LT(runs, maxRuns) << "health " << hasHealth << " and attack " << hasAttack << " before dungeon " << dungeon;
            playDungeon(dungeon - 1, AllBosses);
        }
        sRunsBeforeDungeon += text(" {}", runs);
        for (int i = 0; i < lost; ++i) playDungeon(dungeon, 1);
        playDungeon(dungeon, AllBosses);
    }
    EXPECT_EQ(account().dungeons().dungeons(5).status(), 2) << "the last dungeon is cleared";
}
