#include "lobby/store_data_mgr.h"

#include "lobby/records.h"

namespace Game {

static constexpr Records<StoreData, msg::pStore> records{
    &StoreData::initData, &StoreData::updateData, [](const msg::pStore& store) { return store.storeid(); }};

void StoreData::initData(const Shared<msg::pStore>& store) {
    const auto at = [](const auto& counts, int i) { return i < counts.size() ? counts[i] : 0; };
    const auto missing = [&](const auto& counts) { return static_cast<int32_t>(int64_t{at(counts, 1)} - at(counts, 0)); };
    mId = store->storeid();
    mAutoRefreshTime = store->autorefresh();
    mTodayTotalTimes = at(store->todayrefresh(), 1);
    mResidueTimes = missing(store->todayrefresh());
    mTotalTimes = at(store->totalrefresh(), 0);
    mNextTimes = missing(store->totalrefresh());
    mItems = {store, msg::pStore::kItemsFieldNumber};
    refreshCost = {store, msg::pStore::kRefreshCostFieldNumber};
}

void StoreDataMgr::initData(const Shared<msg::sStoreInfo>& info) {
    Log::d("StoreDataMgr init  data=", info.get());
    records.take(mStoreDict, {info, msg::sStoreInfo::kStoresFieldNumber}, Take::All);
}

void StoreDataMgr::updateData(const Shared<msg::sStoreUpdate>& update) {
    records.take(mStoreDict, {update, msg::sStoreUpdate::kStoresFieldNumber}, Take::Known);
}

std::shared_ptr<StoreData> StoreDataMgr::GetStoreData(int32_t id) const { return find(mStoreDict, id); }

}  // namespace Game

using namespace Game;

static Define<StoreData> storeData("Game.StoreData", {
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
static Define<StoreDataMgr> storeDataMgr("Game.StoreDataMgr", {
    {"GetInstance", getter(&StoreDataMgr::GetInstance)},
    {"mStoreDict", &StoreDataMgr::mStoreDict},
    {"initData", &StoreDataMgr::initData},
    {"updateData", &StoreDataMgr::updateData},
    {"GetStoreData", &StoreDataMgr::GetStoreData},
});
