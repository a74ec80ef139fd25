// How a map comes to be: its scene, its cells, the bosses' place.
#include "assets/audio_manager.h"
#include "assets/bundle_mgr.h"
#include "battle/camera_mgr.h"
#include "battle/effects/effect_mgr.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "config/tables/resources.h"
#include "foundation/log.h"
#include "foundation/tell.h"
#include "platform/system/device.h"

void MapMgr::initScene(int32_t mapId, const std::function<void()>& callback) {
    mMapCfg = findRow<MapConfig>(mapId);
    const auto scene = findRow<ModelConfig>(mMapCfg ? mMapCfg->modelId : 0);
    const std::string name = scene ? scene->bundle.value_or("") : "";
    const auto bundle = scene ? BundleMgr::GetInstance().LoadBundle(name) : nullptr;
    const auto held = bundle ? bundle->LoadAsset(bundle->scene()) : nullptr;  // until it stands, or it would be read twice
    if (!held) return GameMgr::abortBattle("there is no scene for " + std::to_string(mapId));
    BundleMgr::GetInstance().LoadSceneAsync(name, scene->asset.value_or(""), [name, callback, held] {
        ++device().assetUnloads;
        if (!MapMgr::GetInstance().initSceneRoot()) return GameMgr::abortBattle(name + " has no place for the battle's things");
        CameraMgr::GetInstance().ShowMainCamera();
        callback();
    });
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
    mCenterPos = map.entryPos;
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
    if (!map || map->entryPos == Vec3()) return GameMgr::abortBattle("its scene does not say where the hero enters");
    if (map->mBossDatas.empty()) Log::w("this map has no place for bosses: they come to where the hero is");
    applySceneMap(*map);
    resetObstacles();
    UnitMgr::GetInstance().mSpawner.initMapData(mMapCfg);
    GameMgr::GetInstance().mMap = mMapCfg;
    GameMgr::GetInstance().InitSceneData();
}
/// The crowd gets to know again what stands in its way.
void MapMgr::resetObstacles() const {
    UnitMgr::GetInstance().mCrowd.ClearObstacles();
    raiseEvent(GameEvent::BuildObstacles);
}

void MapMgr::rebuildObstacles() {
    Loop::get().delay(0.1f, this, [this] { resetObstacles(); });
}

// ------------------------------------------------------------------ places near the hero

static Vec3 cornerOf(int32_t x, int32_t z) { return {static_cast<float>(x), 0, static_cast<float>(z)}; }

std::vector<Vec3> MapMgr::CalacPotPoints(int32_t count) const {
    std::vector<Vec3> left = mPotPointLst, drawn;
    while (!left.empty() && static_cast<int32_t>(drawn.size()) < count) {
        const auto at = randomElement(left);
        drawn.push_back(*at);
        left.erase(at);
    }
    return drawn;
}

/// The first in square rings around the hero, from the narrowest on; without one, where he stands.
Vec3 MapMgr::nearestIn(const CellSet& cells, int32_t first, int32_t last) const {
    const int32_t x = toInt(mCenterPos.x), z = toInt(mCenterPos.z);
    for (int32_t r = first; r <= last; ++r) {
        for (const int32_t side : {z - r, z + r})
            for (int32_t at = x - r; at <= x + r; ++at)
                if (cells.has(at, side)) return cornerOf(at, side);
        for (const int32_t side : {x + r, x - r})
            for (int32_t at = z - r; at <= z + r; ++at)
                if (cells.has(side, at)) return cornerOf(side, at);
    }
    return mCenterPos;
}
Vec3 MapMgr::CalacEventPoint(float radius) const {
    constexpr int32_t Rings = 5, Widest = 100;
    Log::d("CalacEventPoint radius=", radius);
    const int32_t r = std::clamp(toInt(radius), 0, Widest), left = toInt(mCenterPos.x) - r, low = toInt(mCenterPos.z) - r;
    for (int32_t x = left; x <= left + 2 * r; ++x)
        for (int32_t z = low; z <= low + 2 * r; ++z)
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
