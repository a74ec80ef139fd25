#pragma once
#include <cmath>

#include "battle/core/types.h"
#include "battle/core/battle_object.h"

struct MapCfgItem;
struct MapEventCfgItem;

/// Something that happens on the map for a while, and may be won.
class MapEvent : public BattleObject {
   public:
    using Family = MapEvent;
    using Number = EMapEventType;
    RecordPtr<MapEventCfgItem> mCfg;
    float mTime = 0;
    bool mSuccess = false;
    Vec3 mEventPos;

    /// Null, with an error line, when there is no such row; a kind without a class only lets its time pass.
    static BattleObjectPtr<MapEvent> create(int32_t id);
    void initData(const std::shared_ptr<MapEventCfgItem>& row);
    UpdateResult onUpdate(float dt, int32_t kills);  ///< a step, and the end where it was the last one
    /// One step of the event itself; `kills` are those of the run.
    virtual UpdateResult updateEvent(float dt, int32_t) { return continueIf((mTime -= dt) > 0); }
    virtual void HandleEventOver();
    virtual std::string GetTaskProgress() const;
    void HandleEventExtReward();  ///< one of the row's second list drops where the event took place
    static void addEventReward(int32_t propId, Vec3 pos);  ///< drops it a moment later, when the event is gone

   protected:
    virtual void onBegin() {}
    virtual void HandleEventSuccess();
    UpdateResult win() {
        mSuccess = true;
        return UpdateResult::Over;
    }
    /// Some place near the hero where an event may take place, at least that part of the row's radius away.
    Vec3 calacEventBornPos(float nearest = 0) const;
    int32_t rewardAt(int32_t index) const;                 ///< a prop; 0 beyond the list

    static void raiseProgressEvent();  ///< who shows the event
    /// Seconds that are left, as they are shown: never "-0" once they are over.
    static int32_t ceilSeconds(float seconds) { return toInt(std::ceil(seconds)); }
    /// The row's text with these in place of {0}, {1} and so on.
    std::string formatProgress(const Args& values) const;
};

/// An event that is still to come: at a time, or at a number of kills, whichever is first. Below 0 it waits for neither.
struct MapEventData {
    int32_t mId = 0;
    float mTime = -1;
    int32_t mKillNum = -1;
    bool mApplyBeTime = mTime >= 0;

    static std::vector<MapEventData> readFrom(const MapCfgItem& map);
    bool onUpdate(float dt, int32_t kills);  ///< whether it begins
};
