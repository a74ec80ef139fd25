#include "battle/map/map_render_mgr.h"

#include "assets/pool_mgr.h"
#include "battle/map/map_data.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/scripts/script.h"

MapItem* MapRenderMgr::AddRender(int32_t id, int32_t modelId, Transform* parent, int32_t eulerY) {
    auto& pool = mPoolDict[id];
    MapItem* render = pool.empty() ? nullptr : pool.pop().get();
    if (!render) {
        SceneObject* const model = PoolMgr::GetInstance().LoadPrefab(modelId);
        render = model ? model->get<MapItem>() : nullptr;
        if (!render) return nullptr;
        Utils::AddChild(parent, &model->transform(), false);
    }
    render->transform().setLocalRotation(Quat::fromEuler({0, static_cast<float>(eulerY), 0}));
    Utils::SetActiveSafe(&render->object(), true);
    return render;
}
void MapRenderMgr::AddReleaseRender(int32_t id, MapItem& render) {
    Utils::SetActiveSafe(&render.object(), false);
    mPoolDict[id].push(&render);
}
void MapRenderMgr::OnDestory() {
    for (auto& [id, pool] : mPoolDict)
        while (!pool.empty())
            if (MapItem* render = pool.pop().get()) render->Dispose();
}

static ClassBinding<MapRenderMgr> mapRenderMgr("MapRenderMgr", {
    {"GetInstance", property(&MapRenderMgr::GetInstance)},
    // Passes the model to the item: a script's table receives it by its function `AddRender`, other items ignore it.
    {"AddRender", method([](MapRenderMgr& self, int32_t id, int32_t modelId, Transform* parent, int32_t eulerY,
                            const ScriptValue& item) {
         MapItem* const render = self.AddRender(id, modelId, parent, eulerY);
         const Value added = getField(item, "AddRender");
         if (render && !added.isNull()) callFunction(added.as<ScriptValue>(), {item, render});
     })},
    {"AddRender", method([](MapRenderMgr& self, int32_t id, int32_t modelId, Transform* parent, int32_t eulerY, MapData*) {
         self.AddRender(id, modelId, parent, eulerY);
     })},
    {"AddReleaseRender", &MapRenderMgr::AddReleaseRender},
});
