#pragma once
#include <functional>
#include <memory>

#include "assets/bundle_mgr.h"
#include "foundation/singleton.h"
#include "platform/fifo.h"
#include "platform/scene/template.h"

struct ModelCfgItem;

/// The unused scene objects of one model, in the order in which they were returned.
class ObjectPool {
   public:
    /// Deactivates an object and adds it. Does nothing if it is in a pool already or destroyed.
    void put(SceneObject* object);
    SceneObject* get();  ///< null if the pool is empty; skips objects that were destroyed in it
    int Count() const { return static_cast<int>(mQueue.size()); }
    void clear();

   private:
    Fifo<Ref<SceneObject>> mQueue;
};

/// Creates scene objects from templates by model id (`ModelConfig`) and reuses them. Callers keep an object in a
/// `PooledRef`, which becomes null when the object returns to its pool.
class PoolMgr : public SingletonBase<PoolMgr> {
   public:
    /// Loads the template of a model in advance, then calls `callback` before it returns.
    void AddPrefabDict(int32_t id, const std::function<void()>& callback = {});
    /// Returns an active object of the model, or null if there is no such model. A reused object is still below
    /// `ObjectMgr::mResTrans`, the parent of all unused objects: the caller gives it another parent.
    SceneObject* LoadPrefab(int32_t id);
    SceneObject* LoadPrefab(int32_t id, Vec3 pos);
    SceneObject* PreLoadPrefab(int32_t id) { return LoadPrefab(id); }  ///< another name of `LoadPrefab`
    void PreLoadPrefab(int32_t id, int32_t count);  ///< adds new objects to the pool
    std::shared_ptr<AudioClip> LoadAudioClip(int32_t id);
    /// Returns an object to its pool, or destroys it if the model has none.
    void Despawn(int32_t id, SceneObject* object);
    int32_t PoolCount(int32_t id) const;  ///< unused objects

    void Release(int32_t id);                            ///< destroys the unused objects
    void ReleaseBundle(int32_t id, bool destroyBundle);  ///< removes the pool, and the model's bundle if asked to
    void Clear(bool /*destroyBundles*/);                 ///< removes all pools, but never bundles: others may use them

   private:
    struct PrefabPool {
        RecordPtr<ModelCfgItem> mCfg;
        std::shared_ptr<Template> mAsset;  // null if the model cannot be loaded
        ObjectPool mPool;
    };
    PrefabPool& poolOf(int32_t id);
    SceneObject* spawnObject(int32_t id, const Vec3* pos);
    SceneObject* createObject(int32_t id, const PrefabPool& pool, const Vec3* pos);
    OrderedMap<int32_t, std::shared_ptr<PrefabPool>> mPoolDict;
};
