#pragma once
#include <functional>
#include <memory>

#include "assets/bundle_mgr.h"
#include "foundation/singleton.h"
#include "platform/fifo.h"
#include "platform/scene/template.h"

struct ModelCfgItem;

/// Objects of one model that wait for their next use, the oldest first.
class ObjectPool {
   public:
    /// Parks an object. One that is parked already, or gone, changes nothing.
    void put(SceneObject* object);
    SceneObject* get();  ///< null when nothing is left; what ended meanwhile is skipped
    int Count() const { return static_cast<int>(mQueue.size()); }
    void clear();

   private:
    Fifo<Ref<SceneObject>> mQueue;
};

/// Scene objects by the number of their model, made from templates and used again. Keep what you got by `PooledRef`: it is
/// empty once the object went back.
class PoolMgr : public SingletonBase<PoolMgr> {
   public:
    /// Loads the model, so that its first use is quick; then calls back at once.
    void AddPrefabDict(int32_t id, const std::function<void()>& callback = {});
    /// An active object of this model, null when there is no such model. A used one stays where unused things wait until
    /// it is moved.
    SceneObject* LoadPrefab(int32_t id);
    SceneObject* LoadPrefab(int32_t id, Vec3 pos);
    SceneObject* PreLoadPrefab(int32_t id) { return LoadPrefab(id); }
    void PreLoadPrefab(int32_t id, int32_t count);
    std::shared_ptr<AudioClip> LoadAudioClip(int32_t id);
    /// Takes an object back. Without such a model it ends.
    void Despawn(int32_t id, SceneObject* object);
    int32_t PoolCount(int32_t id) const;

    void Release(int32_t id);  ///< ends what waits
    void ReleaseBundle(int32_t id, bool destroyBundle);
    void Clear(bool destoryBundle);

   private:
    struct PrefabPool {
        RecordPtr<ModelCfgItem> mCfg;
        std::shared_ptr<Template> mAsset;
        ObjectPool mPool;
    };
    PrefabPool& poolOf(int32_t id);
    SceneObject* spawnObject(int32_t id, const Vec3* pos);
    SceneObject* createObject(int32_t id, const PrefabPool& pool, const Vec3* pos);
    OrderedMap<int32_t, std::shared_ptr<PrefabPool>> mPoolDict;
};
