#include "assets/pool_data_mgr.h"

#include <algorithm>

/// One that is given back twice must not serve two users.
void PoolDataMgr::Despawn(PoolEnum key, IPoolData& item) {
    auto& waiting = mPoolDict[key];
    if (std::ranges::find(waiting, &item) != waiting.end()) return;
    Handles::endLease(item);
    waiting.push_back(&item);
}

bool PoolDataMgr::Contains(PoolEnum key) const {
    const auto waiting = mPoolDict.find(key);
    return waiting != mPoolDict.end() && !waiting->second.empty();
}
