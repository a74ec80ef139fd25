#pragma once
#include <functional>

#include "battle/effects/effect_item.h"
#include "battle/map/map_data.h"
#include "battle/map/scene_map.h"
#include "foundation/singleton.h"

struct MapCfgItem;

/// The map: the roots below which everything of the battle stands, where the hero is, and what lies around.
class MapMgr : public SingletonBase<MapMgr> {
   public:
    Ref<Transform> mModel, mEffect, mProp;
    Vec3 mCenterPos;      ///< where the hero is
    Vec3 mBossCenterPos;  ///< the middle of the place where the bosses are
    PooledRef<EffectItem> mBossEffect;
    float mSearchRange = 2;
    RecordPtr<MapCfgItem> mMapCfg;
    Vec2 mSize{1, 1};
    CellSet mReformDict, mEventDict, mBossPointDict;  ///< where monsters are born, events happen, bosses fight
    std::vector<Vec3> mPotPointLst;                 ///< where jars may stand

    /// Loads the map's scene in place of the one that is there. A map that cannot be played says so and leads back to the lobby.
    void initScene(int32_t mapId, const std::function<void()>& callback);
    bool initSceneRoot();  ///< finds the roots in the scene
    void InitData();       ///< reads what the scene says about the map, and sets up the battle on it
    void applySceneMap(const SceneMap& map);

    // Places.
    bool CheckCanBornMonster(Vec3 pos) const { return mReformDict.has(pos); }
    bool CheckEventPointInMap(Vec3 pos) const { return mEventDict.has(pos); }
    std::vector<Vec3> CalacPotPoints(int32_t count) const;  ///< some of the places for jars, drawn
    Vec3 CalacEventPoint(float radius) const;               ///< a place for an event near the hero, at worst his own
    Vec3 calacBossCenterPos() const;                        ///< the nearest place of the bosses, at worst his own
    void AddBossEffect();                                   ///< chooses the bosses' place and shows it
    void RemoveBossEffect();
    void PlayBossAudio() const;
    void PlayNormalAudio() const;

    // What lies around.
    /// Drops a prop near a place, in a bow if that is wanted; null, with an error line, when there is no such row.
    MapData* addProps(Vec3 pos, int32_t id, bool anim);
    MapData& addItem(BattleObjectPtr<MapData> item) { return mItems.add(std::move(item)); }  ///< steps it from now on
    const UpdateList<MapData>& items() const { return mItems; }
    MapData* GetMapItem(int32_t uid) const;
    void AddMapItem(MapData& item);
    void RemoveMapItem(int32_t uid);
    void AddToNode(MapData& item) { mNodes.add(item, item.mBound); }
    void AddItem2Grid(int32_t x, int32_t z, MapData& item) { mGridDict.at(x, z).Add(item); }
    const SpatialGrid<MapNode>& nodes() const { return mNodes; }
    const SpatialGrid<MapGrid>& grid() const { return mGridDict; }
    /// Calls `act` with what lies around the middle of a box, as far as the box is wide; twice with what lies on a border.
    template <class Act>
    void Trigger(const Bounds& detector, Act act) const {
        mNodes.forEachCell(detector, [&](MapNode& node) { node.Trigger(detector, act); });
    }

    // How it comes to the hero.
    void SetSearchRange(float range) { mSearchRange = mPickupRange = range; }
    void SetSearchRangeMult(float mult) { mPickupRange = mSearchRange * mult; }
    void UpdateMajorPos(Vec3 pos);  ///< he moved; nowhere is no place
    void onUpdate(float dt);
    void CheckMajorNearItems() { CheckDashNearItems(mCenterPos, mPickupRange); }
    void CheckDashNearItems(Vec3 pos, float radius);  ///< takes what lies around a place and wants to be taken
    void CollectMapItems();                           ///< all that follows a magnet
    void CollectExpItems();

    void resetObstacles() const;  ///< whoever shows or takes away something solid asks for this
    void rebuildObstacles();      ///< the same a moment later, when what goes is gone

   protected:
    void OnDestory() override;

   private:
    void forEachListed(void (MapData::*act)(Vec3));
    Vec3 nearestIn(const CellSet& cells, int32_t first, int32_t last) const;
    UpdateList<MapData> mItems;
    SpatialGrid<MapNode> mNodes;
    SpatialGrid<MapGrid> mGridDict;
    std::vector<PooledRef<MapData>> mNearItemLst;
    float mPickupRange = 2;  ///< of the search for what he picks up
    bool mCheckNear = false;
    float mCheckNearTime = 0.2f, mStayTime = 0;
    static inline int32_t sUid = 0;
};
