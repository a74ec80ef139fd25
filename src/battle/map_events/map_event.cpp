// Map events: their base class, and when they start.
#include "battle/map_events/map_event.h"

#include <fmt/format.h>

#include "battle/core/directions.h"
#include "battle/core/random.h"
#include "battle/core/table_rows.h"
#include "battle/core/type_binding.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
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
int32_t MapEvent::rowId() const { return mCfg ? mCfg->id : 0; }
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

/// Returns the value for a placeholder, or null if the text is no placeholder. A pattern after the number of the value sets the
/// digits: 7 is "7" for "0", "07" for "0:00" and "7.0" for "0:0.0".
static std::optional<std::string> valueOf(std::string_view placeholder, const Args& values) {
    const size_t index = placeholder.empty() ? values.size() : static_cast<size_t>(placeholder[0] - '0');
    if (index >= values.size()) return std::nullopt;
    if (placeholder.size() == 1) return toText(values[index]);
    const std::string_view pattern = placeholder.substr(1);
    if (!pattern.starts_with(":0") || pattern.find_first_not_of("0.", 1) != pattern.npos) return std::nullopt;
    const size_t digits = pattern.size() - 1, point = std::min(pattern.find('.'), digits);
    const float* const fraction = std::get_if<float>(&values[index].data);
    const float number = fraction ? *fraction : static_cast<float>(values[index].as<int32_t>());
    return fmt::format("{:0{}.{}f}", number, digits, digits - point);
}
/// Placeholders may be missing, repeated and in any order. A doubled brace stands for a single one.
std::string MapEvent::formatProgress(const Args& values) const {
    const std::string text = MapEvent::GetTaskProgress();
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        const size_t end = text[i] == '{' ? text.find('}', i) : text.npos;
        const std::string placeholder = end == text.npos ? "" : text.substr(i + 1, end - i - 1);
        if (const auto value = valueOf(placeholder, values)) {
            result += *value;
            i = end;
        } else {
            result += text[i];
            i += (text[i] == '{' || text[i] == '}') && text[i + 1] == text[i];
        }
    }
    return result;
}

// ------------------------------------------------------------------ start conditions

MapEventSchedule readSchedule(const MapCfgItem& map) {
    MapEventSchedule events;
    for (int32_t i = 0; i < sizeOf(map.events); ++i) {
        const float time = i < sizeOf(map.eventtime) ? valueAt(map.eventtime, i) : -1;
        const int32_t kills = i < sizeOf(map.eventkill) ? idAt(map.eventkill, i) : -1;
        events.push_back(makeRecord<MapEventData>(idAt(map.events, i), time, kills));
    }
    return events;
}
void MapEventData::initData(int32_t id, float time, int32_t killNum) {
    mId = id;
    mTime = time;
    mKillNum = killNum;
    mApplyBeTime = time >= 0;
    mApplyed = false;
}
bool MapEventData::onUpdate(float dt, int32_t kills) {
    return (countDown(mTime, dt) && mApplyBeTime) || (mKillNum >= 0 && kills >= mKillNum);
}
MapEvent* MapEventData::ApplyEvent() {
    mApplyed = true;
    return UnitMgr::GetInstance().AddMapEvent(mId);
}
static ClassBinding<MapEventData> mapEventData("Game.MapEventData", {
    {"mCfg", property(+[](MapEventData& self) -> std::shared_ptr<MapEventCfgItem> { return findRow<MapEventConfig>(self.mId); })},
    FIELDS(MapEventData, mTime, mKillNum, mApplyBeTime, mApplyed),
    {"initData", &MapEventData::initData},
    {"ApplyEvent", &MapEventData::ApplyEvent},
});

static BattleClassBinding<MapEvent> mapEvent("Game.MapEvent", {
    {"mCfg", &MapEvent::mCfg},
    {"mType", property(+[](MapEvent& self) { return self.mCfg->type; })},
    {"mTime", &MapEvent::mTime},
    {"mSuccess", &MapEvent::mSuccess},
    {"mEventPos", &MapEvent::mEventPos},
    {"initData", method([](MapEvent& self, RecordPtr<MapEventCfgItem> row, int32_t) { self.initData(row); })},
    {"onUpdate", method([](MapEvent& self, float dt, int32_t kills) {
         return self.updateEvent(dt, kills) == UpdateResult::Finished;
     })},
    {"HandleEventOver", &MapEvent::HandleEventOver},
    {"GetTaskProgress", &MapEvent::GetTaskProgress},
    {"HandleEventExtReward", &MapEvent::HandleEventExtReward},
    {"addEventReward1", method([](MapEvent&, int32_t propId, Vec3 pos) { MapEvent::addEventReward(propId, pos); })},
    {"Release", method([](MapEvent&) {})},  // events end by themselves
});
