#include "assets/pool_mgr.h"

#include "assets/prefab_node.h"
#include "config/tables/resources.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/scene/animator.h"
#include "platform/scene/effect.h"

// ------------------------------------------------------------------ pool of one model

static void expirePooledRefsInTree(SceneObject& object) {
    HandleTable::expirePooledRefs(object);
    for (Component* component : object.components()) HandleTable::expirePooledRefs(*component);
    for (Transform* child : object.transform().children()) expirePooledRefsInTree(child->object());
}

void ObjectPool::put(SceneObject* object) {
    if (!object || object->isDestroyed() || std::exchange(object->isInPool, true)) return;
    expirePooledRefsInTree(*object);
    mQueue.push(object);
    Utils::RemoveSelf(object);
}

SceneObject* ObjectPool::get() {
    while (!mQueue.empty()) {
        SceneObject* const oldest = mQueue.pop().get();
        if (!oldest) continue;
        oldest->isInPool = false;
        if (!oldest->isDestroyed()) return oldest;
    }
    return nullptr;
}

void ObjectPool::clear() {
    while (SceneObject* object = get()) object->destroy();
}

// ------------------------------------------------------------------ components of pooled objects

void PrefabNode::ReleaseByPreLoad() {
    if (mModelId < 1)
        object().destroy();
    else
        PoolMgr::GetInstance().Despawn(mModelId, &object());
}

void PrefabNode::setPaused(bool paused) const {
    if (Animator* animator = object().getInChildren<Animator>()) animator->isPaused = paused;
    if (Effect* effect = object().getInChildren<Effect>()) effect->isPaused = paused;
    for (const Ref<Effect>& particles : mParticles)
        if (particles) particles->isPaused = paused;
}

// ------------------------------------------------------------------ pools of all models

/// Returns the pool of a model and creates it on first use. A model that cannot be loaded has a pool without a
/// template, so that its error is logged only once.
PoolMgr::PrefabPool& PoolMgr::poolOf(int32_t id) {
    if (const auto known = mPoolDict.find(id); known != mPoolDict.end()) return *known->second;
    const auto pool = mPoolDict[id] = std::make_shared<PrefabPool>();
    pool->mCfg = ModelConfig::GetInstance().GetConfigItem(id);
    if (!pool->mCfg) {
        Log::e("模型配置表内id没有  id=", id);
        return *pool;
    }
    const std::string bundle = pool->mCfg->bundle.value_or(""), asset = pool->mCfg->asset.value_or("");
    tryRun(asset, [&] {
        const auto loaded = bundle == "Resources" ? loadResource(asset) : BundleMgr::GetInstance().LoadPrefab(bundle, asset);
        pool->mAsset = std::dynamic_pointer_cast<Template>(loaded);
    });
    return *pool;
}

void PoolMgr::AddPrefabDict(int32_t id, const std::function<void()>& callback) {
    poolOf(id);
    if (callback) callback();
}

SceneObject* PoolMgr::LoadPrefab(int32_t id) { return spawnObject(id, nullptr); }
SceneObject* PoolMgr::LoadPrefab(int32_t id, Vec3 pos) { return spawnObject(id, &pos); }

SceneObject* PoolMgr::spawnObject(int32_t id, const Vec3* pos) {
    if (id == 0) return nullptr;  // table rows without a model
    PrefabPool& pool = poolOf(id);
    SceneObject* const used = pool.mPool.get();
    if (!used) return createObject(id, pool, pos);
    if (pos) used->transform().setPosition(*pos);
    used->setActive(true);
    return used;
}

SceneObject* PoolMgr::createObject(int32_t id, const PrefabPool& pool, const Vec3* pos) {
    if (!pool.mAsset) {
        logErrorThrottled("asset is Null cfg=" + (pool.mCfg ? pool.mCfg->ToString() : ""));
        return nullptr;
    }
    const std::shared_ptr<Template> asset = pool.mAsset;  // components of the new object may clear all pools
    SceneObject& object = asset->instantiate(nullptr, pos);
    if (PrefabNode* node = object.get<PrefabNode>()) node->Init(id);
    return &object;
}

