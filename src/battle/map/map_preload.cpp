// For scripts that want models ready before a player sees them: one kind a frame, and everybody hears how far it is.
#include "assets/pool_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/core/table_rows.h"
#include "battle/units/area_query.h"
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

/// A new object is seen for a moment, far from everybody, and then waits in its pool.
Coroutine preRelease(Ref<SceneObject> made) {
    if (!made) co_return;
    made->transform().setPosition({});
    co_yield Seconds(0.1f);
    PrefabNode* const node = made ? made->get<PrefabNode>() : nullptr;
    if (node) {
        node->Release();
        co_yield NextFrame();
    }
    if (made) Utils::SetActiveSafe(made.get(), false);
}
Coroutine preReleaseLogics(int32_t id, Ref<LogicUnit> unit) {
    if (!unit) co_return;
    unit->transform().setPosition({});
    co_yield Seconds(0.1f);
    if (unit) UnitPoolMgr::GetInstance().Despawn(id, *unit);
}

void make(const PreLoadData& one) {
    if (one.type == PreLoadData::Sound) PoolMgr::GetInstance().LoadAudioClip(one.modelId);
    if (one.type == PreLoadData::Unit) UnitPoolMgr::GetInstance().PreLoad(one.modelId, 1);
    if (one.type != PreLoadData::Model && one.type != PreLoadData::Effect) return;
    SceneObject* const made = PoolMgr::GetInstance().LoadPrefab(one.modelId);
    if (made && one.type == PreLoadData::Effect) Utils::AddChild(MapMgr::GetInstance().mEffect.get(), &made->transform(), false);
    if (made) Utils::StartCoroutine(preRelease(made));
}
Coroutine preLoad(PreLoads all, std::function<void()> callBack) {
    float index = 0;
    for (const auto& [id, one] : all) {
        NotifyMgr::GetInstance().SendMsg(GameEvent::MapPreProgress, {index++ / static_cast<float>(all.size())});
        for (int32_t i = 0; one && i < std::min(one->count, MaxCount); ++i) make(*one);
        co_yield EndOfFrame();
    }
    if (callBack) callBack();
}

struct MapPreLoad : Object {
    PreLoads mPreLoadLst;
    void add(PreLoadData one) { mPreLoadLst[one.modelId] = std::make_shared<PreLoadData>(one); }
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
        PreLoadData one;
        one.modelId = modelId, one.count = count, one.maxNum = maxNum, one.type = kind;
        return one;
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
         return ScriptRoutine::create([all = self.mPreLoadLst, callBack] { return preLoad(all, callBack); });
     })},
    {"PreRelease", +[](SceneObject* made) { return ScriptRoutine::create([made = Ref<SceneObject>(made)] { return preRelease(made); }); }},
    {"PreReleaseLogics", +[](int32_t id, LogicUnit* unit) {
         return ScriptRoutine::create([id, unit = Ref<LogicUnit>(unit)] { return preReleaseLogics(id, unit); });
     }},
});
}  // namespace
