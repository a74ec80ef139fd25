#pragma once
#include <cmath>
#include <functional>
#include <future>

#include "foundation/singleton.h"
#include "platform/coroutine.h"
#include "platform/scene/collision.h"
#include "platform/scene/nav_mesh.h"
#include "platform/value.h"

/// Blocks that the nav mesh is built from: obstacles or ground.
struct NavMeshSource : Object {
    int32_t id = 0;
    std::vector<Block> blocks;
};
/// The corners of a path, for scripts.
struct NavMeshPath : Object {
    std::vector<Vec3> corners;
};

/// The nav mesh of the map, for scripts that guide characters. A rebuild on a worker thread starts within a second after
/// a source was added or removed. Its result is applied after a fixed time, so that a repeated game finds the same paths.
class NavMeshMgr : public SingletonScriptBehaviour<NavMeshMgr> {
   public:
    bool mNavMeshBuilded = true;  ///< false: sources have changed since the last build started
    OrderedMap<int32_t, std::shared_ptr<NavMeshSource>> mSourceDict;
    std::vector<std::shared_ptr<NavMeshSource>> mSourceLst;  ///< the sources of the last build
    float size = 250;                                        ///< side length of the ground in metres, which begins at the origin
    int32_t mSceneId = -1;                                   ///< the next id for sources of the scene

    /// Finds a path. Returns false if there is none.
    bool CalacNavMesh(Vec3 srcPos, Vec3 targetPos, NavMeshPath& path) const;
    /// Rebuilds the nav mesh: on a worker thread after the current build, or at once.
    void UpdateNavMesh(bool asyncUpdate);
    void CollectSources();
    // These functions return the id of the new source, or 0 without an object.
    int32_t AddTerrain(int32_t id, SceneObject& obj) { return AddMesh(id, obj); }  // the ground is made of boxes, too
    int32_t AddMesh(int32_t id, SceneObject& obj);
    int32_t AddCapsule(int32_t id, CapsuleCollider* collider);
    int32_t AddBoxCollider(BoxCollider* collider);
    int32_t AddBox(int32_t id, Vec3 pos, float eulerY, Vec3 boxSize);
    void RemoveNavMeshSource(int32_t id);
    void Clear();
    static Coroutine rebuild(Ref<NavMeshMgr> manager);  ///< rebuilds the nav mesh when sources have changed
    void onStart() override { startCoroutine(*this, rebuild(this)); }
    void update() override;

   private:
    using NavMeshPtr = std::shared_ptr<const NavMesh>;
    int32_t addSource(int32_t id, std::vector<Block> blocks);
    int32_t addSceneSource(std::vector<Block> blocks) { return addSource(mSceneId--, std::move(blocks)); }
    float sideLength() const { return std::fmin(std::fmax(size, 1.0f), 1000.0f); }  // `size` within its limits
    NavMeshPtr mNavMesh;
    std::function<NavMeshPtr()> mPendingBuild;
    std::future<NavMeshPtr> mOperation;
    float mTimeToResult = 0;      ///< seconds until the result of `mOperation` is applied
    bool mDiscardResult = false;  ///< a newer nav mesh exists than the one that is being built
    bool mIsRegistered = true;    ///< false after `Clear`: no paths are found any more
};
