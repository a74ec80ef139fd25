#include "battle/map/nav_mesh_mgr.h"

#include <numbers>

#include "battle/core/countdown.h"
#include "foundation/log.h"
#include "foundation/script_routine.h"
#include "platform/class_binding.h"
#include "platform/scene/renderables.h"

// ------------------------------------------------------------------ sources

/// Creates a block from the corners of its base, seen from above. `toWorld` converts them to world space.
template <class ToWorld>
static Block blockOf(std::initializer_list<Vec2> corners, float bottom, float top, ToWorld toWorld) {
    Block block;
    for (const Vec2 corner : corners) {
        block.base.push_back(toWorld(Vec3{corner.x, bottom, corner.y}));
        block.top.push_back(toWorld(Vec3{corner.x, top, corner.y}));
    }
    return block;
}
template <class ToWorld>
static Block boxOf(Vec3 center, Vec3 size, ToWorld toWorld) {
    const float x = size.x / 2, z = size.z / 2;
    return blockOf({{-x, -z}, {-x, z}, {x, z}, {x, -z}}, -size.y / 2, size.y / 2,
                   [&](Vec3 corner) { return toWorld(center + corner); });
}
static auto toWorldOf(const Transform& transform) {
    return [&transform](Vec3 corner) { return transform.toWorld(corner); };
}

int32_t NavMeshMgr::addSource(int32_t id, std::vector<Block> blocks) {
    const auto source = makeRecord<NavMeshSource>();
    source->id = id;
    source->blocks = std::move(blocks);
    mSourceDict[id] = source;
    mNavMeshBuilded = false;
    return id;
}
int32_t NavMeshMgr::AddMesh(int32_t id, SceneObject& obj) {
    RemoveNavMeshSource(id);
    const BoxFigure* const figure = obj.getInChildren<BoxFigure>();
    if (!figure) {
        Log::e("MeshFilter is Null!!!! name=", obj.name);
        return 0;
    }
    std::vector<Block> blocks;
    for (const auto& box : figure->boxes) blocks.push_back(boxOf(box->center, box->size, toWorldOf(figure->transform())));
    return addSceneSource(std::move(blocks));
}
int32_t NavMeshMgr::AddCapsule(int32_t, CapsuleCollider* collider) {
    if (!collider) return 0;
    const float r = collider->radius, d = r * std::numbers::sqrt2_v<float> / 2, h = collider->height / 2;
    return addSceneSource({blockOf({{-r, 0}, {-d, d}, {0, r}, {d, d}, {r, 0}, {d, -d}, {0, -r}, {-d, -d}}, -h, h,
                                [collider](Vec3 corner) { return collider->transform().toWorld(collider->center + corner); })});
}
int32_t NavMeshMgr::AddBoxCollider(BoxCollider* collider) {
    return collider ? addSceneSource({boxOf({}, collider->size, toWorldOf(collider->transform()))}) : 0;
}
int32_t NavMeshMgr::AddBox(int32_t id, Vec3 pos, float eulerY, Vec3 boxSize) {
    const Quat turn = Quat::fromEuler({0, eulerY, 0});
    return addSource(id, {boxOf({}, boxSize, [&](Vec3 corner) { return pos + turn * corner; })});
}
void NavMeshMgr::RemoveNavMeshSource(int32_t id) {
    if (mSourceDict.erase(id) > 0) mNavMeshBuilded = false;
}
/// Also disables paths: builds that finish later have no effect.
void NavMeshMgr::Clear() {
    mSourceDict.clear();
    mSourceLst.clear();
    mIsRegistered = false;
}

// ------------------------------------------------------------------ building the nav mesh

