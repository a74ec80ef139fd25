#include "battle/units/unit_pool_mgr.h"

#include "assets/pool_mgr.h"
#include "assets/prefab_node.h"
#include "battle/core/table_rows.h"
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/units/unit_mgr.h"
#include "foundation/object_mgr.h"
#include "foundation/utils.h"

LogicUnit* UnitPoolMgr::createUnit(int32_t key, Transform* parent) {
    SceneObject* const object = PoolMgr::GetInstance().LoadPrefab(key);
    LogicUnit* const unit = object ? object->get<LogicUnit>() : nullptr;
    if (object && !unit) {  // return it, because no caller would
        logMissing("unit in model", key);
        PoolMgr::GetInstance().Despawn(key, object);
    }
    if (!unit) return nullptr;
    Utils::AddChild(parent, &object->transform(), false);
    unit->mLogicId = key;
    return unit;
}

void UnitPoolMgr::PreLoad(int32_t key, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        if (LogicUnit* unit = createUnit(key, MapMgr::GetInstance().mModel.get())) Despawn(key, *unit);
}

LogicUnit* UnitPoolMgr::spawnUnit(int32_t key) {
    for (auto& waiting = mPoolDict[key]; !waiting.empty();)
        if (LogicUnit* unit = waiting.pop().get()) {
            unit->object().isInPool = false;
            unit->object().setActive(true);
            return unit;
        }
    const ObjectMgr* const objects = ObjectMgr::GetInstance();
    return createUnit(key, objects ? objects->mResTrans.get() : nullptr);
}

void UnitPoolMgr::rejectWrongType(int32_t key, LogicUnit& unit) {
    logMissing("unit of the expected type in model", key);
    Despawn(key, unit);
}

/// Releases the effects attached to a unit. Otherwise they would appear again with the next unit from the pool.
static void releaseAttachedEffects(const Transform& from) {
    for (size_t i = from.children().size(); i-- > 0;) {
        const Transform& child = *from.children()[i];
        if (PrefabNode* effect = child.object().get<PrefabNode>(); effect && effect->mModelId > 0)
            effect->ReleaseByPreLoad();
        else
            releaseAttachedEffects(child);
    }
}

/// Ignores a unit that is already in the pool: otherwise it would be spawned twice.
void UnitPoolMgr::Despawn(int32_t key, LogicUnit& item) {
    if (std::exchange(item.object().isInPool, true)) return;
    releaseAttachedEffects(item.transform());
    HandleTable::expirePooledRefs(item);
    item.object().setActive(false);
    mPoolDict[key].push(&item);
}

bool UnitPoolMgr::Contains(int32_t key) const {
    const auto waiting = mPoolDict.find(key);
    return waiting != mPoolDict.end() && !waiting->second.empty();
}

void UnitPoolMgr::Clear() {
    for (auto& [key, waiting] : mPoolDict)
        while (!waiting.empty())
            if (LogicUnit* unit = waiting.pop().get()) unit->object().destroy();
    mPoolDict.clear();
}

static BattleClassBinding<UnitPoolMgr> unitPoolMgr("UnitPoolMgr", {
    {"GetInstance", property(&UnitPoolMgr::GetInstance)},
    {"PreLoad", &UnitPoolMgr::PreLoad},
    {"Contains", &UnitPoolMgr::Contains},
    {"Spawn", method([](UnitPoolMgr& self, int32_t key) { return self.Spawn<LogicUnit>(key); })},
    {"Despawn", method([](UnitPoolMgr&, int32_t key, LogicUnit& unit) {
         UnitMgr::GetInstance().removeFromLists(unit);  // otherwise the battle would go on updating it
         unit.mLogicId = key;
         unit.Release();
     })},
    {"Clear", &UnitPoolMgr::Clear},
});
