#pragma once
#include "battle/map/map_data.h"
#include "battle/map/prop_item.h"
#include "config/tables/maps.h"

class LogicHero;

/// An item that the hero can pick up. Lies where it was dropped, flies to the hero when near enough, and takes effect on arrival.
class MapProp : public MapData {
   public:
    RecordPtr<MapPropCfgItem> mCfg;
    OwningPooledRef<PropItem> mRender{*this};

    void initData(int32_t id, int32_t uid, Vec3 pos, bool anim) override;
    int32_t rowId() const override { return mCfg ? mCfg->id : 0; }
    bool CheckInRadius(Vec3 pos) const override { return length(center - pos) <= mCfg->pickedRange; }
    void RemovePropItem(Vec3 pos) override;  ///< released without effect if it has no model
    void Show(bool anim) override;
    void Hide() override { mRender.release(); }

   protected:
    virtual void onBegin() {}
    virtual void addToMap();  ///< registers the item, so that it can be found
    void flyTo(Vec3 pos);
    void pickUpNow();  ///< releases the item and then calls `onPickedUp`
    virtual void onPickedUp(LogicHero& hero) = 0;
    void countPickup() const;  ///< for the statistics of the run
    void onEnd() override;
    Vec3 mInitPos;  ///< where it was dropped
};
