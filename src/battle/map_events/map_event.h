#pragma once
#include <cmath>

#include "battle/core/battle_object.h"
#include "battle/core/countdown.h"
#include "battle/core/types.h"

struct MapCfgItem;
struct MapEventCfgItem;

/// A timed event on the map, which the hero may win.
class MapEvent : public BattleObject {
   public:
    using BaseType = MapEvent;
    using TypeEnum = EMapEventType;
    RecordPtr<MapEventCfgItem> mCfg;
    float mTime = 0;  ///< seconds until the event ends
    bool mSuccess = false;
    Vec3 mEventPos;

    /// Creates and starts an event. Returns null and logs an error if there is no such row. An event whose type has no class
    /// only waits until its time is over.
    static BattleObjectPtr<MapEvent> create(int32_t id);
    void initData(const std::shared_ptr<MapEventCfgItem>& row);
    int32_t rowId() const override;
    UpdateResult onUpdate(float dt, int32_t kills);  ///< updates the event, and ends it if it has finished
    /// Updates the event itself. `kills` is the number of kills in the whole run.
    virtual UpdateResult updateEvent(float dt, int32_t) { return finishIf(countDown(mTime, dt)); }
    virtual void HandleEventOver();
    virtual std::string GetTaskProgress() const;
    void HandleEventExtReward();  ///< drops a random item of the row's second reward list at the event
    static void addEventReward(int32_t propId, Vec3 pos);  ///< drops an item after 0.4 s, when the event has disappeared

   protected:
    virtual void onBegin() {}
    virtual void HandleEventSuccess();
    UpdateResult win() {
        mSuccess = true;
        return UpdateResult::Finished;
    }
    /// Returns a random position near the hero where events can take place. Its distance is at least the
    /// fraction `minPart` of the row's radius.
    Vec3 calacEventBornPos(float minPart = 0) const;
    int32_t rewardAt(int32_t index) const;                 ///< id of a pickup; 0 beyond the list

    static void raiseProgressEvent();  ///< updates the display of the event
    /// Rounds the remaining time up for display. Returns an integer, because a text would show "-0" at the end.
    static int32_t ceilSeconds(float seconds) { return toInt(std::ceil(seconds)); }
    /// Returns the row's text with the values inserted for {0}, {1} and so on.
    std::string formatProgress(const Args& values) const;
};

/// A scheduled event: starts at a time or at a number of kills, whichever comes first. Negative values disable a condition.
struct MapEventData : Object {
    int32_t mId = 0;
    float mTime = -1;  ///< seconds until the event starts
    int32_t mKillNum = -1;
    bool mApplyBeTime = false;  ///< whether the event starts at a time
    bool mApplyed = false;      ///< whether the event has started

    MapEventData() = default;
    MapEventData(int32_t id, float time, int32_t killNum) { initData(id, time, killNum); }
    void initData(int32_t id, float time, int32_t killNum);
    bool onUpdate(float dt, int32_t kills);  ///< returns whether the event starts now
    MapEvent* ApplyEvent();                  ///< starts the event; null if its row is missing
};
using MapEventSchedule = std::vector<std::shared_ptr<MapEventData>>;
MapEventSchedule readSchedule(const MapCfgItem& map);  ///< the events that the row of a map lists
