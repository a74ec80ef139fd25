#include <google/protobuf/dynamic_message.h>
#include <google/protobuf/text_format.h>

#include "game_test.h"
#include "server/session_manager.h"

using google::protobuf::DescriptorPool;
using google::protobuf::Message;
using google::protobuf::MessageFactory;

/// Somebody who takes what there is to take, wears the best he has, spends all his coins on it, and comes back every day. He
/// needs no line: nobody could play so fast over one.
class ProgressionTest : public GameTest, public server::ClientConnection {
   protected:
    ProgressionTest() {
        play("Login", "code: 'u1'");
        play("Player");
        play("GuideList");
    }
    /// For the table of content/README.md, when somebody asks for this alone: while a test runs nothing is shown.
    static void TearDownTestSuite() {
        if (testing::GTEST_FLAG(filter).find("Journey") != std::string::npos) puts(sRunsBeforeDungeon.c_str());
    }
    void send(messageID id, std::string_view body) override {
        if (id == mAwaited) mReply = body;
    }
    void close() override {}

    /// Sends the request cNAME with these fields, as text; true when it was granted.
    bool play(const std::string& name, const std::string& fields = {}) {
        const auto make = [](const std::string& type) {
            const auto* found = DescriptorPool::generated_pool()->FindMessageTypeByName("msg." + type);
            return std::unique_ptr<Message>(MessageFactory::generated_factory()->GetPrototype(found)->New());
        };
        const auto request = make("c" + name), answer = make("s" + name);
        EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(fields, request.get()));
        const int id = msg::messageID_descriptor()->FindValueByName("C" + name)->number();
        mAwaited = static_cast<messageID>(id + 1);
        world.receive(*this, static_cast<messageID>(id), request->SerializeAsString());
        EXPECT_TRUE(answer->ParseFromString(mReply));
        const auto* result = answer->GetDescriptor()->FindFieldByName("result");
        return !result || !result->enum_type() || answer->GetReflection()->GetEnumValue(*answer, result) == msg::ok;
    }
    static std::string text(const char* form, auto... values) { return fmt::format(fmt::runtime(form), values...); }
    server::Account account() {
        server::Account copy;
        world.editAccount("u1", [&](server::Account& held) { copy = held; });
        return copy;
    }
    msg::pRole hero() { return account().roles().roles(0); }

    void claimRewards() {
        const server::Account held = account();
        for (const auto& letter : held.mails().mails())
            if (letter.isget() == 0) play("MailGet", text("ids: {}", letter.id()));
        for (const auto& guide : held.guides().guides()) play("GuideFinish", text("id: {}", guide.id()));
        for (const auto* tasks : {&held.tasks().dailytasks(), &held.tasks().onetimetasks()})
            for (const auto& task : *tasks)
                if (task.current() == task.total()) play("TaskGetReward", text("id: {}", task.id()));
        play("SignGet");
        play("DungeonGetAllReward");
    }
    void usePills() {
        for (const int recipe : {11, 12})  // health and attack for good
            while (play("AlchemyMake", text("id: {} num: 1", recipe))) {}
        for (const int pill : {5501, 5502})
            while (play("DrugUse", text("roleID: 1 drugID: {}", pill))) {}
        for (const int pill : {5402, 5401})  // cultivation
            while (play("DrugHolePutIn", text("roleID: 1 drugID: {}", pill))) {}
        play("ExpFromExpPool", "roleID: 1");
        while (play("RoleLvUp", "roleID: 1") || play("RoleBigLvUp", "roleID: 1 success: 1") ||
               play("RoleHugeLvUp", "roleID: 1 success: 1")) {}
    }
    /// What was spent on a piece comes back before a better one takes its place.
    void equipBestItems() {
        const auto slotOf = [this](const msg::pItem& piece) { return tables.items.GetConfigItem(piece.id())->equipSlot; };
        const server::Account held = account();
        for (const auto& piece : held.bag().items()) {
            if (slotOf(piece) == 0) continue;
            const msg::pRole now = hero();
            const auto old = std::ranges::find(now.equips(), slotOf(piece), slotOf);
            if (old != now.equips().end() && old->quality() >= piece.quality()) continue;
            if (old != now.equips().end() && old->lv() > 0) play("EquipReset", text("uid: {}", old->uid()));
            play("RoleChangeEquip", text("roleID: 1 uid: {}", piece.uid()));
        }
    }
    void upgradeEquipment() {
        constexpr int Jade = 7102, Weapons = 600, Ahead = 3;  // levels that a weapon is ahead of the rest
        const server::Account held = account();
        for (const auto& piece : held.roles().roles(0).equips())
            for (const auto& item : held.bag().items())
                if (item.id() == Jade && item.quality() == piece.quality())
                    play("EquipUpgrade", text("uid: {} costs: [{}, {}]", piece.uid(), item.uid(), item.uid()));
        const auto order = [](const msg::pItem& piece) { return piece.lv() - (piece.id() > Weapons ? Ahead : 0); };
        for (bool paid = true; paid;) {
            auto worn = hero().equips();
            std::ranges::sort(worn, {}, order);
            paid = std::ranges::any_of(worn, [this](const msg::pItem& piece) {
                return play("EquipEnhance", text("uid: {} type: 1", piece.uid()));
            });
        }
    }
    /// One run with so many bosses. Another day begins when he has played enough.
    void playDungeon(int realm, size_t bosses) {
        constexpr int RunsADay = 8, Minutes = 8;
        if (++runs % RunsADay == 0) world.advanceClock(24 * 3600 - RunsADay * Minutes * 60);
        EXPECT_TRUE(play("DungeonStart", text("id: {}", realm))) << "he has no stamina for realm " << realm;
        world.advanceClock(Minutes * 60);
        std::string fallen;
        const std::string there = *tables.maps.GetConfigItem(realm)->bossmonsters;
        for (size_t at = 0; bosses > 0 && (at = there.find_first_of("0123456789", at)) != std::string::npos; --bosses) {
            fallen += text("killBosses: {} ", std::stoi(there.substr(at)));
            at = there.find_first_not_of("0123456789", at);
        }
        EXPECT_TRUE(play("DungeonEnd", text("id: {} time: 480 relic: 5 killExtra: 400 {}", realm, fallen)));
    }

    const server::Tables tables{"content/tables"};
    server::SessionManager world{"content/tables", path("accounts"), false};
    int runs = 0;
    static inline std::string sRunsBeforeDungeon = "runs before each realm:";

   private:
    messageID mAwaited{};
    std::string mReply;
};