void NavMeshMgr::CollectSources() {
    mSourceLst.clear();
    for (const auto& [id, source] : mSourceDict) mSourceLst.push_back(source);
}
/// Copies all blocks, because the worker thread must not access the sources.
void NavMeshMgr::UpdateNavMesh(bool asyncUpdate) {
    constexpr float Height = 12;
    CollectSources();
    std::vector<Block> blocks;
    for (const auto& source : mSourceLst) blocks.insert(blocks.end(), source->blocks.begin(), source->blocks.end());
    mPendingBuild = [blocks = std::move(blocks), sideLength = sideLength()] {
        return NavMesh::build(blocks, {0, -Height, 0}, {sideLength, Height, sideLength});
    };
    if (asyncUpdate) return;
    mNavMesh = std::exchange(mPendingBuild, nullptr)();
    mDiscardResult = mOperation.valid();
    mNavMeshBuilded = true;
}
/// Allows a build about twice the time that it needs, so that frames rarely wait for it: 1.1 s for 250 x 250 m.
void NavMeshMgr::update() {
    constexpr float MinSeconds = 0.1f, SquareMetresPerSecond = 60000;
    if (mOperation.valid() && countDown(mTimeToResult, loop().time().dt))
        if (NavMeshPtr result = mOperation.get(); !std::exchange(mDiscardResult, false)) mNavMesh = std::move(result);
    if (!mPendingBuild || mOperation.valid()) return;
    mOperation = std::async(std::launch::async, std::exchange(mPendingBuild, nullptr));
    mTimeToResult = MinSeconds + sideLength() * sideLength() / SquareMetresPerSecond;
}
Coroutine NavMeshMgr::rebuild(Ref<NavMeshMgr> manager) {
    while (manager) {
        if (manager->mNavMeshBuilded || manager->mSourceDict.empty()) {
            co_yield Seconds(1);
            continue;
        }
        manager->mNavMeshBuilded = true;
        manager->UpdateNavMesh(true);
        while (manager && (manager->mPendingBuild || manager->mOperation.valid())) co_yield NextFrame();
        co_yield Seconds(0.5f);
    }
}
bool NavMeshMgr::CalacNavMesh(Vec3 srcPos, Vec3 targetPos, NavMeshPath& path) const {
    path.corners = mNavMesh && mIsRegistered ? mNavMesh->findPath(srcPos, targetPos) : std::vector<Vec3>();
    return !path.corners.empty();
}

namespace {
/// Registers its object as a source while it is enabled. Does nothing if there is no `NavMeshMgr`.
struct NavMeshSourceTag : Component {
    enum Shape : int32_t { Mesh, Terrain, Box, Capsule = 4 };
    int32_t id = 0, shape = Mesh, mKey = 0;
    void onEnable() override {
        NavMeshMgr* const manager = NavMeshMgr::TryGetInstance();
        if (!manager) return;
        if (shape == Mesh) mKey = manager->AddMesh(id, object());
        if (shape == Terrain) mKey = manager->AddTerrain(id, object());
        if (shape == Box) mKey = manager->AddBoxCollider(object().get<BoxCollider>());
        if (shape == Capsule) mKey = manager->AddCapsule(id, object().get<CapsuleCollider>());
    }
    void onDisable() override {
        NavMeshMgr* const manager = NavMeshMgr::TryGetInstance();
        if (const int32_t key = std::exchange(mKey, 0); manager && key != 0) manager->RemoveNavMeshSource(key);
    }
};
ClassBinding<NavMeshSourceTag, Component> sourceTag("NavMeshSourceTag", {FIELDS(NavMeshSourceTag, id, shape)});
}  // namespace

static ClassBinding<NavMeshSource> navMeshSource("NavMeshSource", {{"id", &NavMeshSource::id}});
static ClassBinding<NavMeshPath> navMeshPath("NavMeshPath", {{"corners", &NavMeshPath::corners}});
static ClassBinding<NavMeshMgr, Component> navMeshMgr("NavMeshMgr", {
    {"GetInstance", property(&NavMeshMgr::GetInstance)},
    {"mNavMeshBuilded", &NavMeshMgr::mNavMeshBuilded},
    {"mSourceDict", &NavMeshMgr::mSourceDict},
    {"mSourceLst", &NavMeshMgr::mSourceLst},
    {"size", &NavMeshMgr::size},
    {"mSceneId", &NavMeshMgr::mSceneId},
    {"InitData", method([](NavMeshMgr&) {})},
    {"CalacNavMesh", &NavMeshMgr::CalacNavMesh},
    {"UpdateNavMesh", method([](NavMeshMgr& self) {
         return ScriptRoutine::create([manager = Ref<NavMeshMgr>(&self)] { return NavMeshMgr::rebuild(manager); });
     })},
    {"UpdateNavMesh", &NavMeshMgr::UpdateNavMesh},
    {"CollectSources", &NavMeshMgr::CollectSources},
    {"AddTerrain", &NavMeshMgr::AddTerrain},
    {"AddMesh", &NavMeshMgr::AddMesh},
    {"AddCapsule", &NavMeshMgr::AddCapsule},
    {"AddBoxCollider", &NavMeshMgr::AddBoxCollider},
    {"AddBox", method([](NavMeshMgr& self, int32_t id, Vec3 pos, float eulerY, float w, float h) {
         self.AddBox(id, pos, eulerY, {w, 5, h});
     })},
    {"AddBox", &NavMeshMgr::AddBox},
    {"RemoveNavMeshSource", &NavMeshMgr::RemoveNavMeshSource},
    {"Clear", &NavMeshMgr::Clear},
});
