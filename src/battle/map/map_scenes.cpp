// How a map comes to be: its scene, its cells, the bosses' place.
#include "assets/audio_manager.h"
#include "assets/bundle_mgr.h"
#include "battle/camera_mgr.h"
#include "battle/effects/effect_mgr.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/unit_mgr.h"
#include "foundation/utils.h"
#include "platform/machine/device.h"

void MapMgr::initScene(int32_t mapId, const std::function<void()>& callback) {
    mMapCfg = MapConfig::GetInstance().GetConfigItem(mapId);
    const auto scene = ModelConfig::GetInstance().GetConfigItem(mMapCfg ? mMapCfg->modelId : 0);
    if (!scene) return;
    BundleMgr::GetInstance().LoadSceneAsync(scene->bundle.value_or(""), scene->asset.value_or(""), [callback] {
        ++device().assetUnloads;
        MapMgr::GetInstance().initSceneRoot();
        CameraMgr::GetInstance().ShowMainCamera();
        callback();
    });
}

void MapMgr::use(const SceneMap& map) {
    mCenterPos = map.entryPos;
    mReformDict.clear(), mEventDict.clear(), mBossPointDict.clear();
    mReformDict.add(map.mReformDatas);
    mEventDict.add(map.mEventDatas);
    mBossPointDict.add(map.mBossDatas);
    for (Cells* cells : {&mReformDict, &mEventDict, &mBossPointDict}) cells->remove(map.mObstacleDatas);
    mPotPointLst = map.mPotDatas;
}
void MapMgr::InitData() {
    SceneObject* const tagged = SceneObject::findByTag("Map");
    if (const SceneMap* map = tagged ? tagged->get<SceneMap>() : nullptr) use(*map);
    UnitMgr::GetInstance().initMapData(mMapCfg);
    GameMgr::GetInstance().mMap = mMapCfg;
    GameMgr::GetInstance().InitSceneData();
}

std::vector<Vec3> MapMgr::CalacPotPoints(int32_t count) const {
    std::vector<Vec3> left = mPotPointLst, drawn;
    while (!left.empty() && static_cast<int32_t>(drawn.size()) < count) {
        const auto at = left.begin() + Utils::Random(0, static_cast<int32_t>(left.size()) - 1);
        drawn.push_back(*at);
        left.erase(at);
    }
    return drawn;
}

// ------------------------------------------------------------------ the bosses' place

/// Looked for in square rings around the hero; where there is none near he fights where he stands.
Vec3 MapMgr::nearestBossCell() const {
    constexpr int32_t Rings = 18;
    const int32_t x = toInt(mCenterPos.x), z = toInt(mCenterPos.z);
    const auto cell = [](int32_t cx, int32_t cz) { return Vec3{static_cast<float>(cx), 0, static_cast<float>(cz)}; };
    for (int32_t r = 1; r <= Rings; ++r) {
        for (const int32_t side : {z - r, z + r})
            for (int32_t at = x - r; at <= x + r; ++at)
                if (mBossPointDict.has(at, side)) return cell(at, side);
        for (const int32_t side : {x + r, x - r})
            for (int32_t at = z - r; at <= z + r; ++at)
                if (mBossPointDict.has(side, at)) return cell(side, at);
    }
    return mCenterPos;
}
void MapMgr::AddBossEffect() {
    mBossCenterPos = nearestBossCell();
    if (mMapCfg->bosseffect < 1) return;
    mBossEffect = showOnMap(mMapCfg->bosseffect, mBossCenterPos);
    for (int32_t stage = 0; mBossEffect && stage < 8; ++stage) mBossEffect->SetChildActive(stage, false);
    AudioManager::GetInstance().Play3DOneShot(mMapCfg->bossaudio, mBossCenterPos, 0);
}
void MapMgr::RemoveBossEffect() {
    if (EffectItem* effect = std::exchange(mBossEffect, {}).get()) effect->Release();
}
void MapMgr::PlayBossAudio() const { AudioManager::GetInstance().PlayBGM(mMapCfg->bossBGM); }
void MapMgr::PlayNormalAudio() const { AudioManager::GetInstance().PlayBGM(mMapCfg->audio); }
