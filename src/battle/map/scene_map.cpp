#include "battle/map/scene_map.h"

#include "battle/units/unit_mgr.h"
#include "foundation/notify_mgr.h"
#include "platform/class_binding.h"
#include "platform/scene/collision.h"

/// Calls `callable` with the cells of the areas. An area begins at `pos + 1 - size / 2`, so it lies up to one cell further
/// toward +x and +z than `pos` says.
template <class Callable>
void CellSet::each(const SceneMap::Areas& areas, Callable callable) {
    for (const auto& area : areas) {
        if (!area) continue;
        const int32_t x1 = toInt(area->pos.x + 1 - area->size.x * 0.5f), z1 = toInt(area->pos.z + 1 - area->size.y * 0.5f);
        const int32_t x2 = toInt(area->size.x + static_cast<float>(x1)), z2 = toInt(area->size.y + static_cast<float>(z1));
        for (int32_t x = x1; x < x2; ++x)
            for (int32_t z = z1; z < z2; ++z) callable(toCellKey(x, z));
    }
}
void CellSet::add(const SceneMap::Areas& areas) {
    each(areas, [this](CellKey cell) { (*mKeys)[cell] = 1; });
}
void CellSet::remove(const SceneMap::Areas& areas) {
    each(areas, [this](CellKey cell) { mKeys->unordered_erase(cell); });
}

namespace {
/// Registers the solid objects on its object and below it as obstacles of the crowd, whenever the map has changed.
struct ObstacleCollect : Component {
    void onEnable() override {
        const auto rebuild = [this](const Args&) {
            UnitMgr::GetInstance().mCrowd.removeObstacles(this);
            collect(transform());
        };
        NotifyMgr::GetInstance().OnMsg(GameEvent::BuildObstacles, rebuild, this);
    }
    void onDisable() override { NotifyMgr::GetInstance().UnMsg(GameEvent::BuildObstacles, this); }
    void collect(const Transform& transform) {
        if (const auto* box = transform.object().get<BoxCollider>()) {
            const float x = box->size.x / 2, z = box->size.z / 2;
            add(transform, box->center, {{-x, 0, -z}, {x, 0, -z}, {x, 0, z}, {-x, 0, z}});
        }
        if (const auto* capsule = transform.object().get<CapsuleCollider>()) {
            std::vector<Vec3> corners;
            for (int i = 0; i < 8; ++i)
                corners.push_back(Quat::fromEuler({0, 45.0f * static_cast<float>(i), 0}) * Vec3{0, 0, capsule->radius});
            add(transform, capsule->center, corners);
        }
        for (const Transform* child : transform.children()) collect(*child);
    }
    void add(const Transform& transform, Vec3 center, const std::vector<Vec3>& corners) {
        std::vector<Vec2> ground;
        for (const Vec3 corner : corners) {
            const Vec3 world = transform.toWorld(center + corner);
            ground.push_back({world.x, world.z});
        }
        UnitMgr::GetInstance().mCrowd.addObstacle(std::move(ground), this);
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
