#include "battle/map_events/task_event.h"

#include "battle/effects/effect_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/map_events/event_binding.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"

namespace {
/// Drops a pickup that starts another event.
struct MapTaskEvent : MapEvent {
    void onBegin() override { mEventPos = calacEventBornPos(0.8f); }
    UpdateResult updateEvent(float, int32_t) override { return UpdateResult::Finished; }
    void HandleEventOver() override {
        if (auto* task = dynamic_cast<MapTaskProp*>(MapMgr::GetInstance().addProps(mEventPos, rewardAt(0), false)))
            task->InitTaskData(mCfg->time, mCfg->subevent);
    }
};
EventBinding<MapTaskEvent> task({EMapEventType::TaskEvent}, "Game.MapTaskEvent", {{"rewards"}, {"subevent"}});
}  // namespace

// ------------------------------------------------------------------ the pickup

void MapTaskProp::Show(bool) {
    if (!mEffect) mEffect = spawnEffect(mCfg->effectId, center);
    mWasShown = static_cast<bool>(mEffect);
}
UpdateResult MapTaskProp::onUpdate(float dt) { return continueIf(!mCanSelect || !countDown(mTime, dt)); }
void MapTaskProp::RemovePropItem(Vec3) {
    mCanSelect = false;
    if (!mWasShown) return Release();
    mEffect.release();
    ReceiveTask();
}
void MapTaskProp::ReceiveTask() {
    Loop::get().delay(0.2f, this, [this] { pickUpNow(); });
}
void MapTaskProp::onPickedUp(LogicHero&) {
    countPickup();
    if (mTaskId > 0) UnitMgr::GetInstance().AddMapEvent(mTaskId);
}

static TypeBinding<MapTaskProp, MapProp> taskProp(PoolEnum::MapTaskProp, "Game.Map.MapTaskProp", {
    {"mTime", &MapTaskProp::mTime},
    {"mTaskId", &MapTaskProp::mTaskId},
    {"InitTaskData", &MapTaskProp::InitTaskData},
    {"ReceiveTask", &MapTaskProp::ReceiveTask},
});
