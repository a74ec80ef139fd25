// Measures the lobby with a large account: 2,000 items, 30 heroes, 500 mails. Uses the tables of the sample game.
#include "benchmark.h"
#include "config/tables.h"
#include "lobby/alchemy_mgr.h"
#include "lobby/drug_role_mgr.h"
#include "lobby/farm_plant_mgr.h"
#include "lobby/good_data_mgr.h"
#include "lobby/guide_data_mgr.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/mail_mgr.h"
#include "lobby/mission_mgr.h"
#include "lobby/npc_data_mgr.h"
#include "lobby/player_data_mgr.h"
#include "lobby/raffle_mgr.h"
#include "lobby/record_merger.h"
#include "lobby/relic_mgr.h"
#include "lobby/seven_mgr.h"
#include "lobby/shop_mgr.h"
#include "lobby/sign_mgr.h"
#include "lobby/store_data_mgr.h"
#include "lobby/task_mgr.h"
#include "platform/files/storage.h"

namespace {
std::vector<int32_t> idsOf(const ConfigBase& table) {
    std::vector<int32_t> ids;
    for (const auto& [id, row] : table.mCfgDict) ids.push_back(id);
    return ids;
}

/// A reply of the server with a list of the account.
struct Reply {
    std::string body;
    void (*parse)(const std::string& body);
    void (*apply)(const std::string& body);  ///< parses the body and passes the list to its manager
};

template <class M>
std::shared_ptr<M> parsed(const std::string& body) {
    auto message = std::make_shared<M>();
    message->ParseFromString(body);
    return message;
}

template <class M, auto Apply>
Reply reply(const M& message) {
    return {message.SerializeAsString(), [](const std::string& body) { doNotOptimize(parsed<M>(body)); },
            [](const std::string& body) { Apply(parsed<M>(body)); }};
}

class Account {
   public:
    static Account& get() {
        static Account account;
        return account;
    }
    void loadAllLists() const {
        for (const Reply& reply : mReplies) reply.apply(reply.body);
    }
    void parse() const {
        for (const Reply& reply : mReplies) reply.parse(reply.body);
    }
    /// Destroys the managers that hold the lists.
    static void leave() {
        PlayerDataMgr::DoDestroyInstance();
        GoodDataMgr::DoDestroyInstance();
        DrugRoleMgr::DoDestroyInstance();
        TaskMgr::DoDestroyInstance();
        SevenMgr::DoDestroyInstance();
        MailMgr::DoDestroyInstance();
        MissionMgr::DoDestroyInstance();
        NpcDataMgr::DoDestroyInstance();
        FarmPlantMgr::DoDestroyInstance();
        AlchemyMgr::DoDestroyInstance();
        RelicMgr::DoDestroyInstance();
        ShopMgr::DoDestroyInstance();
        Game::StoreDataMgr::DoDestroyInstance();
    }

