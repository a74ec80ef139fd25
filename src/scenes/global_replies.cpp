#include "battle/game_mgr.h"
#include "config/language_utils.h"
#include "config/tables/items.h"
#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"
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
#include "lobby/seven_mgr.h"
#include "lobby/shop_mgr.h"
#include "lobby/sign_mgr.h"
#include "lobby/store_data_mgr.h"
#include "lobby/task_mgr.h"
#include "net/protobuf_extention.h"
#include "net/router.h"
#include "scenes/battle_report.h"
#include "scenes/reply_steps.h"

// Handlers in the order of their message ids.

static const ReplyStep reportResult = raise(GameEvent::NetMsgResult, {"result"});

/// Handles the end of the session by the server. Sets the flag that prevents an automatic sign-in before anything that
/// may throw.
static void endSession(const std::string& body) {
    SceneMgr::GetInstance().mInLoginOut = true;
    if (GameMgr* battle = GameMgr::TryGetInstance()) battle->HandleLogout();
    const auto reason = parseMessage<msg::sLogout>(body)->reason();
    Router::GetInstance().CloseSocket();
    raiseEvent(GameEvent::OpenErrorView, {reason == 2 ? 2 : 1});  // 2: signed in on another device
}

static void updateBag(const std::shared_ptr<msg::sBagUpdate>& update) {
    GoodDataMgr::GetInstance().UpdateGoods({update, msg::sBagUpdate::kItemsFieldNumber});
    for (const msg::pItem& item : update->items()) {
        const auto row = ItemConfig::GetInstance().GetConfigItem(item.id());
        if (item.num() > 0 && row && row->equipSlot > 0) raiseEvent(GameEvent::UpdateEquip);
    }
    raiseEvent(GameEvent::RefreshPackage);
    raiseEvent(GameEvent::UpdateAdvanced);
}

static void showGiftUnavailable(const MessagePtr&) {
    constexpr int32_t UnavailableTextId = 32;
    raiseEvent(GameEvent::ShowMsg, {LanguageUtils::GetStr(UnavailableTextId).value_or("")});
}

/// Requests the server's time, which decides whether a mail is still shown.
static void requestServerTime(const MessagePtr&) { SceneMgr::GetInstance().SendMsg(ESceneEvent::Heart); }

