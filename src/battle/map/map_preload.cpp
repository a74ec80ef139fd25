// Lets scripts create models before they are needed: one type per frame, with events that report the progress.
#include "assets/pool_mgr.h"
#include "battle/core/table_rows.h"
#include "battle/map/map_mgr.h"
#include "battle/units/logic_unit.h"
#include "battle/units/unit_pool_mgr.h"
#include "config/tables/effects.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/notify_mgr.h"
#include "foundation/script_routine.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"

namespace {
struct PreLoadData : Object {
    enum Kind : int32_t { Model = 1, Unit, Sound, Effect };
    int32_t count = 0, maxNum = 0, modelId = 0, type = Model, aiId = 0;
};
using PreLoads = OrderedMap<int32_t, std::shared_ptr<PreLoadData>>;

/// Leaves a new object active for 0.1 s and then returns it to its pool.
Coroutine preRelease(Ref<SceneObject> object) {
    if (!object) co_return;
    object->transform().setPosition({});
    co_yield Seconds(0.1f);
    PrefabNode* const node = object ? object->get<PrefabNode>() : nullptr;
    if (node) {
        node->Release();
        co_yield NextFrame();
    }
    if (object) Utils::SetActiveSafe(object.get(), false);
}
Coroutine preReleaseLogics(int32_t id, Ref<LogicUnit> unit) {
    if (!unit) co_return;
    unit->transform().setPosition({});
    co_yield Seconds(0.1f);
    if (unit) UnitPoolMgr::GetInstance().Despawn(id, *unit);
}

void create(const PreLoadData& entry) {
    if (entry.type == PreLoadData::Sound) PoolMgr::GetInstance().LoadAudioClip(entry.modelId);
    if (entry.type == PreLoadData::Unit) UnitPoolMgr::GetInstance().PreLoad(entry.modelId, 1);
    if (entry.type != PreLoadData::Model && entry.type != PreLoadData::Effect) return;
    SceneObject* const object = PoolMgr::GetInstance().LoadPrefab(entry.modelId);
    if (!object) return;
    if (entry.type == PreLoadData::Effect) Utils::AddChild(MapMgr::GetInstance().mEffect.get(), &object->transform(), false);
    Utils::StartCoroutine(preRelease(object));
}
Coroutine preLoad(PreLoads entries, std::function<void()> callBack) {
    float index = 0;
    for (const auto& [id, entry] : entries) {
        NotifyMgr::GetInstance().SendMsg(GameEvent::MapPreProgress, {index++ / static_cast<float>(entries.size())});
        for (int32_t i = 0; entry && i < entry->count; ++i) create(*entry);
        co_yield EndOfFrame();
    }
    if (callBack) callBack();
}

struct MapPreLoad : Object {
    PreLoads mPreLoadLst;
    void add(PreLoadData data) { mPreLoadLst[data.modelId] = makeRecord<PreLoadData>(data); }
    /// Adds a model with a count of 0: it counts for the progress, but no object is created until a script sets another count.
    void AddPreLoad(int32_t, int32_t modelId, int32_t maxNum) {
        if (!mPreLoadLst.contains(modelId)) add(entry(modelId, 0, maxNum, PreLoadData::Model));
    }
    void AddPreEffect(int32_t id) {
        const auto row = findRow<EffectConfig>(id);
        if (row && !mPreLoadLst.contains(row->modelId)) add(entry(row->modelId, 1, 1, PreLoadData::Effect));
    }
    void AddPreMonsterLoad(int32_t id, int32_t count) {
        const auto row = findRow<MonsterConfig>(id);
        if (!row) return;
        add(entry(row->modelId, std::min(row->maxNum, count), row->maxNum, PreLoadData::Model));
        for (int32_t i = 0; i < sizeOf(row->skills); ++i)
            if (const auto skill = findRow<MonsterSkillConfig>(idAt(row->skills, i)))
                for (int32_t k = 0; k < sizeOf(skill->effects); ++k) AddPreEffect(idAt(skill->effects, k));
    }
    static PreLoadData entry(int32_t modelId, int32_t count, int32_t maxNum, PreLoadData::Kind kind) {
        PreLoadData result;
        result.modelId = modelId, result.count = count, result.maxNum = maxNum, result.type = kind;
        return result;
    }
};

ClassBinding<PreLoadData> preLoadData("PreLoadData", {
    {"count", &PreLoadData::count},
    {"maxNum", &PreLoadData::maxNum},
    {"modelId", &PreLoadData::modelId},
    {"type", &PreLoadData::type},
    {"aiId", &PreLoadData::aiId},
});
ClassBinding<MapPreLoad> mapPreLoad("MapPreLoad", {
    {"mPreLoadLst", &MapPreLoad::mPreLoadLst},
    {"AddPreLoad", &MapPreLoad::AddPreLoad},
    {"AddPreMonsterLoad", &MapPreLoad::AddPreMonsterLoad},
    {"AddPreEffect", &MapPreLoad::AddPreEffect},
    {"BeginPreLoad", method([](MapPreLoad& self, std::function<void()> callBack) {
         Utils::StartCoroutine(preLoad(self.mPreLoadLst, std::move(callBack)));
     })},
    {"PreLoad", method([](MapPreLoad& self, std::function<void()> callBack) {
         return ScriptRoutine::create([entries = self.mPreLoadLst, callBack] { return preLoad(entries, callBack); });
     })},
    {"PreRelease", +[](SceneObject* object) {
         return ScriptRoutine::create([object = Ref<SceneObject>(object)] { return preRelease(object); });
     }},
    {"PreReleaseLogics", +[](int32_t id, LogicUnit* unit) {
         return ScriptRoutine::create([id, unit = Ref<LogicUnit>(unit)] { return preReleaseLogics(id, unit); });
     }},
});
}  // namespace