/// With health and attack as tools/player/play takes them for measuring the realms.
TEST_F(ProgressionTest, HeGetsStrongEnoughForEachRealmInTime) {
    constexpr struct {
        int realm, health, attack, lost;  // runs that he loses there first
        int enough;                       // runs before he is strong enough for it
    } Realms[] = {{1, 300, 26, 0, 0},   {2, 650, 45, 0, 3},     {3, 1150, 80, 1, 6},
                  {4, 1850, 135, 1, 25}, {5, 2600, 195, 1, 50}, {6, 3400, 250, 1, 100}};
    constexpr size_t All = 9;
    for (const auto& [realm, health, attack, lost, enough] : Realms) {
        for (;;) {
            claimRewards();
            usePills();
            equipBestItems();
            upgradeEquipment();
            const msg::pRole now = hero();
            const int hasHealth = now.attrs(msg::hpMax).value(), hasAttack = now.attrs(msg::attack).value();
            if (hasHealth >= health && hasAttack >= attack) break;
            ASSERT_LT(runs, enough) << "health " << hasHealth << " and attack " << hasAttack << " before realm " << realm;
            playDungeon(realm - 1, All);
        }
        sRunsBeforeDungeon += text(" {}", runs);
        for (int i = 0; i < lost; ++i) playDungeon(realm, 1);
        playDungeon(realm, All);
    }
    EXPECT_EQ(account().dungeons().dungeons(5).status(), 2) << "the last realm is passed";
}
