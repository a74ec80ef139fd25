#pragma once
#include "battle/map/map_item.h"
#include "foundation/singleton.h"
#include "platform/fifo.h"
#include "platform/value.h"

/// What things on the map look like, for scripts that put some there: what they give back waits under its number.
class MapRenderMgr : public SingletonBase<MapRenderMgr> {
   public:
    /// One of these, or a new one of a model; null without that model.
    MapItem* AddRender(int32_t id, int32_t modelId, Transform* parent, int32_t eulerY);
    void AddReleaseRender(int32_t id, MapItem& render);

   protected:
    void OnDestory() override;

   private:
    std::unordered_map<int32_t, Fifo<Ref<MapItem>>> mPoolDict;
};
