#include "lobby/npc_data_mgr.h"

#include "config/tables/town.h"
#include "lobby/records.h"
#include "platform/stable_sort.h"

static constexpr Records<NpcData, msg::pNpc> records{&NpcData::InitData, &NpcData::Update};

void NpcData::InitData(const Shared<msg::pNpc>& npc) {
    Update(npc);
    mCfg = NpcConfig::GetInstance().GetConfigItem(mId);
}

void NpcData::Update(const Shared<msg::pNpc>& npc) {
    mId = npc->id();
    mTaskID = npc->taskid();
    mLocation = npc->location();
}

void NpcDataMgr::InitData(const Shared<msg::sNpcList>& list) {
    records.take(mNpcDatas, {list, msg::sNpcList::kNpcsFieldNumber}, Take::New);
}

void NpcDataMgr::Update(const Shared<msg::sNpcUpdate>& update) {
    const bool isWholeTown = update->npcs_size() > 1;
    if (isWholeTown) mNpcDatas.clear();
    records.take(mNpcDatas, {update, msg::sNpcUpdate::kNpcsFieldNumber}, isWholeTown ? Take::New : Take::All);
}

std::vector<Shared<NpcData>> NpcDataMgr::GetNpcDatas() const {
    return pick(mNpcDatas, [](const NpcData&) { return true; });
}

std::vector<Shared<NpcData>> NpcDataMgr::GetHouseNpc(int32_t location) const {
    auto all = pick(mNpcDatas, [&](const NpcData& npc) { return npc.mLocation == location; });
    stableSort(all, [](const auto& a, const auto& b) { return a->mId < b->mId; });
    return all;
}

static Define<NpcData> npcData("NpcData", {
    {"mId", &NpcData::mId},
    {"mTaskID", &NpcData::mTaskID},
    {"mLocation", &NpcData::mLocation},
    {"mCfg", &NpcData::mCfg},
    {"InitData", &NpcData::InitData},
    {"Update", &NpcData::Update},
});
static Define<NpcDataMgr> npcDataMgr("NpcDataMgr", {
    {"GetInstance", getter(&NpcDataMgr::GetInstance)},
    {"InitData", &NpcDataMgr::InitData},
    {"Update", &NpcDataMgr::Update},
    {"GetNpcDatas", &NpcDataMgr::GetNpcDatas},
    {"GetHouseNpc", &NpcDataMgr::GetHouseNpc},
});
