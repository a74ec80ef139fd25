#pragma once
#include <functional>

#include "battle/effects/effect_item.h"
#include "battle/map/map_data.h"
#include "battle/map/scene_map.h"
#include "foundation/singleton.h"

/// The map: the roots below which everything of the battle stands, where the hero is, and what lies around.
class MapMgr : public SingletonBase<MapMgr> {
   public:
    Ref<Transform> mModel, mEffect, mProp;
    Vec3 mCenterPos;      ///< where the hero is
    Vec3 mBossCenterPos;  ///< the middle of the place where the bosses are
    Lease<EffectItem> mBossEffect;
    float mSearchRange = 2;

    std::shared_ptr<MapCfgItem> mMapCfg;

    /// Loads the map's scene in place of the one that is there. Without rows for the map nothing happens.
    void initScene(int32_t mapId, const std::function<void()>& callback);
    void initSceneRoot();  ///< finds the roots in the scene
    void InitData();       ///< reads what the scene says about the map, and sets up the battle on it
    void use(const SceneMap& map);
    bool CheckCanBornMonster(Vec3 pos) const { return mReformDict.has(pos); }
    bool CheckEventPointInMap(Vec3 pos) const { return mEventDict.has(pos); }
    std::vector<Vec3> CalacPotPoints(int32_t count) const;  ///< some of the places for jars, drawn
    void AddBossEffect();                                   ///< chooses the bosses' place and shows it
    void RemoveBossEffect();
    void PlayBossAudio() const;
    void PlayNormalAudio() const;
    void SetSearchRange(float range) { mSearchRange = mReach = range; }
    void SetSearchRangeMult(float mult) { mReach = mSearchRange * mult; }

    void UpdateMajorPos(Vec3 pos);  ///< the hero moved
    void onUpdate(float dt);

    /// Drops a prop near a place; null, with an error line, when there is no such row.
    MapData* addProps(Vec3 pos, int32_t id, bool anim);
    const Running<MapData>& items() const { return mItems; }
    /// Takes what lies around a place and wants to be taken.
    void CheckDashNearItems(Vec3 pos, float radius);

    Vec3 CalacEventPoint(float) const { return mCenterPos; }

   protected:
    void OnDestory() override { mItems.clear(); }

   private:
    Vec3 nearestBossCell() const;
    Cells mReformDict, mEventDict, mBossPointDict;
    std::vector<Vec3> mPotPointLst;
    Running<MapData> mItems;
    float mReach = 2;  ///< of the search for what he picks up
    bool mCheckNear = false;
    float mCheckNearTime = 0.2f, mStayTime = 0;
    static inline int32_t sUid = 0;
};