void PoolMgr::PreLoadPrefab(int32_t id, int32_t count) {
    poolOf(id);
    const std::shared_ptr<PrefabPool> pool = mPoolDict[id];  // new objects may clear all pools
    for (int32_t i = 0; i < count && pool->mAsset; ++i) {
        SceneObject* const object = createObject(id, *pool, nullptr);
        if (PrefabNode* node = object->get<PrefabNode>())
            node->Release();
        else
            Despawn(id, object);
    }
}

std::shared_ptr<AudioClip> PoolMgr::LoadAudioClip(int32_t id) {
    const auto row = ModelConfig::GetInstance().GetConfigItem(id);
    if (!row) return nullptr;
    return BundleMgr::GetInstance().LoadAudioClip(row->bundle.value_or(""), row->asset.value_or(""));
}

void PoolMgr::Despawn(int32_t id, SceneObject* object) {
    const auto pool = mPoolDict.find(id);
    if (pool != mPoolDict.end())
        pool->second->mPool.put(object);
    else if (object)
        object->destroy();
}

int32_t PoolMgr::PoolCount(int32_t id) const {
    const auto pool = mPoolDict.find(id);
    return pool == mPoolDict.end() ? 0 : pool->second->mPool.Count();
}

void PoolMgr::Release(int32_t id) {
    if (const auto pool = mPoolDict.find(id); pool != mPoolDict.end()) pool->second->mPool.clear();
}

void PoolMgr::ReleaseBundle(int32_t id, bool destroyBundle) {
    const auto found = mPoolDict.find(id);
    if (found == mPoolDict.end()) return;
    const auto pool = found->second;
    mPoolDict.erase(found);
    pool->mPool.clear();
    if (destroyBundle && pool->mCfg) BundleMgr::GetInstance().RemoveBundle(pool->mCfg->bundle.value_or(""));
}

void PoolMgr::Clear(bool) {
    for (const auto& [id, pool] : mPoolDict) pool->mPool.clear();
    mPoolDict.clear();
}

static ClassBinding<PoolMgr> poolMgr("PoolMgr", {
    {"GetInstance", property(&PoolMgr::GetInstance)},
    {"AddPrefabDict", &PoolMgr::AddPrefabDict},
    {"LoadPrefab", overload<int32_t>(&PoolMgr::LoadPrefab)},
    {"LoadPrefab", overload<int32_t, Vec3>(&PoolMgr::LoadPrefab)},
    {"PreLoadPrefab", overload<int32_t>(&PoolMgr::PreLoadPrefab)},
    {"PreLoadPrefab", overload<int32_t, int32_t>(&PoolMgr::PreLoadPrefab)},
    // No effect, kept for scripts.
    {"LoadPrefabAsync", method([](PoolMgr&, const std::string&, const std::string&, const Value&) {})},
    {"LoadAudioClip", &PoolMgr::LoadAudioClip},
    {"Despawn", &PoolMgr::Despawn},
    {"PoolCount", &PoolMgr::PoolCount},
    {"Release", &PoolMgr::Release},
    {"ReleaseBundle", &PoolMgr::ReleaseBundle},
    {"Clear", &PoolMgr::Clear},
});
static ClassBinding<PrefabNode, Component> prefabNode("PrefabNode", {
    {"mModelId", &PrefabNode::mModelId},
    {"mParticles", &PrefabNode::mParticles},
    {"Init", &PrefabNode::Init},
    {"Release", &PrefabNode::Release},
    {"ReleaseByPreLoad", &PrefabNode::ReleaseByPreLoad},
    {"Dispose", &PrefabNode::Dispose},
    {"ReleaseByAnimator", &PrefabNode::ReleaseByAnimator},
    {"Pause", &PrefabNode::Pause},
    {"RePlay", &PrefabNode::RePlay},
});
