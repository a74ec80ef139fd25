// The part of `MapMgr` that loads the scene and finds positions in it.
#include "assets/audio_manager.h"
#include "assets/bundle_mgr.h"
#include "battle/camera_mgr.h"
#include "battle/core/random.h"
#include "battle/core/table_rows.h"
#include "battle/effects/effect_mgr.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "config/tables/resources.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"

void MapMgr::initScene(int32_t mapId, const std::function<void()>& callback) {
    mMapCfg = findRow<MapConfig>(mapId);
    const auto scene = findRow<ModelConfig>(mMapCfg ? mMapCfg->modelId : 0);
    const std::string name = scene ? scene->bundle.value_or("") : "";
    const bool loads = scene && BundleMgr::GetInstance().LoadSceneAsync(name, scene->asset.value_or(""), [name, callback] {
        if (!MapMgr::GetInstance().initSceneRoot())
            return GameMgr::abortBattle("scene " + name + " has no `sceneRoot` with `model`, `effect` and `prop`");
        CameraMgr::GetInstance().ShowMainCamera();
        callback();
    });
    if (!loads) GameMgr::abortBattle("there is no scene for " + std::to_string(mapId));
}
bool MapMgr::initSceneRoot() {
    const SceneObject* const root = SceneObject::find("sceneRoot");
    if (!root) return false;
    mModel = root->transform().find("model");
    mEffect = root->transform().find("effect");
    mProp = root->transform().find("prop");
    return mModel && mEffect && mProp;
}

void MapMgr::applySceneMap(const SceneMap& map) {
    mCenterPos = map.entryPos.value_or(Vec3());
    mSize = map.size;
    mReformDict.clear(), mEventDict.clear(), mBossPointDict.clear();
    mReformDict.add(map.mReformDatas);
    mEventDict.add(map.mEventDatas);
    mBossPointDict.add(map.mBossDatas);
    for (CellSet* cells : {&mReformDict, &mEventDict, &mBossPointDict}) cells->remove(map.mObstacleDatas);
    mPotPointLst = map.mPotDatas;
}
void MapMgr::InitData() {
    const SceneObject* const tagged = SceneObject::findByTag("Map");
    const SceneMap* const map = tagged ? tagged->get<SceneMap>() : nullptr;
    if (!map || !map->entryPos) return GameMgr::abortBattle("the scene has no `SceneMap` with an `entryPos`");
    if (map->mBossDatas.empty()) Log::w("no boss area on this map: bosses spawn at the hero");
    applySceneMap(*map);
    resetObstacles();
    UnitMgr::GetInstance().mSpawner.initMapData(mMapCfg);
    GameMgr::GetInstance().mMap = mMapCfg;
    GameMgr::GetInstance().InitSceneData();
}
/// Lets the objects of the scene register their obstacles in the crowd again.
void MapMgr::resetObstacles() const {
    UnitMgr::GetInstance().mCrowd.ClearObstacles();
    raiseEvent(GameEvent::BuildObstacles);
}

void MapMgr::rebuildObstacles() {
    Loop::get().delay(0.1f, this, [this] { resetObstacles(); });
}

// ------------------------------------------------------------------ positions near the hero

static Vec3 cornerOf(int32_t x, int32_t z) { return {static_cast<float>(x), 0, static_cast<float>(z)}; }

std::vector<Vec3> MapMgr::CalacPotPoints(int32_t count) const {
    std::vector<Vec3> remaining = mPotPointLst, chosen;
    while (!remaining.empty() && static_cast<int32_t>(chosen.size()) < count) {
        const auto pos = randomElement(remaining);
        chosen.push_back(*pos);
        remaining.erase(pos);
    }
    return chosen;
}

/// Searches square rings around the hero, from radius `first` to `last`. Returns the hero's position if there is no cell.
Vec3 MapMgr::nearestIn(const CellSet& cells, int32_t first, int32_t last) const {
    const int32_t x = toInt(mCenterPos.x), z = toInt(mCenterPos.z);
    for (int32_t radius = first; radius <= last; ++radius) {
        for (const int32_t side : {z - radius, z + radius})
            for (int32_t i = x - radius; i <= x + radius; ++i)
                if (cells.has(i, side)) return cornerOf(i, side);
        for (const int32_t side : {x + radius, x - radius})
            for (int32_t i = z - radius; i <= z + radius; ++i)
                if (cells.has(side, i)) return cornerOf(side, i);
    }
    return mCenterPos;
}
Vec3 MapMgr::CalacEventPoint(float radius) const {
    constexpr int32_t Rings = 5;
    Log::d("CalacEventPoint radius=", radius);
    const int32_t r = std::max(toInt(radius), 0), left = toInt(mCenterPos.x) - r, bottom = toInt(mCenterPos.z) - r;
    for (int32_t x = left; x <= left + 2 * r; ++x)
        for (int32_t z = bottom; z <= bottom + 2 * r; ++z)
            if (mEventDict.has(x, z)) return cornerOf(x, z);
    return nearestIn(mEventDict, r + 1, r + Rings);
}

Vec3 MapMgr::calacBossCenterPos() const {
    constexpr int32_t Rings = 18;
    return nearestIn(mBossPointDict, 1, Rings);
}
void MapMgr::AddBossEffect() {
    mBossCenterPos = calacBossCenterPos();
    if (mMapCfg->bosseffect < 1) return;
    mBossEffect = spawnEffect(mMapCfg->bosseffect, mBossCenterPos);
    if (mBossEffect) mBossEffect->ShowChildren(0);
    resetObstacles();
    AudioManager::GetInstance().Play3DOneShot(mMapCfg->bossaudio, mBossCenterPos, 0);
}
void MapMgr::RemoveBossEffect() {
    if (mMapCfg->bosseffect < 1) return;
    if (EffectItem* effect = std::exchange(mBossEffect, {}).get()) effect->Release();
    rebuildObstacles();
}
void MapMgr::PlayBossAudio() const { AudioManager::GetInstance().PlayBGM(mMapCfg->bossBGM); }
void MapMgr::PlayNormalAudio() const { AudioManager::GetInstance().PlayBGM(mMapCfg->audio); }
