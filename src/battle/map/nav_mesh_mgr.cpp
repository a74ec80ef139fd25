#include "battle/map/nav_mesh_mgr.h"

#include <numbers>

#include "foundation/log.h"
#include "foundation/script_routine.h"
#include "platform/class_binding.h"
#include "platform/scene/renderables.h"

// ------------------------------------------------------------------ what stands there

/// A block by the corners of its foot, seen from above, as it stands in the world.
template <class Place>
static Block blockOf(std::initializer_list<Vec2> plan, float low, float high, Place place) {
    Block block;
    for (const Vec2 corner : plan) {
        block.base.push_back(place(Vec3{corner.x, low, corner.y}));
        block.top.push_back(place(Vec3{corner.x, high, corner.y}));
    }
    return block;
}
template <class Place>
static Block boxOf(Vec3 center, Vec3 size, Place place) {
    const float x = size.x / 2, z = size.z / 2;
    return blockOf({{-x, -z}, {-x, z}, {x, z}, {x, -z}}, -size.y / 2, size.y / 2, [&](Vec3 corner) { return place(center + corner); });
}
static auto toWorldOf(const Transform& at) {
    return [&at](Vec3 corner) { return at.toWorld(corner); };
}

int32_t NavMeshMgr::addSource(int32_t id, std::vector<Block> blocks) {
    const auto source = std::make_shared<NavMeshSource>();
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
    const float r = collider->radius, d = r * std::numbers::sqrt2_v<float> / 2, half = collider->height / 2;
    return addSceneSource({blockOf({{-r, 0}, {-d, d}, {0, r}, {d, d}, {r, 0}, {d, -d}, {0, -r}, {-d, -d}}, -half, half,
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
/// What is found later counts for nobody.
void NavMeshMgr::Clear() {
    mSourceDict.clear();
    mSourceLst.clear();
    mIsRegistered = false;
}

// ------------------------------------------------------------------ the ways around it

void NavMeshMgr::CollectSources() {
    mSourceLst.clear();
    for (const auto& [id, source] : mSourceDict) mSourceLst.push_back(source);
}
/// The other thread gets copies of all that it looks at.
void NavMeshMgr::UpdateNavMesh(bool asyncUpdate) {
    constexpr float Height = 12, Widest = 1000;
    CollectSources();
    std::vector<Block> blocks;
    for (const auto& source : mSourceLst) blocks.insert(blocks.end(), source->blocks.begin(), source->blocks.end());
    mPendingBuild = [blocks = std::move(blocks), side = std::fmin(std::fmax(size, 1.0f), Widest)] {
        return NavMesh::build(blocks, {0, -Height, 0}, {side, Height, side});
    };
    if (asyncUpdate) return;
    mNavMesh = std::exchange(mPendingBuild, nullptr)();
    mDiscardResult = mOperation.valid();
    mNavMeshBuilded = true;
}
void NavMeshMgr::update() {
    if (mOperation.valid() && mOperation.wait_for(std::chrono::seconds(0)) == std::future_status::ready)
        if (NavMeshPtr found = mOperation.get(); !std::exchange(mDiscardResult, false)) mNavMesh = std::move(found);
    if (mPendingBuild && !mOperation.valid()) mOperation = std::async(std::launch::async, std::exchange(mPendingBuild, nullptr));
}
Coroutine NavMeshMgr::rebuild(Ref<NavMeshMgr> ways) {
    while (ways) {
        if (ways->mNavMeshBuilded || ways->mSourceDict.empty()) {
            co_yield Seconds(1);
            continue;
        }
        ways->mNavMeshBuilded = true;
        ways->UpdateNavMesh(true);
        while (ways && (ways->mPendingBuild || ways->mOperation.valid())) co_yield NextFrame();
        co_yield Seconds(0.5f);
    }
}
bool NavMeshMgr::CalacNavMesh(Vec3 srcPos, Vec3 targetPos, NavMeshPath& path) const {
    path.corners = mNavMesh && mIsRegistered ? mNavMesh->findPath(srcPos, targetPos) : std::vector<Vec3>();
    return !path.corners.empty();
}

namespace {
/// Makes its object known for as long as it is there. It looks for the manager and never makes one.
struct NavMeshSourceTag : Component {
    enum Shape : int32_t { Mesh, Terrain, Box, Capsule = 4 };
    int32_t id = 0, shape = Mesh, mKey = 0;
    void onEnable() override {
        NavMeshMgr* const ways = NavMeshMgr::TryGetInstance();
        if (!ways) return;
        if (shape == Mesh) mKey = ways->AddMesh(id, object());
        if (shape == Terrain) mKey = ways->AddTerrain(id, object());
        if (shape == Box) mKey = ways->AddBoxCollider(object().get<BoxCollider>());
        if (shape == Capsule) mKey = ways->AddCapsule(id, object().get<CapsuleCollider>());
    }
    void onDisable() override {
        NavMeshMgr* const ways = NavMeshMgr::TryGetInstance();
        if (const int32_t key = std::exchange(mKey, 0); ways && key != 0) ways->RemoveNavMeshSource(key);
    }
};
ClassBinding<NavMeshSourceTag, Component> sourceTag("NavMeshSourceTag", {{"id", &NavMeshSourceTag::id}, {"shape", &NavMeshSourceTag::shape}});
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
         return ScriptRoutine::create([ways = Ref<NavMeshMgr>(&self)] { return NavMeshMgr::rebuild(ways); });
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
