// What happens on the map for a while, and when it begins.
#include "battle/map/map_event.h"

#include "battle/core/type_binding.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"
#include "platform/files/json.h"

BattleObjectPtr<MapEvent> MapEvent::create(int32_t id) {
    const std::shared_ptr<MapEventCfgItem> row = findRow<MapEventConfig>(id);
    if (!row) {
        Log::e("there is no map event ", id);
        return nullptr;
    }
    BattleObjectPtr<MapEvent> event = TypeRegistry<MapEvent>::create(row->type);
    if (!event) event.reset(new MapEvent);
    event->initData(row);
    return event;
}
void MapEvent::initData(const std::shared_ptr<MapEventCfgItem>& row) {
    mCfg = row;
    mTime = row->time;
    mEventPos = MapMgr::GetInstance().mCenterPos;
    onBegin();
}

std::string MapEvent::GetTaskProgress() const { return mCfg->progressdesc.value_or(""); }
UpdateResult MapEvent::onUpdate(float dt, int32_t kills) {
    const UpdateResult answer = updateEvent(dt, kills);
    if (answer == UpdateResult::Over) HandleEventOver();
    return answer;
}
void MapEvent::HandleEventOver() {
    if (mSuccess) HandleEventSuccess();
}
void MapEvent::HandleEventSuccess() {
    GameMgr::GetInstance().AddOverMapEvent(mCfg->id);
    UnitMgr::GetInstance().HandleMapEventSuccess(*this);
}

int32_t MapEvent::rewardAt(int32_t index) const {
    if (index < 0 || index >= sizeOf(mCfg->rewards)) return 0;
    return toInt(numberOf(memberOf((*mCfg->rewards)[size_t(index)], "id")));
}
void MapEvent::HandleEventExtReward() {
    if (sizeOf(mCfg->rewards1) > 0) addEventReward(*randomElement(*mCfg->rewards1), mEventPos);
}
void MapEvent::addEventReward(int32_t propId, Vec3 pos) {
    MapMgr& map = MapMgr::GetInstance();
    if (propId > 0) Loop::get().delay(0.4f, &map, [&map, propId, pos] { map.addProps(pos, propId, false); });
}

Vec3 MapEvent::calacEventBornPos(float nearest) const {
    const MapMgr& map = MapMgr::GetInstance();
    for (int tries = 0; tries < 4; ++tries) {
        const Vec3 way = directionFromAngle(static_cast<float>(Utils::Random(0, 359)) * RadiansPerDegree);
        Vec3 pos = map.mCenterPos + way * ((nearest + Utils::Range(1 - nearest)) * mCfg->radius);
        pos.y = 0.1f;
        if (map.CheckEventPointInMap(pos)) return pos;
    }
    return map.CalacEventPoint(mCfg->radius);
}

void MapEvent::raiseProgressEvent() { NotifyMgr::GetInstance().SendMsg(GameEvent::MapEventUpdate); }

/// Places may be missing, come twice and in any order; two braces stand for one.
std::string MapEvent::formatProgress(const Args& values) const {
    const std::string text = MapEvent::GetTaskProgress();
    std::string made;
    for (size_t at = 0; at < text.size(); ++at) {
        const char letter = text[at], next = at + 1 < text.size() ? text[at + 1] : '\0';
        const auto place = static_cast<size_t>(next - '0');
        if (letter == '{' && place < values.size() && text.find('}', at) == at + 2) {
            made += toText(values[place]);
            at += 2;
        } else {
            made += letter;
            at += (letter == '{' || letter == '}') && next == letter;
        }
    }
    return made;
}

// ------------------------------------------------------------------ when it begins

std::vector<MapEventData> MapEventData::readFrom(const MapCfgItem& map) {
    std::vector<MapEventData> all;
    for (int32_t i = 0; i < sizeOf(map.events); ++i)
        all.push_back({.mId = idAt(map.events, i),
                       .mTime = i < sizeOf(map.eventtime) ? valueAt(map.eventtime, i) : -1,
                       .mKillNum = i < sizeOf(map.eventkill) ? idAt(map.eventkill, i) : -1});
    return all;
}
bool MapEventData::onUpdate(float dt, int32_t kills) {
    mTime -= dt;
    return (mApplyBeTime && mTime <= 0) || (mKillNum >= 0 && kills >= mKillNum);
}

static BattleClassBinding<MapEvent> mapEvent("Game.MapEvent", {
    {"mCfg", &MapEvent::mCfg},
    {"mType", property(+[](MapEvent& self) { return self.mCfg->type; })},
    {"mTime", &MapEvent::mTime},
    {"mSuccess", &MapEvent::mSuccess},
    {"mEventPos", &MapEvent::mEventPos},
    {"initData", method([](MapEvent& self, RecordPtr<MapEventCfgItem> row, int32_t) { self.initData(row); })},
    {"onUpdate", method([](MapEvent& self, float dt, int32_t kills) { return self.updateEvent(dt, kills) == UpdateResult::Over; })},
    {"HandleEventOver", &MapEvent::HandleEventOver},
    {"GetTaskProgress", &MapEvent::GetTaskProgress},
    {"HandleEventExtReward", &MapEvent::HandleEventExtReward},
    {"addEventReward1", method([](MapEvent&, int32_t propId, Vec3 pos) { MapEvent::addEventReward(propId, pos); })},
    {"Release", method([](MapEvent&) {})},  // it ends when its time is over
});
