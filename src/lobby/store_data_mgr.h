#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"
#include "platform/value.h"

namespace msg {
class pItem;
class pStore;
class pStoreItem;
class sStoreInfo;
class sStoreUpdate;
}  // namespace msg

namespace Game {

/// A store of the town: its goods and how often the player can restock them.
struct StoreData : Object {
    int32_t mId = 0;
    int32_t mAutoRefreshTime = 0;                     ///< hour of the daily restock
    int32_t mResidueTimes = 0, mTodayTotalTimes = 0;  ///< restocks on request today: remaining, allowed
    int32_t mTotalTimes = 0, mNextTimes = 0;          ///< all restocks on request: made, until a free one (1: the next is free)
    ListOf<msg::pStoreItem> mItems;
    ListOf<msg::pItem> refreshCost;

    void initData(const NonNullPtr<msg::pStore>& store);
    void updateData(const NonNullPtr<msg::pStore>& store) { initData(store); }
};

/// The stores of the town, by id.
class StoreDataMgr : public SingletonBase<StoreDataMgr> {
   public:
    OrderedMap<int32_t, NonNullPtr<StoreData>> mStoreDict;

    void initData(const NonNullPtr<msg::sStoreInfo>& info);
    void updateData(const NonNullPtr<msg::sStoreUpdate>& update);
    std::shared_ptr<StoreData> GetStoreData(int32_t id) const;
};

}  // namespace Game
