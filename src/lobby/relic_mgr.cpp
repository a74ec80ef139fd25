/*
 * Builds one relic for each row of the relic table, lays the levels from the server over them, and
 * derives the number of unlocked relics and the current step. `onCreate` fills the map, and
 * `Update` later changes only relics already in it. `CheckShow` and `CanUnlcok` read the step and
 * the other relics back from the manager, so a level changed without `updateCounts` leaves their
 * answers out of date.
 */
#include "lobby/relic_mgr.h"

#include "config/tables/items.h"
#include "config/tables/relics.h"
#include "lobby/record_merger.h"

// `mId` and `mCfg` must be set before `GetRelicLvCfg`, which reads both. The colour is looked up
// only here, so it does not follow later changes of the level.
void RelicData::InitData(int32_t id) {
    mId = id;
    mCfg = RelicConfig::GetInstance().GetConfigItem(id);
    mLvCfg = GetRelicLvCfg();
    if (mLvCfg) mAttrColourConfig = AttrColourConfig::GetInstance().GetConfigItem(mLvCfg->attrId);
}

// Stores the level first, because the row found by `GetRelicLvCfg` can depend on it.
void RelicData::Update(const NonNullPtr<msg::pRelic>& relic) {
    mLv = relic->lv();
    mLvCfg = GetRelicLvCfg();
}

std::shared_ptr<RelicLvCfgItem> RelicData::GetRelicLvCfg() const {
    constexpr int32_t MaxLevel = 10;
    if (!mCfg) return nullptr;
    // With `stepNumber` up to 4, the first row with this relic's id wins, whatever its level.
    // Above that, `mLv` 0 finds the row of level 1, 3 that of level 4, and 9 or more that of level
    // 10, so a relic at the top keeps its last row.
    for (const auto& [id, row] : RelicLvConfig::GetInstance().mCfgDict) {
        const auto& level = static_cast<const RelicLvCfgItem&>(*row);
        if (level.relicId == mId && (mCfg->stepNumber <= 4 || level.level == std::min(mLv, MaxLevel - 1) + 1))
            return std::static_pointer_cast<RelicLvCfgItem>(row);
    }
    return nullptr;
}

int32_t RelicData::GetPos() const { return mCfg ? mCfg->local : 0; }
bool RelicData::CheckShow() const { return mCfg && mCfg->stepNumber <= RelicMgr::GetInstance().mCurStep; }

// `CheckShow` must come first: it also proves that `mCfg` is not null. One unlocked relic in
// `path` is enough, and an empty path asks for none. The relic's own lock is not tested, so the
// result can be true for one already unlocked.
bool RelicData::CanUnlcok() const {
    if (!CheckShow()) return false;
    if (!mCfg->path || mCfg->path->empty()) return true;
    return std::any_of(mCfg->path->begin(), mCfg->path->end(),
                       [](int32_t id) { return RelicMgr::GetInstance().CheckUnlock(id); });
}

void RelicMgr::onCreate() {
    for (const auto& [id, row] : RelicConfig::GetInstance().mCfgDict) mRelicDic[id]->InitData(id);
    updateCounts();
}

void RelicMgr::updateCounts() {
    mCurStep = CountCurStep();
    mCurUnlockCount = GetUnlockCount();
}

// Ids that are not in the table are skipped, and relics missing in the message keep their level.
// The counts come last because they depend on the new levels.
void RelicMgr::Update(const MessageList& relics, const NonNullPtr<std::vector<int32_t>>& properties) {
    for (const auto& relic : recordsOf<msg::pRelic>(relics))
        if (const auto held = GetRelic(relic->id())) held->Update(relic);
    mRelicProperties = properties;
    updateCounts();
}

int32_t RelicMgr::GetUnlockCount() const {
    return static_cast<int32_t>(std::count_if(mRelicDic.begin(), mRelicDic.end(),
                                              [](const auto& entry) { return !entry.second->CheckLock(); }));
}

// Goes down from step 5, so the highest step reached wins. If step 2 needs 4 unlocked relics and
// step 3 needs 8, then 6 give step 2. Steps without a row are passed over, and 0 means that none
// is reached.
int32_t RelicMgr::CountCurStep() const {
    const int32_t unlocked = GetUnlockCount();
    for (int32_t step = 5; step > 0; --step) {
        const auto row = RelicStepConfig::GetInstance().GetConfigItem(step);
        if (row && row->number <= unlocked) return step;
    }
    return 0;
}

std::shared_ptr<RelicData> RelicMgr::GetRelic(int32_t id) const { return find(mRelicDic, id); }

// Null if no relic matches.
std::shared_ptr<RelicData> RelicMgr::GetRelic(int32_t step, int32_t local, int32_t type) const {
    for (const auto& [id, relic] : mRelicDic)
        if (const auto& row = relic->mCfg; row && row->stepNumber == step && row->classType == type && row->local == local)
            return relic;
    return nullptr;
}

// An unknown id counts as locked, so a `path` entry without a relic never opens the way.
bool RelicMgr::CheckUnlock(int32_t id) const {
    const auto relic = GetRelic(id);
    return relic && !relic->CheckLock();
}

static ClassBinding<RelicData> relicData("RelicData", {
    {"mId", &RelicData::mId},
    {"mType", &RelicData::mType},
    {"mCfg", &RelicData::mCfg},
    {"mLvCfg", &RelicData::mLvCfg},
    {"mAttrColourConfig", &RelicData::mAttrColourConfig},
    {"mHugeLevel", &RelicData::mHugeLevel},
    {"mLv", &RelicData::mLv},
    {"InitData", &RelicData::InitData},
    {"Update", &RelicData::Update},
    {"GetRelicLvCfg", &RelicData::GetRelicLvCfg},
    {"GetPos", &RelicData::GetPos},
    {"CheckShow", &RelicData::CheckShow},
    {"CheckLock", &RelicData::CheckLock},
    {"CanUnlcok", &RelicData::CanUnlcok},
    {"CheckSpecial", &RelicData::CheckSpecial},
});
// `overload` names the parameters because `&RelicMgr::GetRelic` alone would be ambiguous.
static ClassBinding<RelicMgr> relicMgr("RelicMgr", {
    {"GetInstance", property(&RelicMgr::GetInstance)},
    {"mRelicProperties", &RelicMgr::mRelicProperties},
    {"mCurStep", &RelicMgr::mCurStep},
    {"mCurUnlockCount", &RelicMgr::mCurUnlockCount},
    {"CurUnlockCount", property(+[](RelicMgr& self) { return self.mCurUnlockCount; })},
    {"Update", &RelicMgr::Update},
    {"GetUnlockCount", &RelicMgr::GetUnlockCount},
    {"CountCurStep", &RelicMgr::CountCurStep},
    {"GetCurStep", &RelicMgr::GetCurStep},
    {"GetAttacks", &RelicMgr::GetAttacks},
    {"GetDefends", &RelicMgr::GetDefends},
    {"GetMystics", &RelicMgr::GetMystics},
    {"GetRelic", overload<int32_t>(&RelicMgr::GetRelic)},
    {"GetRelic", overload<int32_t, int32_t, int32_t>(&RelicMgr::GetRelic)},
    {"CheckUnlock", &RelicMgr::CheckUnlock},
});