const std::vector<ReplyHandler>& globalReplyHandlers() {
    using enum messageID;
    using enum GameEvent;
    static const std::vector<ReplyHandler> rows = {
        handle(StestAdd),
        handle(Splayer, {passTo(&PlayerDataMgr::initData), raise(UpdateHead),
                         [](const MessagePtr&) { SceneMgr::GetInstance().RefreshScene(); }}),
        handle(Sheart, {handleWith<msg::sHeart>([](auto& reply) { LobbyMessageMgr::GetInstance().mTime = reply->time(); })}),
        handle(SplayerUpdate, {passTo(&PlayerDataMgr::updateData), raise(UpdatePlayerData)}),
        handle(SplayerHeadList, {raiseWithMessage(PlayerHeadList)}),
        {Slogout, endSession},
        handle(Sdelete, {ifOk([](const MessagePtr&) { Loop::get().quit(); }, reportResult)}),
        {SdeleteCancel, [](const std::string&) { SceneMgr::GetInstance().mDeleteCancel = true; }},

        handle(SroleList, {passTo(&PlayerDataMgr::initHeroData)}),
        handle(SroleSelect),
        handle(SroleChangeEquip),
        handle(SroleLvUp, {ifOk(raise(LvUpSuccess), handleWith<msg::sRoleLvUp>([](auto& reply) {
            if (reply->result() == msg::lv_limit) raiseEvent(ShowNetMsg, {eResult::LvLimit});
        }))}),
        handle(SroleBigLvUp, {ifOk(raise(LvUpSuccess))}),
        handle(SroleHugeLvUp, {ifOk(raise(LvUpSuccess))}),
        handle(SroleUpdate, {passTo(&PlayerDataMgr::UpdateRole), raise(UpdateEquip), raise(UpdateActor)}),

        handle(SbagList, {passTo(&GoodDataMgr::initData), raise(RefreshPackage)}),
        handle(SbagUpdate, {handleWith<msg::sBagUpdate>(updateBag)}),
        handle(SequipReset, {raise(ResetEquipReward, {"items"})}),

        handle(SdungeonList, {passTo(&PlayerDataMgr::InitDungeonData)}),
        handle(SdungeonEnd, {[](const MessagePtr&) { removeStoredBattleReport(); }}),
        handle(SdungeonUpdate, {passTo(&PlayerDataMgr::UpdateDungeonData)}),

        handle(SnpcList, {passTo(&NpcDataMgr::InitData)}),
        handle(SnpcFinishTask, {ifOk(raise(FinishTaskReward, {"items"}))}),
        handle(SnpcUpdate, {passTo(&NpcDataMgr::Update)}),

        handle(SdrugHoleInfo, {passTo(&DrugRoleMgr::UpdateData, msg::sDrugHoleInfo::kRolesFieldNumber)}),
        handle(SdrugHoleUpdate, {passTo(&DrugRoleMgr::UpdateData, msg::sDrugHoleUpdate::kRolesFieldNumber)}),
        handle(SdrugUse, {ifOk(raise(UseDrugReward)), ifOk(raise(DrugUse))}),

        handle(SalchemyInfo, {passTo(&AlchemyMgr::InitData)}),
        handle(SalchemyMake, {ifOk(handleWith<msg::sAlchemyMake>([](auto& reply) {
            const MessageList items{reply, msg::sAlchemyMake::kItemsFieldNumber};
            if (reply->extra().empty()) return raiseEvent(MakeAlchemyReward, {items});
            raiseEvent(MakeAlchemyBigReward, {items, MessageList{reply, msg::sAlchemyMake::kExtraFieldNumber}});
        }))}),

        handle(SfarmInfo, {passTo(&FarmPlantMgr::InitData)}),
        handle(SfarmUnlock),
        handle(SfarmPlant),
        handle(SfarmGain, {ifOk(raise(ShowReward, {"rewards"}))}),
        handle(SfarmRipening, {ifOk(handleWith<msg::sFarmRipening>([](auto& reply) {
            if (reply->rewards().empty()) return raiseEvent(ShowMsg, {"灵泉不足"});
            raiseEvent(ShowReward, {MessageList{reply, msg::sFarmRipening::kRewardsFieldNumber}});
        }))}),
        handle(SfarmAuto),
        handle(SfarmSkillUp),
        handle(SfarmUpdate, {passTo(&FarmPlantMgr::Update), raise(FarmUpdate)}),
        handle(SfarmSkillUpdate, {passTo(&FarmPlantMgr::UpdateFarmSkill), raise(UpdateFarmSkills)}),

        handle(SmissionInfo, {passTo(&MissionMgr::Init)}),
        handle(SmissionStart, {ifOk(raise(MissionStart))}),
        handle(SmissionFinish, {raise(MissionFinish, {"rewards"})}),
        handle(SmissionUpdate, {passTo(&MissionMgr::Update), raise(MissionUpdate)}),

        handle(StaskInfo, {passTo(&TaskMgr::InitData), raise(TaskUpdate)}),
        handle(StaskGetReward, {raise(FinishTaskReward, {"items"})}),
        handle(StaskUpdate, {passTo(&TaskMgr::UpdateData), raise(TaskUpdate)}),

        handle(SshopInfo, {passTo(&ShopMgr::InitData), raise(UpdateShop)}),
        handle(SgiftBuy, {ifOk(raise(GiftUpdate)), ifOk(raise(FinishTaskReward, {"items"}), showGiftUnavailable)}),
        handle(SshopUpdate, {passTo(&ShopMgr::Update), raise(UpdateShop)}),
        handle(SpowerShopInfo, {passTo(&PlayerDataMgr::UpdatePowerShopInfo), raise(UpdatePowerShopInfo)}),

        handle(SraffleInfo, {passTo(&RaffleMgr::InitData), raise(RaffleUpdate)}),
        handle(SnormalRaffleRandom, {ifOk(raise(NormalRaffleRandom, {"items"}))}),
        handle(SupRaffleSelect, {ifOk(raise(UpdateRaffleSelect))}),
        handle(SupRaffleRandom, {raise(UpRaffleRandom, {"items"})}),
        handle(SstepRaffleRandom, {raise(StepRaffleRandom, {"items"})}),
        handle(SraffleUpdate, {passTo(&RaffleMgr::Update), raise(RaffleUpdate)}),
        handle(SsuitRaffle, {passTo(&RaffleMgr::InitSuitData)}),
        handle(SsuitRaffleUpdate, {passTo(&RaffleMgr::UpdateSuitData)}),

        handle(SmailList, {requestServerTime, passTo(&MailMgr::Update, msg::sMailList::kMailsFieldNumber), raise(UpdateMails)}),
        handle(SmailUpdate,
               {requestServerTime, passTo(&MailMgr::Update, msg::sMailUpdate::kMailsFieldNumber), raise(UpdateMails)}),
        handle(SsignInfo, {passTo(&SignMgr::InitData), raiseWithMessage(UpdateSign)}),
        handle(SsevenInfo, {passTo(&SevenMgr::InitData)}),
        handle(SsevenUpdate, {passTo(&SevenMgr::UpdateData), raise(UpdateSevenActivity)}),

        handle(SguideList, {passTo(&GuideDataMgr::InitGuideData)}),
        handle(SguideFinish, {ifOk(raise(GuideFinish, {"items"}))}),
        handle(SguideUpdate, {passTo(&GuideDataMgr::UpdateGuideData)}),

        handle(SrelicInfo, {handleWith<msg::sRelicInfo>(updateRelics<msg::sRelicInfo>)}),

        handle(SstoreInfo, {passTo(&Game::StoreDataMgr::initData)}),
        handle(SstoreBuy, {ifOk(raiseWithMessage(StoreBuy), reportResult)}),
        handle(SstoreRefresh, {ifOk(raise(StoreRefresh), reportResult)}),
        handle(SstoreUpdate, {passTo(&Game::StoreDataMgr::updateData), raise(UpdateStoreData)}),
    };
    return rows;
}