   private:
    Account() {
        ConfigRes::CreateConfigRes();
        for (const auto& [name, table] : ConfigRes::configRes())
            if (const auto text = readFile("content/tables/" + name + ".txt")) table->load(*text);
        const std::tuple<ConfigBase*, const char*, const char*> longer[] = {  // adds tasks: the sample game has too few
            {&TaskConfig::GetInstance(), "id\ttype\ttitle\tdesc\tsort", "\t1\t1\t1\t1\n"},
            {&NewPlayerTaskConfig::GetInstance(), "id\ttype\tdesc\treward", "\t1\t1\t[]\n"},
        };
        for (const auto& [table, columns, cells] : longer) {
            std::string text = columns + std::string("\n-\n-\n");
            for (int i = 1; i <= 300; ++i) text += std::to_string(i) + cells;
            table->Clear();
            table->load(text);
        }

        const auto items = idsOf(ItemConfig::GetInstance()), equips = idsOf(EquipmentAttConfig::GetInstance());
        const auto fillItem = [&](msg::pItem& item, int i, const std::vector<int32_t>& kinds) {
            item.set_uid(i + 1);
            item.set_id(kinds[static_cast<size_t>(i) % kinds.size()]);
            item.set_num(1 + i % 9);
            item.set_quality(i * 7 % 5);
            item.set_lv(i * 13 % 40);
            item.set_star(i * 11 % 6);
            item.mutable_mainattr()->set_value(i);
            for (int p = 0; p < 4; ++p) item.add_properties(p + 1);
        };
        msg::sBagList bag;
        for (int i = 0; i < 2000; ++i) fillItem(*bag.add_items(), i, i % 2 ? items : equips);
        msg::sRoleList heroes;
        msg::sDrugHoleInfo drugs;
        for (int hero = 1; hero <= 30; ++hero) {
            auto& role = *heroes.add_roles();
            role.set_id(hero);
            for (int kind = 0; kind < 24; ++kind) {
                role.add_attrs()->set_attr(static_cast<msg::eAttr>(kind));
                role.mutable_attrs(kind)->set_value(100);
            }
            for (int slot = 0; slot < 6; ++slot) fillItem(*role.add_equips(), 5000 + hero * 6 + slot, equips);
            auto& drug = *drugs.add_roles();
            drug.set_id(hero);
            for (int i = 0; i < 5; ++i) drug.add_drugbuffs()->set_id(i + 1);
            for (int i = 0; i < 10; ++i) (*drug.mutable_drugcount())[i] = i;
        }
        msg::sMailList mails;
        for (int i = 0; i < 500; ++i) {
            auto& mail = *mails.add_mails();
            mail.set_id(i + 1);
            mail.set_time(1000000 + i * 37 % 500);
            mail.set_title("A gift from the mountain");
            mail.set_sender("云中客");
            mail.set_context(std::string(200, 'x'));
            for (int item = 0; item < 3; ++item) fillItem(*mail.add_items(), item, items);
        }
        const auto addTasks = [](auto* tasks, int count) {
            for (int i = 0; i < count; ++i) {
                auto& task = *tasks->Add();
                task.set_id(i + 1);
                task.set_state(i % 3);
                task.add_reward()->set_id(1);
            }
        };
        msg::sTaskInfo tasks;
        addTasks(tasks.mutable_dailytasks(), 40);
        addTasks(tasks.mutable_onetimetasks(), 300);
        msg::sSevenInfo seven;
        addTasks(seven.mutable_tasks(), 70);
        msg::sDungeonList dungeons;
        msg::sNpcList npcs;
        msg::sMissionInfo missions;
        msg::sStoreInfo stores;
        msg::sSuitRaffle suits;
        msg::sGuideList guides;
        for (int i = 1; i <= 20; ++i) {
            dungeons.add_dungeons()->set_id(i);
            npcs.add_npcs()->set_id(i);
            missions.add_missions()->set_uid(i);
            suits.add_suits()->set_suitid(i);
            guides.add_guides()->set_id(i);
            auto& store = *stores.add_stores();
            store.set_storeid(i);
            for (int goods = 0; goods < 12; ++goods) fillItem(*store.add_items()->add_items(), goods, items);
        }
        msg::sFarmInfo farm;
        for (int i = 1; i <= 24; ++i) farm.add_farms()->set_index(i);
        msg::sShopInfo shop;
        for (int i = 1; i <= 100; ++i) {
            shop.add_gifts()->set_id(i);
            shop.add_pays()->set_id(i);
        }
        msg::sRelicInfo relics;
        for (const int32_t id : idsOf(RelicConfig::GetInstance())) relics.add_relics()->set_id(id);
        msg::sAlchemyInfo furnaces;
        for (const int32_t id : idsOf(FurnaceConfig::GetInstance())) furnaces.add_furnaces()->set_id(id);

        mReplies = {
            reply<msg::sPlayer, [](auto m) { PlayerDataMgr::GetInstance().initData(m); }>({}),
            reply<msg::sGuideList, [](auto m) { GuideDataMgr::GetInstance().InitGuideData(m); }>(guides),
            reply<msg::sRoleList, [](auto m) { PlayerDataMgr::GetInstance().initHeroData(m); }>(heroes),
            reply<msg::sBagList, [](auto m) { GoodDataMgr::GetInstance().initData(m); }>(bag),
            reply<msg::sDungeonList, [](auto m) { PlayerDataMgr::GetInstance().InitDungeonData(m); }>(dungeons),
            reply<msg::sNpcList, [](auto m) { NpcDataMgr::GetInstance().InitData(m); }>(npcs),
            reply<msg::sAlchemyInfo, [](auto m) { AlchemyMgr::GetInstance().InitData(m); }>(furnaces),
            reply<msg::sFarmInfo, [](auto m) { FarmPlantMgr::GetInstance().InitData(m); }>(farm),
            reply<msg::sTaskInfo, [](auto m) { TaskMgr::GetInstance().InitData(m); }>(tasks),
            reply<msg::sShopInfo, [](auto m) { ShopMgr::GetInstance().InitData(m); }>(shop),
            reply<msg::sRaffleInfo, [](auto m) { RaffleMgr::GetInstance().InitData(m); }>({}),
            reply<msg::sSevenInfo, [](auto m) { SevenMgr::GetInstance().InitData(m); }>(seven),
            reply<msg::sMailList, [](auto m) {
                MailMgr::GetInstance().Update({m, msg::sMailList::kMailsFieldNumber});
            }>(mails),
            reply<msg::sMissionInfo, [](auto m) { MissionMgr::GetInstance().Init(m); }>(missions),
            reply<msg::sSignInfo, [](auto m) { SignMgr::GetInstance().InitData(m); }>({}),
            reply<msg::sRelicInfo, [](auto m) {
                RelicMgr::GetInstance().Update({m, msg::sRelicInfo::kRelicsFieldNumber}, copyNumbers(m->properties()));
            }>(relics),
            reply<msg::sDrugHoleInfo, [](auto m) {
                DrugRoleMgr::GetInstance().UpdateData({m, msg::sDrugHoleInfo::kRolesFieldNumber});
            }>(drugs),
            reply<msg::sStoreInfo, [](auto m) { Game::StoreDataMgr::GetInstance().initData(m); }>(stores),
            reply<msg::sSuitRaffle, [](auto m) { RaffleMgr::GetInstance().InitSuitData(m); }>(suits),
        };
    }
    std::vector<Reply> mReplies;
};

/// Parses and applies the nineteen replies that fill the lobby's lists.
double loadAllLists() {
    const Account& account = Account::get();
    return smallestOf([&] {
        const Stopwatch watch;
        account.loadAllLists();
        const double took = watch.seconds();
        Account::leave();
        return took;
    });
}

/// Measures a query that a screen makes when it opens.
template <auto Query>
double measureQuery() {
    Account::get().loadAllLists();
    LobbyMessageMgr::GetInstance().mTime = 1000000;
    const double seconds = secondsPerCall([] { doNotOptimize(Query()); });
    Account::leave();
    return seconds;
}
#define QUERY(call) measureQuery<[] { return call; }>

const BenchmarkGroup rows({
    {"lobby, loading an account with 2,000 items, 30 heroes, 500 mails", loadAllLists,
     "parsing only", [] { return secondsPerCall([] { Account::get().parse(); }); }},
    {"lobby, query: bag", QUERY(GoodDataMgr::GetInstance().GetGoodsData()), "", {}, ms(0.5)},
    {"lobby, query: equipment", QUERY(GoodDataMgr::GetInstance().GetDataByType(1)), "", {}, ms(0.5)},
    {"lobby, query: equipment of a slot", QUERY(GoodDataMgr::GetInstance().GetReverseEquipByType(1)), "", {}, ms(0.5)},
    {"lobby, query: is there anything to equip", QUERY(GoodDataMgr::GetInstance().CheckExistEquipByIndex(7, 1)), "", {}, ms(0.5)},
    {"lobby, query: pills", QUERY(GoodDataMgr::GetInstance().GetCultDrugs(9)), "", {}, ms(0.5)},
    {"lobby, query: mails", QUERY(MailMgr::GetInstance().GetMails()), "", {}, ms(0.5)},
    {"lobby, query: daily tasks", QUERY(TaskMgr::GetInstance().GetDailyTasks()), "", {}, ms(0.5)},
    {"lobby, query: one-time tasks", QUERY(TaskMgr::GetInstance().GetoneTimeTasks()), "", {}, ms(0.5)},
    {"lobby, query: is there a useful pill", QUERY(DrugRoleMgr::GetInstance().CheckPropertyDrugs()), "", {}, ms(0.5)},
});
}  // namespace
