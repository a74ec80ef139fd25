/*
 * Keeps the town's NPCs by id and joins each with its row of `NpcConfig`. Both messages feed
 * `mNpcDatas` through the same merger, and the size of an update decides whether it changes the
 * map or replaces it. The queries return new vectors, so filtering and sorting leave the map as it
 * is.
 */
#include "lobby/npc_data_mgr.h"

#include "config/tables/town.h"
#include "lobby/record_merger.h"
#include "platform/stable_sort.h"

static constexpr RecordMerger<NpcData, msg::pNpc> recordMerger{&NpcData::InitData, &NpcData::Update};

void NpcData::InitData(const NonNullPtr<msg::pNpc>& npc) {
    // `Update` comes first because it sets `mId`, which the lookup needs.
    Update(npc);
    mCfg = NpcConfig::GetInstance().GetConfigItem(mId);
}

// Leaves `mCfg` alone; the row is looked up only in `InitData`.
void NpcData::Update(const NonNullPtr<msg::pNpc>& npc) {
    mId = npc->id();
    mTaskID = npc->taskid();
    mLocation = npc->location();
}

void NpcDataMgr::InitData(const NonNullPtr<msg::sNpcList>& list) {
    recordMerger.merge(mNpcDatas, {list, msg::sNpcList::kNpcsFieldNumber}, MergeMode::AddNew);
}

void NpcDataMgr::Update(const NonNullPtr<msg::sNpcUpdate>& update) {
    const MessageList npcs{update, msg::sNpcUpdate::kNpcsFieldNumber};
    const bool isWholeTown = update->npcs_size() > 1;  // a single NPC is an update, several are a new list
    // Three NPCs clear the map and take the place of its content; one NPC, or none, leaves the
    // others as they are.
    if (isWholeTown) mNpcDatas.clear();
    recordMerger.merge(mNpcDatas, npcs, isWholeTown ? MergeMode::AddNew : MergeMode::AddOrUpdate);
}

std::vector<NonNullPtr<NpcData>> NpcDataMgr::GetNpcDatas() const { return valuesOf(mNpcDatas); }

std::vector<NonNullPtr<NpcData>> NpcDataMgr::GetHouseNpc(int32_t location) const {
    auto all = filterRecords(mNpcDatas, [&](const NpcData& npc) { return npc.mLocation == location; });
    stableSort(all, [](const auto& a, const auto& b) { return a->mId < b->mId; });
    return all;
}

static ClassBinding<NpcData> npcData("NpcData", {
    {"mId", &NpcData::mId},
    {"mTaskID", &NpcData::mTaskID},
    {"mLocation", &NpcData::mLocation},
    {"mCfg", &NpcData::mCfg},
    {"InitData", &NpcData::InitData},
    {"Update", &NpcData::Update},
});
static ClassBinding<NpcDataMgr> npcDataMgr("NpcDataMgr", {
    {"GetInstance", property(&NpcDataMgr::GetInstance)},
    {"InitData", &NpcDataMgr::InitData},
    {"Update", &NpcDataMgr::Update},
    {"GetNpcDatas", &NpcDataMgr::GetNpcDatas},
    {"GetHouseNpc", &NpcDataMgr::GetHouseNpc},
});
