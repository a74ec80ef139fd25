#pragma once
#include "assets/pool_data_mgr.h"
#include "battle/core/types.h"
#include "battle/map/spatial_grid.h"
#include "battle/core/battle_object.h"

/// A thing that lies on the map. By itself it does nothing.
class MapData : public BattleObject {
   public:
    using Family = MapData;
    using Number = PoolEnum;
    int32_t mUid = 0, mResId = 0;
    EMapType mMapType = EMapType::None;
    Vec3 center;
    Bounds mBound;
    bool mCanSelect = false;  ///< the hero may take it, and nobody has
    bool mStay = false;       ///< monsters may head for it
    bool mIsListed = false;   ///< found by its number, and by who takes all at once

    virtual void initData(int32_t id, int32_t uid, Vec3 pos, bool anim);
    virtual UpdateResult onUpdate(float) { return UpdateResult::On; }
    virtual bool CheckInRadius(Vec3) const { return true; }
    virtual void UpdateExp(int32_t) {}
    virtual void Show(bool) {}  ///< what it looks like, perhaps in a bow from where it fell
    virtual void Hide() {}

    // The hero takes what is near, a magnet what it can, another one all experience. `pos` is where it flies to.
    virtual void RemovePropItem(Vec3) { Release(); }
    virtual void RemoveProp(Vec3) {}
    virtual void CollectExpPropItems(Vec3) {}

   protected:
    void onEnd() override { mStay = mIsListed = false; }
};
