#include "assets/audio_manager.h"
#include "lobby/player_data_mgr.h"
#include "lobby/raffle_mgr.h"
#include "lobby/sign_mgr.h"
#include "platform/text.h"
#include "scenes/reply_steps.h"

// Handlers in the order of their message ids.

static constexpr int32_t RelicAwakenedSound = 20, RefusedSound = 35;  // ids in `AudioConfig`

static ReplyStep playSound(int32_t audio) {
    return [audio](const MessagePtr&) { AudioManager::GetInstance().PlayUI(audio); };
}

/// Raises an event for success and failure alike, with two arguments: whether the request succeeded, and the items.
template <class M>
static ReplyStep raiseResult(GameEvent event) {
    return [event](const MessagePtr& message) {
        const bool isOk = static_cast<const M&>(*message).result() == msg::ok;
        NotifyMgr::GetInstance().SendMsg(event, {isOk, MessageList{message, M::kItemsFieldNumber}});
    };
}

static void updateName(const std::shared_ptr<msg::sCreateName>& reply) {
    PlayerDataMgr::GetInstance().mName = toValidUtf8(reply->nickname());
}

const std::vector<ReplyHandler>& lobbyReplyHandlers() {
    using enum messageID;
    using enum GameEvent;
    static const std::vector<ReplyHandler> rows = {
        handle(ScreateName, {ifOk(handleWith<msg::sCreateName>(updateName)),
                             ifOk(raise(NickNameSuccess), raise(NickNameFail, {"nickName"}))}),
        handle(SroleUnlock, {ifOk(raise(UpdateUnlockRole), raise(ShowNetMsg, {"result"}))}),
        handle(SroleChangeAcupoint),
        handle(SequipEnhance),
        handle(SequipUpgrade, {raiseResult<msg::sEquipUpgrade>(FinishAdvanced)}),
        handle(SequipStar, {raiseResult<msg::sEquipStar>(FinishStar)}),
        handle(SdungeonGetReward, {logMessage("S2CDungeonGetReward   data="), ifOk(raise(ShowRewardView, {"items"}))}),
        handle(SdungeonGetAllReward, {logMessage("S2CDungeonGetAllReward   msg="),
                                      ifOk(raise(ShowRewardView, {"items"}), raise(ShowNetMsg, {"result"}))}),
        handle(SdrugHoleCountLvUp, {ifOk(raise(UpdateDrugHoleLvUp))}),
        handle(SdrugHoleEffectLvUp, {ifOk(raise(UpdateDrugHoleEffectLvUp))}),
        handle(SdrugHolePutIn, {ifOk(raise(UpdateDrugHolePutIn))}),
        handle(SdrugHoleGetOut, {ifOk(raise(UpdateDrugHoleGetOut))}),
        handle(SdrugHoleSpeedUp, {ifOk(raise(UpdateDrugHoleSpeedUp))}),
        handle(SdrugHoleAddBuff, {ifOk(raise(UpdateDrugHoleAddBuff))}),
        handle(SexpFromExpPool, {ifOk(raise(UpdateExpFromExpPool))}),
        handle(SalchemyFurnaceLvUp, {ifOk(raise(AlchemyFurnaceLvUp))}),
        handle(SpowerBuy, {ifOk(raise(ShowRewardView, {"items"}))}),
        handle(SmanaAirBuy, {ifOk(raise(ShowRewardView, {"items"}))}),
        handle(SsuitRaffleRandom, {raise(SuitRaffleRandom, {"items"})}),
        handle(SraffleShowJoin, {passTo(&RaffleMgr::InitRaffleShow)}),
        handle(SraffleShowUpdate, {passTo(&RaffleMgr::UpdateRaffleShow)}),
        handle(SmailGet, {ifOk(raise(MailGet, {"items"}))}),
        handle(SsignGet, {raise(SignGet, {"items"})}),
        handle(SsignReGet, {raise(SignReGet, {"items"})}),
        handle(SsignUpdate, {passTo(&SignMgr::UpdateData), raiseWithMessage(UpdateSign)}),
        handle(SsevenGetReward, {ifOk(raise(FinishTaskReward, {"items"}))}),
        handle(SrelicLvUp, {ifOk(playSound(RelicAwakenedSound), playSound(RefusedSound))}),
        handle(SrelicUpdate, {handleWith<msg::sRelicUpdate>(updateRelics<msg::sRelicUpdate>), raise(RelicUpdate)}),
    };
    return rows;
}
