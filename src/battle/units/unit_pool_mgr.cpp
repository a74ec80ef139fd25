#include "battle/units/unit_pool_mgr.h"

#include "assets/pool_mgr.h"
#include "assets/prefab_node.h"
#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/limits.h"
#include "battle/missing.h"
#include "battle/units/unit_mgr.h"
#include "foundation/object_mgr.h"
#include "foundation/utils.h"

LogicUnit* UnitPoolMgr::make(int32_t key, Transform* parent) {
    SceneObject* const made = PoolMgr::GetInstance().LoadPrefab(key);
    LogicUnit* const unit = made ? made->get<LogicUnit>() : nullptr;
    if (made && !unit) {  // nobody would ever take it away
        logMissing("unit in model", key);
        PoolMgr::GetInstance().Despawn(key, made);
    }
    if (!unit) return nullptr;
    Utils::AddChild(parent, &made->transform(), false);
    unit->mLogicId = key;
    return unit;
}

void UnitPoolMgr::PreLoad(int32_t key, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        if (LogicUnit* unit = make(key, MapMgr::GetInstance().mModel.get())) Despawn(key, *unit);
}

LogicUnit* UnitPoolMgr::spawn(int32_t key) {
    for (auto& waiting = mPoolDict[key]; !waiting.empty();)
        if (LogicUnit* unit = waiting.pop().get()) {
            unit->object().isParked = false;
            unit->object().setActive(true);
            return unit;
        }
    const ObjectMgr* const keeper = ObjectMgr::GetInstance();
    return make(key, keeper ? keeper->mResTrans.get() : nullptr);
}

void UnitPoolMgr::refuse(int32_t key, LogicUnit& unit) {
    logMissing("unit of the wanted kind in model", key);
    Despawn(key, unit);
}

/// Effects that still hang on a unit do not wait with it: they would come out again with the next one of its kind.
static void sendEffectsBack(const Transform& from) {
    for (size_t i = from.children().size(); i-- > 0;) {
        const Transform& child = *from.children()[i];
        if (PrefabNode* effect = child.object().get<PrefabNode>(); effect && effect->mModelId > 0)
            effect->ReleaseByPreLoad();
        else
            sendEffectsBack(child);
    }
}

/// One that is given back twice must not serve two.
void UnitPoolMgr::Despawn(int32_t key, LogicUnit& item) {
    if (std::exchange(item.object().isParked, true)) return;
    sendEffectsBack(item.transform());
    Handles::endLease(item);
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

static DefineOfBattle<UnitPoolMgr> unitPoolMgr("UnitPoolMgr", {
    {"GetInstance", getter(&UnitPoolMgr::GetInstance)},
    {"PreLoad", method([](UnitPoolMgr& self, int32_t key, int32_t count) { self.PreLoad(key, bearable(count)); })},
    {"Contains", &UnitPoolMgr::Contains},
    {"Spawn", method([](UnitPoolMgr& self, int32_t key) { return self.Spawn<LogicUnit>(key); })},
    {"Despawn", method([](UnitPoolMgr&, int32_t key, LogicUnit& unit) {
         UnitMgr::GetInstance().forget(unit);  // or the battle would go on stepping it
         unit.mLogicId = key;
         unit.Release();
     })},
    {"Clear", &UnitPoolMgr::Clear},
});
