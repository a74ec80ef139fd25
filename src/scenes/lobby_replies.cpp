#include "assets/audio_manager.h"
#include "lobby/player_data_mgr.h"
#include "lobby/raffle_mgr.h"
#include "lobby/records.h"
#include "lobby/relic_mgr.h"
#include "lobby/sign_mgr.h"
#include "scenes/reply_steps.h"

// In the order of their ids.

static Act playSound(int32_t audio) {
    return [audio](const MessagePtr&) { AudioManager::GetInstance().PlayUI(audio); };
}

/// Tells the scripts of both outcomes: whether it worked, and the items.
template <class M>
static Act raiseOutcome(GameEvent event) {
    return [event](const MessagePtr& message) {
        const bool isOk = static_cast<const M&>(*message).result() == msg::ok;
        NotifyMgr::GetInstance().SendMsg(event, {isOk, MessageList{message, M::kItemsFieldNumber}});
    };
}

static void takeName(const std::shared_ptr<msg::sCreateName>& reply) {
    PlayerDataMgr::GetInstance().mName = textOf(reply->nickname());
}

const std::vector<Reply>& lobbyReplies() {
    using enum messageID;
    using enum GameEvent;
    static const std::vector<Reply> rows = {
        on(ScreateName,
           {ifOk(with<msg::sCreateName>(takeName)), ifOk(raise(NickNameSuccess), raise(NickNameFail, {"nickName"}))}),
        on(SroleUnlock, {ifOk(raise(UpdateUnlockRole), raise(ShowNetMsg, {"result"}))}),
        on(SroleChangeAcupoint),
        on(SequipEnhance),
        on(SequipUpgrade, {raiseOutcome<msg::sEquipUpgrade>(FinishAdvanced)}),
        on(SequipStar, {raiseOutcome<msg::sEquipStar>(FinishStar)}),
        on(SdungeonGetReward, {note("S2CDungeonGetReward   data="), ifOk(raise(ShowRewardView, {"items"}))}),
        on(SdungeonGetAllReward, {note("S2CDungeonGetAllReward   msg="),
                                  ifOk(raise(ShowRewardView, {"items"}), raise(ShowNetMsg, {"result"}))}),
        on(SdrugHoleCountLvUp, {ifOk(raise(UpdateDrugHoleLvUp))}),
        on(SdrugHoleEffectLvUp, {ifOk(raise(UpdateDrugHoleEffectLvUp))}),
        on(SdrugHolePutIn, {ifOk(raise(UpdateDrugHolePutIn))}),
        on(SdrugHoleGetOut, {ifOk(raise(UpdateDrugHoleGetOut))}),
        on(SdrugHoleSpeedUp, {ifOk(raise(UpdateDrugHoleSpeedUp))}),
        on(SdrugHoleAddBuff, {ifOk(raise(UpdateDrugHoleAddBuff))}),
        on(SexpFromExpPool, {ifOk(raise(UpdateExpFromExpPool))}),
        on(SalchemyFurnaceLvUp, {ifOk(raise(AlchemyFurnaceLvUp))}),
        on(SpowerBuy, {ifOk(raise(ShowRewardView, {"items"}))}),
        on(SmanaAirBuy, {ifOk(raise(ShowRewardView, {"items"}))}),
        on(SsuitRaffleRandom, {raise(SuitRaffleRandom, {"items"})}),
        on(SraffleShowJoin, {give(&RaffleMgr::InitRaffleShow)}),
        on(SraffleShowUpdate, {give(&RaffleMgr::UpdateRaffleShow)}),
        on(SmailGet, {ifOk(raise(MailGet, {"items"}))}),
        on(SsignGet, {raise(SignGet, {"items"})}),
        on(SsignReGet, {raise(SignReGet, {"items"})}),
        on(SsignUpdate, {give(&SignMgr::UpdateData), raiseWhole(UpdateSign)}),
        on(SsevenGetReward, {ifOk(raise(FinishTaskReward, {"items"}))}),
        on(SrelicLvUp, {ifOk(playSound(20), playSound(35))}),
        on(SrelicUpdate, {with<msg::sRelicUpdate>(takeRelics<msg::sRelicUpdate>), raise(RelicUpdate)}),
    };
    return rows;
}
