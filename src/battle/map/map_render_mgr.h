#pragma once
#include "battle/map/map_item.h"
#include "foundation/singleton.h"
#include "platform/fifo.h"

/// Pools of the models that scripts place on the map. A script chooses the id of a pool.
class MapRenderMgr : public SingletonBase<MapRenderMgr> {
   public:
    /// Returns a pooled model, or a new one of `modelId`; null if there is no such model.
    MapItem* AddRender(int32_t id, int32_t modelId, Transform* parent, int32_t eulerY);
    void AddReleaseRender(int32_t id, MapItem& render);

   protected:
    void OnDestory() override;

   private:
    std::unordered_map<int32_t, Fifo<Ref<MapItem>>> mPoolDict;
};
