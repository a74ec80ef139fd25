#include "assets/pool_data_mgr.h"

#include "platform/class_binding.h"

void PoolDataMgr::Despawn(PoolEnum key, IPoolData& item) {
    if (item.mOwner != this) return;
    if (item.mKey != key) throw ArgumentError("the item belongs to another pool");
    item.mOwner = nullptr;
    HandleTable::expirePooledRefs(item);
    mPoolDict[key].push(&item);
}

bool PoolDataMgr::Contains(PoolEnum key) const {
    const auto idle = mPoolDict.find(key);
    return idle != mPoolDict.end() && !idle->second.empty();
}

static BIND_ENUM(PoolEnum);
