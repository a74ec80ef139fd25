// Map events: their base class, and when they start.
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
    const UpdateResult result = updateEvent(dt, kills);
    if (result == UpdateResult::Finished) HandleEventOver();
    return result;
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

Vec3 MapEvent::calacEventBornPos(float minPart) const {
    const MapMgr& map = MapMgr::GetInstance();
    for (int tries = 0; tries < 4; ++tries) {
        const Vec3 direction = directionFromAngle(static_cast<float>(Utils::Random(0, 359)) * RadiansPerDegree);
        Vec3 pos = map.mCenterPos + direction * ((minPart + Utils::Range(1 - minPart)) * mCfg->radius);
        pos.y = 0.1f;
        if (map.CheckEventPointInMap(pos)) return pos;
    }
    return map.CalacEventPoint(mCfg->radius);
}

void MapEvent::raiseProgressEvent() { NotifyMgr::GetInstance().SendMsg(GameEvent::MapEventUpdate); }

/// Placeholders may be missing, repeated and in any order. A doubled brace stands for a single one.
std::string MapEvent::formatProgress(const Args& values) const {
    const std::string text = MapEvent::GetTaskProgress();
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        const char letter = text[i], next = i + 1 < text.size() ? text[i + 1] : '\0';
        const auto index = static_cast<size_t>(next - '0');
        if (letter == '{' && index < values.size() && text.find('}', i) == i + 2) {
            result += toText(values[index]);
            i += 2;
        } else {
            result += letter;
            i += (letter == '{' || letter == '}') && next == letter;
        }
    }
    return result;
}

// ------------------------------------------------------------------ start conditions

std::vector<MapEventData> MapEventData::readFrom(const MapCfgItem& map) {
    std::vector<MapEventData> events;
    for (int32_t i = 0; i < sizeOf(map.events); ++i)
        events.push_back({.mId = idAt(map.events, i),
                       .mTime = i < sizeOf(map.eventtime) ? valueAt(map.eventtime, i) : -1,
                       .mKillNum = i < sizeOf(map.eventkill) ? idAt(map.eventkill, i) : -1});
    return events;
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
    {"onUpdate", method([](MapEvent& self, float dt, int32_t kills) { return self.updateEvent(dt, kills) == UpdateResult::Finished; })},
    {"HandleEventOver", &MapEvent::HandleEventOver},
    {"GetTaskProgress", &MapEvent::GetTaskProgress},
    {"HandleEventExtReward", &MapEvent::HandleEventExtReward},
    {"addEventReward1", method([](MapEvent&, int32_t propId, Vec3 pos) { MapEvent::addEventReward(propId, pos); })},
    {"Release", method([](MapEvent&) {})},  // events end by themselves
});
