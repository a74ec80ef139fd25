#include "battle/map/scene_map.h"

#include "battle/units/unit_mgr.h"
#include "foundation/notify_mgr.h"
#include "platform/class_binding.h"
#include "platform/scene/collision.h"

/// An area lies half a cell further than its middle says.
template <class Act>
void CellSet::each(const SceneMap::Areas& areas, Act act) {
    for (const auto& area : areas) {
        if (!area) continue;
        const int32_t left = toInt(area->pos.x + 1 - area->size.x * 0.5f), low = toInt(area->pos.z + 1 - area->size.y * 0.5f);
        const int32_t right = toInt(area->size.x + static_cast<float>(left)), high = toInt(area->size.y + static_cast<float>(low));
        for (int32_t x = left; x < right; ++x)
            for (int32_t z = low; z < high; ++z) act(toCellKey(x, z));
    }
}
void CellSet::add(const SceneMap::Areas& areas) {
    each(areas, [this](CellKey cell) { (*mKeys)[cell] = 1; });
}
void CellSet::remove(const SceneMap::Areas& areas) {
    each(areas, [this](CellKey cell) { mKeys->unordered_erase(cell); });
}

namespace {
/// The crowd walks around everything solid that stands on its object or below it. It is asked again whenever the map changed.
struct ObstacleCollect : Component {
    void onEnable() override {
        NotifyMgr::GetInstance().OnMsg(GameEvent::BuildObstacles, [this](const Args&) { collect(transform()); }, this);
    }
    void onDisable() override { NotifyMgr::GetInstance().UnMsg(GameEvent::BuildObstacles, this); }
    static void collect(const Transform& at) {
        if (const auto* box = at.object().get<BoxCollider>()) {
            const float x = box->size.x / 2, z = box->size.z / 2;
            add(at, box->center, {{-x, 0, -z}, {x, 0, -z}, {x, 0, z}, {-x, 0, z}});
        }
        if (const auto* round = at.object().get<CapsuleCollider>()) {
            std::vector<Vec3> corners;
            for (int i = 0; i < 8; ++i) corners.push_back(Quat::fromEuler({0, 45.0f * static_cast<float>(i), 0}) * Vec3{0, 0, round->radius});
            add(at, round->center, corners);
        }
        for (const Transform* child : at.children()) collect(*child);
    }
    static void add(const Transform& at, Vec3 center, const std::vector<Vec3>& corners) {
        std::vector<Vec2> ground;
        for (const Vec3 corner : corners) {
            const Vec3 there = at.toWorld(center + corner);
            ground.push_back({there.x, there.z});
        }
        UnitMgr::GetInstance().mCrowd.addObstacle(std::move(ground));
    }
};
ClassBinding<ObstacleCollect, Component> obstacleCollect("ObstacleCollect", {});
}  // namespace
static ClassBinding<ReformData> reformData("ReformData", {{"pos", &ReformData::pos}, {"size", &ReformData::size}});
static ClassBinding<SceneMap, Component> sceneMap("SceneMap", {
    {"entryPos", &SceneMap::entryPos},
    {"size", &SceneMap::size},
    {"mReformDatas", &SceneMap::mReformDatas},
    {"mEventDatas", &SceneMap::mEventDatas},
    {"mBossDatas", &SceneMap::mBossDatas},
    {"mObstacleDatas", &SceneMap::mObstacleDatas},
    {"mPotDatas", &SceneMap::mPotDatas},
    {"mPointsLst", &SceneMap::mPointsLst},
});
static ClassBinding<SceneMapPoints, Component> sceneMapPoints("SceneMapPoints", {{"mPointsLst", &SceneMapPoints::mPointsLst}});
