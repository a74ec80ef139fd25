#pragma once
#include <functional>
#include <future>

#include "foundation/singleton.h"
#include "platform/coroutine.h"
#include "platform/scene/collision.h"
#include "platform/scene/nav_mesh.h"
#include "platform/value.h"

/// What stands in the way, or is the ground, under a number.
struct NavMeshSource : Object {
    int32_t id = 0;
    std::vector<Block> blocks;
};
/// The corners of a way, for scripts.
struct NavMeshPath : Object {
    std::vector<Vec3> corners;
};

/// The ways of the map, for scripts that lead somebody. They are found anew, beside the frames, within a second after something
/// came or went.
class NavMeshMgr : public SingletonScriptBehaviour<NavMeshMgr> {
   public:
    bool mNavMeshBuilded = true;
    OrderedMap<int32_t, std::shared_ptr<NavMeshSource>> mSourceDict;
    std::vector<std::shared_ptr<NavMeshSource>> mSourceLst;  ///< those of the last build
    float size = 250;                                        ///< of the ground that is looked at, from 0 on
    int32_t mSceneId = -1;                                   ///< the next number for what has none of its own

    bool CalacNavMesh(Vec3 srcPos, Vec3 targetPos, NavMeshPath& path) const;
    /// Finds the ways around what is there now: beside the frames, after those that are being looked for, or at once.
    void UpdateNavMesh(bool asyncUpdate);
    void CollectSources();
    // They say under which number a thing is known, 0 for one that is not there.
    int32_t AddTerrain(int32_t id, SceneObject& obj) { return AddMesh(id, obj); }  // the ground is made of boxes, too
    int32_t AddMesh(int32_t id, SceneObject& obj);
    int32_t AddCapsule(int32_t id, CapsuleCollider* collider);
    int32_t AddBoxCollider(BoxCollider* collider);
    int32_t AddBox(int32_t id, Vec3 pos, float eulerY, Vec3 boxSize);
    void RemoveNavMeshSource(int32_t id);
    void Clear();
    static Coroutine rebuild(Ref<NavMeshMgr> ways);  ///< looks again and again whether something came or went
    void onStart() override { startCoroutine(*this, rebuild(this)); }
    void update() override;

   private:
    using NavMeshPtr = std::shared_ptr<const NavMesh>;
    int32_t addSource(int32_t id, std::vector<Block> blocks);
    int32_t addSceneSource(std::vector<Block> blocks) { return addSource(mSceneId--, std::move(blocks)); }
    NavMeshPtr mNavMesh;
    std::function<NavMeshPtr()> mPendingBuild;
    std::future<NavMeshPtr> mOperation;
    bool mDiscardResult = false;  ///< what is being looked for: newer ways are known
    bool mIsRegistered = true;
};
