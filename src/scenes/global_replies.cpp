#include "battle/game_mgr.h"
#include "config/language_utils.h"
#include "config/tables/items.h"
#include "flow/scene_mgr.h"
#include "foundation/tell.h"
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
#include "lobby/relic_mgr.h"
#include "lobby/seven_mgr.h"
#include "lobby/shop_mgr.h"
#include "lobby/sign_mgr.h"
#include "lobby/store_data_mgr.h"
#include "lobby/task_mgr.h"
#include "net/protobuf_extention.h"
#include "net/router.h"
#include "scenes/reply_steps.h"

// In the order of their ids.

static const Act reportResult = raise(GameEvent::NetMsgResult, {"result"});

/// The server ends the session. The flag keeps the client from signing in again by itself, so it is set before anything
/// can go wrong.
static void logout(const std::string& body) {
    SceneMgr::GetInstance().mInLoginOut = true;
    if (GameMgr* battle = GameMgr::TryGetInstance()) battle->HandleLogout();
    const auto reason = parseMessage<msg::sLogout>(body)->reason();
    Router::GetInstance().CloseSocket();
    tell(GameEvent::OpenErrorView, {reason == 2 ? 2 : 1});
}

static void changeBag(const std::shared_ptr<msg::sBagUpdate>& update) {
    GoodDataMgr::GetInstance().UpdateGoods({update, msg::sBagUpdate::kItemsFieldNumber});
    for (const msg::pItem& item : update->items()) {
        const auto row = ItemConfig::GetInstance().GetConfigItem(item.id());
        if (item.num() > 0 && row && row->equipSlot > 0) tell(GameEvent::UpdateEquip);
    }
    tell(GameEvent::RefreshPackage);
    tell(GameEvent::UpdateAdvanced);
}

/// Whether a mail is still to be seen depends on the clock, so the lobby asks for the time first.
static void askForTime(const MessagePtr&) { SceneMgr::GetInstance().SendMsg(ESceneEvent::Heart); }

