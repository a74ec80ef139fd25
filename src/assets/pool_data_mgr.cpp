#include "assets/pool_data_mgr.h"

#include <utility>

/// One that is given back twice must not serve two users.
void PoolDataMgr::Despawn(PoolEnum key, IPoolData& item) {
    if (std::exchange(item.mParked, true)) return;
    Handles::endLease(item);
    mPoolDict[key].push(&item);
}

bool PoolDataMgr::Contains(PoolEnum key) const {
    const auto waiting = mPoolDict.find(key);
    return waiting != mPoolDict.end() && !waiting->second.empty();
}
