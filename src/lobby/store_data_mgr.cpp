/*
 * Turns the server's store records into `StoreData` objects, held by store id, and works out how
 * many refreshes remain. `StoreDataMgr` passes the lists of its messages to `recordMerger`, which
 * calls `initData` for a new store and `updateData` for a known one. The first message may do
 * both, later ones only change stores already held.
 */
#include "lobby/store_data_mgr.h"

#include "lobby/record_merger.h"

namespace Game {

// The third function replaces the default key, which would call `id()`; here the key is
// `storeid()`.
static constexpr RecordMerger<StoreData, msg::pStore> recordMerger{
    &StoreData::initData, &StoreData::updateData, [](const msg::pStore& store) { return store.storeid(); }};

void StoreData::initData(const NonNullPtr<msg::pStore>& store) {
    // Gives 0 for a missing entry, since reading a repeated field past its end is not allowed.
    const auto at = [](const auto& counts, int i) { return i < counts.size() ? counts[i] : 0; };
    // Second entry minus first: {3, 10} gives 7, an empty list 0, and {3} alone -3. The
    // subtraction is done in 64 bits so that it cannot overflow.
    const auto remaining = [&](const auto& counts) { return static_cast<int32_t>(int64_t{at(counts, 1)} - at(counts, 0)); };
    mId = store->storeid();
    mAutoRefreshTime = store->autorefresh();
    mTodayTotalTimes = at(store->todayrefresh(), 1);
    mResidueTimes = remaining(store->todayrefresh());
    // Takes the first entry, while `mTodayTotalTimes` takes the second: for {12, 20},
    // `mTotalTimes` is 12 and `mNextTimes` 8.
    mTotalTimes = at(store->totalrefresh(), 0);
    mNextTimes = remaining(store->totalrefresh());
    mItems = {store, msg::pStore::kItemsFieldNumber};
    refreshCost = {store, msg::pStore::kRefreshCostFieldNumber};
}

void StoreDataMgr::initData(const NonNullPtr<msg::sStoreInfo>& info) {
    Log::d("StoreDataMgr init  data=", info.get());
    recordMerger.merge(mStoreDict, {info, msg::sStoreInfo::kStoresFieldNumber}, MergeMode::AddOrUpdate);
}

// Stores that are not held yet are ignored.
void StoreDataMgr::updateData(const NonNullPtr<msg::sStoreUpdate>& update) {
    recordMerger.merge(mStoreDict, {update, msg::sStoreUpdate::kStoresFieldNumber}, MergeMode::UpdateExisting);
}

std::shared_ptr<StoreData> StoreDataMgr::GetStoreData(int32_t id) const { return find(mStoreDict, id); }

}  // namespace Game

using namespace Game;

static ClassBinding<StoreData> storeData("Game.StoreData", {
    {"mId", &StoreData::mId},
    {"mAutoRefreshTime", &StoreData::mAutoRefreshTime},
    {"mResidueTimes", &StoreData::mResidueTimes},
    {"mTodayTotalTimes", &StoreData::mTodayTotalTimes},
    {"mTotalTimes", &StoreData::mTotalTimes},
    {"mNextTimes", &StoreData::mNextTimes},
    {"mItems", &StoreData::mItems},
    {"refreshCost", &StoreData::refreshCost},
    {"initData", &StoreData::initData},
    {"updateData", &StoreData::updateData},
});
static ClassBinding<StoreDataMgr> storeDataMgr("Game.StoreDataMgr", {
    {"GetInstance", property(&StoreDataMgr::GetInstance)},
    {"mStoreDict", &StoreDataMgr::mStoreDict},
    {"initData", &StoreDataMgr::initData},
    {"updateData", &StoreDataMgr::updateData},
    {"GetStoreData", &StoreDataMgr::GetStoreData},
});
