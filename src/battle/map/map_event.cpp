// What happens on the map for a while.
#include "battle/map/map_event.h"

#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "foundation/notify_mgr.h"
#include "platform/class_table.h"
#include "platform/files/json.h"

New<MapEvent> MapEvent::create(int32_t id) {
    const std::shared_ptr<MapEventCfgItem> row = rowOf<MapEventConfig>(id);
    if (!row) return nullptr;
    New<MapEvent> event = Kinds<MapEvent>::make(row->type);
    if (!event) event.reset(new MapEvent);
    event->mCfg = row;
    event->mTime = row->time;
    event->mEventPos = MapMgr::GetInstance().mCenterPos;
    event->begin();
    return event;
}

Run MapEvent::onUpdate(float dt, int32_t kills) {
    const Run answer = step(dt, kills);
    if (answer == Run::Over) HandleEventOver();
    return answer;
}
void MapEvent::HandleEventOver() {
    if (mSuccess) HandleEventSuccess();
}
void MapEvent::HandleEventSuccess() {
    GameMgr::GetInstance().AddOverMapEvent(mCfg->id);
    if (LogicHero* hero = UnitMgr::GetInstance().mMajor.get())
        hero->mActions.tell(PassiveActions::EventSuccess, &PassiveAction::onEventSuccess, *this);
}

void MapEvent::HandleEventExtReward() {
    if (const int32_t count = sizeOf(mCfg->rewards1)) addEventReward(idAt(mCfg->rewards1, Utils::Random(0, count - 1)), mEventPos);
}
void MapEvent::addEventReward(int32_t propId, Vec3 pos) {
    MapMgr& map = MapMgr::GetInstance();
    Loop::get().delay(0.4f, &map, [&map, propId, pos] { map.addProps(pos, propId, false); });
}

Vec3 MapEvent::calacEventBornPos() const {
    const MapMgr& map = MapMgr::GetInstance();
    for (int tries = 0; tries < 4; ++tries) {
        const Vec3 way = directionAt(static_cast<float>(Utils::Random(0, 359)) * Radian) * Utils::Range(mCfg->radius);
        const Vec3 pos{map.mCenterPos.x + way.x, 0.1f, map.mCenterPos.z + way.z};
        if (map.CheckEventPointInMap(pos)) return pos;
    }
    return map.CalacEventPoint(mCfg->radius);
}

static Define<MapEvent> mapEvent("Game.MapEvent", {
    {"mCfg", &MapEvent::mCfg},
    {"onUpdate", &MapEvent::onUpdate},
    {"GetTaskProgress", &MapEvent::GetTaskProgress},
    {"HandleEventExtReward", &MapEvent::HandleEventExtReward},
});