const std::vector<Reply>& globalReplies() {
    using enum messageID;
    using enum GameEvent;
    static const std::vector<Reply> rows = {
        on(StestAdd),
        on(Splayer, {give(&PlayerDataMgr::initData), raise(UpdateHead),
                     [](const MessagePtr&) { SceneMgr::GetInstance().RefreshScene(); }}),
        on(Sheart, {with<msg::sHeart>([](auto& reply) { LobbyMessageMgr::GetInstance().mTime = reply->time(); })}),
        on(SplayerUpdate, {give(&PlayerDataMgr::updateData), raise(UpdatePlayerData)}),
        on(SplayerHeadList, {raiseWhole(PlayerHeadList)}),
        {Slogout, logout},
        on(Sdelete, {ifOk([](const MessagePtr&) { Loop::get().quit(); }, reportResult)}),
        {SdeleteCancel, [](const std::string&) { SceneMgr::GetInstance().mDeleteCancel = true; }},

        on(SroleList, {give(&PlayerDataMgr::initHeroData)}),
        on(SroleSelect),
        on(SroleChangeEquip),
        on(SroleLvUp, {ifOk(raise(LvUpSuccess), with<msg::sRoleLvUp>([](auto& reply) {
                                if (reply->result() == msg::lv_limit) tell(ShowNetMsg, {eResult::LvLimit});
                            }))}),
        on(SroleBigLvUp, {ifOk(raise(LvUpSuccess))}),
        on(SroleHugeLvUp, {ifOk(raise(LvUpSuccess))}),
        on(SroleUpdate, {give(&PlayerDataMgr::UpdateRole), raise(UpdateEquip), raise(UpdateActor)}),

        on(SbagList, {give(&GoodDataMgr::initData), raise(RefreshPackage)}),
        on(SbagUpdate, {with<msg::sBagUpdate>(changeBag)}),
        on(SequipReset, {raise(ResetEquipReward, {"items"})}),

        on(SdungeonList, {give(&PlayerDataMgr::InitDungeonData)}),
        on(SdungeonUpdate, {give(&PlayerDataMgr::UpdateDungeonData)}),

        on(SnpcList, {give(&NpcDataMgr::InitData)}),
        on(SnpcFinishTask, {ifOk(raise(FinishTaskReward, {"items"}))}),
        on(SnpcUpdate, {give(&NpcDataMgr::Update)}),

        on(SdrugHoleInfo, {give(&DrugRoleMgr::UpdateData, msg::sDrugHoleInfo::kRolesFieldNumber)}),
        on(SdrugHoleUpdate, {give(&DrugRoleMgr::UpdateData, msg::sDrugHoleUpdate::kRolesFieldNumber)}),
        on(SdrugUse, {ifOk(raise(UseDrugReward)), ifOk(raise(DrugUse))}),

        on(SalchemyInfo, {give(&AlchemyMgr::InitData)}),
        on(SalchemyMake, {ifOk(with<msg::sAlchemyMake>([](auto& reply) {
               const MessageList items{reply, msg::sAlchemyMake::kItemsFieldNumber};
               if (reply->extra().empty()) return tell(MakeAlchemyReward, {items});
               tell(MakeAlchemyBigReward, {items, MessageList{reply, msg::sAlchemyMake::kExtraFieldNumber}});
           }))}),

        on(SfarmInfo, {give(&FarmPlantMgr::InitData)}),
        on(SfarmUnlock),
        on(SfarmPlant),
        on(SfarmGain, {ifOk(raise(ShowReward, {"rewards"}))}),
        on(SfarmRipening, {ifOk(with<msg::sFarmRipening>([](auto& reply) {
               if (reply->rewards().empty()) return tell(ShowMsg, {"灵泉不足"});
               tell(ShowReward, {MessageList{reply, msg::sFarmRipening::kRewardsFieldNumber}});
           }))}),
        on(SfarmAuto),
        on(SfarmSkillUp),
        on(SfarmUpdate, {give(&FarmPlantMgr::Update), raise(FarmUpdate)}),
        on(SfarmSkillUpdate, {give(&FarmPlantMgr::UpdateFarmSkill), raise(UpdateFarmSkills)}),

        on(SmissionInfo, {give(&MissionMgr::Init)}),
        on(SmissionStart, {ifOk(raise(MissionStart))}),
        on(SmissionFinish, {raise(MissionFinish, {"rewards"})}),
        on(SmissionUpdate, {give(&MissionMgr::Update), raise(MissionUpdate)}),

        on(StaskInfo, {give(&TaskMgr::InitData), raise(TaskUpdate)}),
        on(StaskGetReward, {raise(FinishTaskReward, {"items"})}),
        on(StaskUpdate, {give(&TaskMgr::UpdateData), raise(TaskUpdate)}),

        on(SshopInfo, {give(&ShopMgr::InitData), raise(UpdateShop)}),
        on(SgiftBuy, {ifOk(raise(GiftUpdate)),
                      ifOk(raise(FinishTaskReward, {"items"}),
                           [](const MessagePtr&) { tell(ShowMsg, {LanguageUtils::GetStr(32).value_or("")}); })}),
        on(SshopUpdate, {give(&ShopMgr::Update), raise(UpdateShop)}),
        on(SpowerShopInfo, {give(&PlayerDataMgr::UpdatePowerShopInfo), raise(UpdatePowerShopInfo)}),

        on(SraffleInfo, {give(&RaffleMgr::InitData), raise(RaffleUpdate)}),
        on(SnormalRaffleRandom, {ifOk(raise(NormalRaffleRandom, {"items"}))}),
        on(SupRaffleSelect, {ifOk(raise(UpdateRaffleSelect))}),
        on(SupRaffleRandom, {raise(UpRaffleRandom, {"items"})}),
        on(SstepRaffleRandom, {raise(StepRaffleRandom, {"items"})}),
        on(SraffleUpdate, {give(&RaffleMgr::Update), raise(RaffleUpdate)}),
        on(SsuitRaffle, {give(&RaffleMgr::InitSuitData)}),
        on(SsuitRaffleUpdate, {give(&RaffleMgr::UpdateSuitData)}),

        on(SmailList, {askForTime, give(&MailMgr::Update, msg::sMailList::kMailsFieldNumber), raise(UpdateMails)}),
        on(SmailUpdate, {askForTime, give(&MailMgr::Update, msg::sMailUpdate::kMailsFieldNumber), raise(UpdateMails)}),
        on(SsignInfo, {give(&SignMgr::InitData), raiseWhole(UpdateSign)}),
        on(SsevenInfo, {give(&SevenMgr::InitData)}),
        on(SsevenUpdate, {give(&SevenMgr::UpdateData), raise(UpdateSevenActivity)}),

        on(SguideList, {give(&GuideDataMgr::InitGuideData)}),
        on(SguideFinish, {ifOk(raise(GuideFinish, {"items"}))}),
        on(SguideUpdate, {give(&GuideDataMgr::UpdateGuideData)}),

        on(SrelicInfo, {with<msg::sRelicInfo>(takeRelics<msg::sRelicInfo>)}),

        on(SstoreInfo, {give(&Game::StoreDataMgr::initData)}),
        on(SstoreBuy, {ifOk(raiseWhole(StoreBuy), reportResult)}),
        on(SstoreRefresh, {ifOk(raise(StoreRefresh), reportResult)}),
        on(SstoreUpdate, {give(&Game::StoreDataMgr::updateData), raise(UpdateStoreData)}),
    };
    return rows;
}
