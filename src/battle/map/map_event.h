#pragma once
#include "battle/transient.h"
#include "config/tables.h"

/// Something that happens on the map for a while, and may be won.
class MapEvent : public Transient {
   public:
    std::shared_ptr<MapEventCfgItem> mCfg;
    float mTime = 0;
    bool mSuccess = false;
    Vec3 mEventPos;

    /// Null without such a row; a kind without a class only lets its time pass.
    static New<MapEvent> create(int32_t id);
    Run onUpdate(float dt, int32_t kills);
    virtual std::string GetTaskProgress() const { return mCfg->progressdesc.value_or(""); }
    void HandleEventExtReward();  ///< one of the row's second list drops where the event took place

   protected:
    virtual void begin() {}
    /// One step of the event itself; `kills` are those of the run.
    virtual Run step(float dt, int32_t) { return runs((mTime -= dt) > 0); }
    virtual void HandleEventOver();
    virtual void HandleEventSuccess();
    Run win() {
        mSuccess = true;
        return Run::Over;
    }
    /// Some place near the hero where an event may take place.
    Vec3 calacEventBornPos() const;
    static void addEventReward(int32_t propId, Vec3 pos);  ///< drops it a moment later, when the event is gone
};
