#include "scenes/lobby_requests.h"

#include <google/protobuf/message.h>

#include <algorithm>

#include "net/request.h"

using E = ESceneEvent;
using M = messageID;

static const LobbyRequest requests[] = {
    {E::TestAddProps, M::CtestAdd, {"cmd"}},
    {E::DungeonGetReward, M::CdungeonGetReward, {"id", "reward"}, "C2SDungeonGetReward msg=="},
    {E::RaffleInfo, M::CraffleInfo, {}},
    {E::NormalRaffleRandom, M::CnormalRaffleRandom, {"type"}},
    {E::UpRaffleSelect, M::CupRaffleSelect, {"id"}},
    {E::UpRaffleRandom, M::CupRaffleRandom, {"type"}},
    {E::StepRaffleRandom, M::CstepRaffleRandom, {}},
    {E::Equip, M::CroleChangeEquip, {"roleID", "uid"}},
    {E::EquipAdvance, M::CequipUpgrade, {"uid", "costs"}},
    {E::EquipEnhance, M::CequipEnhance, {"uid", "type"}},
    {E::RoleSelect, M::CroleSelect, {"roleID"}},
    {E::NpcFinishTask, M::CnpcFinishTask, {"id", "taskID"}},
    {E::EquipReset, M::CequipReset, {"uid"}},
    {E::RoleLvUp, M::CroleLvUp, {"roleID"}},
    {E::RoleBigLvUp, M::CroleBigLvUp, {"roleID", "success"}},
    {E::RoleHugeLvUp, M::CroleHugeLvUp, {"roleID", "success"}},
    {E::DrugUse, M::CdrugUse, {"drugID", "roleID"}},
    {E::AlchemyMake, M::CalchemyMake, {"id", "num", "useExtra"}},
    {E::FarmUnlock, M::CfarmUnlock, {"indexs"}},
    {E::FarmPlant, M::CfarmPlant, {"index", "id"}},
    {E::FarmGain, M::CfarmGain, {"indexs"}},
    {E::FarmRipening, M::CfarmRipening, {"index"}},
    {E::FarmAuto, M::CfarmAuto, {"index", "autoPlant"}},
    {E::FarmSkillUp, M::CfarmSkillUp, {"type"}},
    {E::MissionInfo, M::CmissionInfo, {}},
    {E::MissionStart, M::CmissionStart, {"uid", "roleIDs"}},
    {E::MissionFinish, M::CmissionFinish, {"uid"}},
    {E::TaskInfo, M::CtaskInfo, {}},
    {E::TaskGetReward, M::CtaskGetReward, {"id"}},
    {E::PlayerHeadList, M::CplayerHeadList, {}},
    {E::GiftBuy, M::CgiftBuy, {"id"}},
    {E::PowerBuy, M::CpowerBuy, {"id"}},
    {E::ExchangeMana, M::CmanaAirBuy, {"count"}},
    {E::Mails, M::CmailList, {}},
    {E::MailGet, M::CmailGet, {"ids"}},
    {E::SignInfo, M::CsignInfo, {}},
    {E::SignGet, M::CsignGet, {}},
    {E::SignReGet, M::CsignReGet, {}},
    {E::SevenGetReward, M::CsevenGetReward, {"id", "stage"}},
    {E::EquipStar, M::CequipStar, {"uid", "cost"}},
    {E::RoleChangeAcupoint, M::CroleChangeAcupoint, {"roleID", "acupointID", "index"}},
    {E::RoleUnlock, M::CroleUnlock, {"roleID", "costType"}},
    {E::RelicLvUp, M::CrelicLvUp, {"id"}},
    {E::Heart, M::Cheart, {}},
    {E::AlchemyFurnaceLvUp, M::CalchemyFurnaceLvUp, {"id"}},
    {E::DrugHoleCountLvUp, M::CdrugHoleCountLvUp, {"roleID"}},
    {E::DrugHoleEffectLvUp, M::CdrugHoleEffectLvUp, {"roleID"}},
    {E::DrugPutIn, M::CdrugHolePutIn, {"drugID", "roleID"}},
    {E::DrugGetOut, M::CdrugHoleGetOut, {"roleID", "pos"}},
    {E::DrugSpeedUp, M::CdrugHoleSpeedUp, {"roleID", "itemNum", "isExit"}},
    {E::DrugHoleAddBuff, M::CdrugHoleAddBuff, {"roleID", "itemID", "itemNum"}},
    {E::ExpFromExpPool, M::CexpFromExpPool, {"roleID"}},
    {E::NpcStoreBuy, M::CstoreBuy, {"storeID", "itemID"}},
    {E::NpcStoreRefresh, M::CstoreRefresh, {"storeID"}},
    {E::CDeleteUser, M::Cdelete, {}},
    {E::CSuitRaffleRandom, M::CsuitRaffleRandom, {"type", "suitID"}},
    {E::CRaffleShowJoin, M::CraffleShowJoin, {}},
    {E::CRaffleShowExit, M::CraffleShowExit, {}},
    {E::CDungeonGetAllReward, M::CdungeonGetAllReward, {}, "C2SDungeonGetAllReward"},
};

const LobbyRequest* lobbyRequestFor(ESceneEvent event) {
    const auto* found = std::ranges::find(requests, event, &LobbyRequest::event);
    return found == std::end(requests) ? nullptr : found;
}

std::optional<std::string> replyNameFor(ESceneEvent event) {
    const LobbyRequest* const request = lobbyRequestFor(event);
    if (!request) return std::nullopt;
    return newMessage(replyTo(request->id))->GetDescriptor()->name().substr(1);
}
