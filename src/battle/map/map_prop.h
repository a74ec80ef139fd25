#pragma once
#include "assets/pool_data_mgr.h"
#include "battle/map/map_data.h"
#include "battle/map/prop_item.h"
#include "config/tables/maps.h"

class LogicHero;
struct MapPropCfgItem;

/// What the hero can pick up. It lies where it fell, flies to him when he is near, and does on arrival what its row says.
class MapProp : public MapData {
   public:
    RecordPtr<MapPropCfgItem> mCfg;
    OwningPooledRef<PropItem> mRender{*this};

    void initData(int32_t id, int32_t uid, Vec3 pos, bool anim) override;
    bool CheckInRadius(Vec3 pos) const override { return length(center - pos) <= mCfg->pickedRange; }
    void RemovePropItem(Vec3 pos) override;  ///< nothing comes of what nobody can see
    void Show(bool anim) override;
    void Hide() override { mRender.release(); }

   protected:
    virtual void onBegin() {}
    virtual void addToMap();  ///< the map gets to know it
    void flyTo(Vec3 pos);
    void pickUpNow();  ///< it is gone by the time it does what it does
    virtual void onPickedUp(LogicHero& hero) = 0;
    void countPickup() const;  ///< as picked, for the report of the run
    void onEnd() override;
    Vec3 mInitPos;  ///< where it fell from
};
