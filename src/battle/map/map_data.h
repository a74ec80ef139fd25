#pragma once
#include "assets/pool_data_mgr.h"
#include "battle/core/battle_object.h"
#include "battle/core/types.h"
#include "battle/map/spatial_grid.h"

/// An item that lies on the map. This base class does nothing by itself.
class MapData : public BattleObject {
   public:
    using BaseType = MapData;
    using TypeEnum = PoolEnum;
    int32_t mUid = 0, mResId = 0;  ///< `mUid` identifies the item, `mResId` is the id of its table row
    EMapType mMapType = EMapType::None;
    Vec3 center;
    Bounds mBound;            ///< selects the grid cells in which the item is found
    bool mCanSelect = false;  ///< can be picked up; false once that has begun
    bool mStay = false;       ///< monsters can choose it as their target
    bool mIsListed = false;   ///< found by `MapMgr::GetMapItem` and by magnets

    virtual void initData(int32_t id, int32_t uid, Vec3 pos, bool anim);
    virtual UpdateResult onUpdate(float) { return UpdateResult::Continue; }
    virtual bool CheckInRadius(Vec3) const { return true; }
    virtual void UpdateExp(int32_t) {}
    virtual void Show(bool) {}  ///< creates the model; `true` lets it fly in an arc from where it was dropped
    virtual void Hide() {}

    // Called when the hero is near enough to pick the item up, when a magnet attracts it, and when all experience is collected.
    // The argument is the position to which the item flies.
    virtual void RemovePropItem(Vec3) { Release(); }
    virtual void RemoveProp(Vec3) {}
    virtual void CollectExpPropItems(Vec3) {}

   protected:
    void onEnd() override { mStay = mIsListed = false; }
};
