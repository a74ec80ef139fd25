#pragma once
#include <functional>

#include "battle/effects/effect_item.h"
#include "battle/map/map_data.h"
#include "battle/map/scene_map.h"
#include "foundation/singleton.h"

struct MapCfgItem;

/// The map: the parents of all objects of the battle, the areas of the map, the hero's position, and the pickups.
class MapMgr : public SingletonBase<MapMgr> {
   public:
    Ref<Transform> mModel, mEffect, mProp;  ///< parents of the units, the effects and the pickups
    Vec3 mCenterPos;      ///< the hero's position
    Vec3 mBossCenterPos;  ///< the center of the boss area
    PooledRef<EffectItem> mBossEffect;
    float mSearchRange = 2;  ///< pickup range in metres, without its multiplier
    RecordPtr<MapCfgItem> mMapCfg;
    Vec2 mSize{1, 1};  ///< metres
    CellSet mReformDict, mEventDict, mBossPointDict;  ///< cells in which monsters spawn, events take place, bosses fight
    std::vector<Vec3> mPotPointLst;                 ///< where pots can be placed
    static inline int32_t sUid = 0;                 ///< uid of the next pickup; never reset

    /// Loads the scene of a map and then calls `callback`. Logs an error and returns to the lobby if the map cannot be played.
    void initScene(int32_t mapId, const std::function<void()>& callback);
    bool initSceneRoot();  ///< finds `mModel`, `mEffect` and `mProp` in the scene
    void InitData();       ///< reads the scene's `SceneMap` and prepares the battle
    void applySceneMap(const SceneMap& map);

    // ---- positions
    bool CheckCanBornMonster(Vec3 pos) const { return mReformDict.has(pos); }
    bool CheckEventPointInMap(Vec3 pos) const { return mEventDict.has(pos); }
    std::vector<Vec3> CalacPotPoints(int32_t count) const;  ///< random ones of `mPotPointLst`
    /// Returns a position for an event within `radius` metres of the hero or a little further away, or else the hero's position.
    Vec3 CalacEventPoint(float radius) const;
    Vec3 calacBossCenterPos() const;                        ///< the nearest position in the boss area, or the hero's
    void AddBossEffect();                                   ///< chooses the boss area and shows it
    void RemoveBossEffect();
    void PlayBossAudio() const;
    void PlayNormalAudio() const;

    // ---- pickups
    /// Drops a pickup near a position; `anim` lets it fly there in an arc. Returns null and logs an
    /// error if there is no such row.
    MapData* addProps(Vec3 pos, int32_t id, bool anim);
    MapData& addItem(BattleObjectPtr<MapData> item) { return mItems.add(std::move(item)); }  ///< starts to update the item
    const UpdateList<MapData>& items() const { return mItems; }
    MapData* GetMapItem(int32_t uid) const;
    void AddMapItem(MapData& item);  ///< lets `GetMapItem` and magnets find the item
    void RemoveMapItem(int32_t uid);
    void AddToNode(MapData& item) { mNodes.add(item, item.mBound); }  ///< lets the hero find the item
    /// Lets scripts find the item by its cell.
    void AddItem2Grid(int32_t x, int32_t z, MapData& item) { mGridDict.at(x, z).Add(item); }
    const SpatialGrid<MapNode>& nodes() const { return mNodes; }
    const SpatialGrid<MapGrid>& grid() const { return mGridDict; }
    /// Calls `callable` with the items in the cells that the box touches, if they are at most `size.x` away from its center. An
    /// item on the border of two cells is passed twice.
    template <class Callable>
    void Trigger(const Bounds& detector, Callable callable) const {
        mNodes.forEachCell(detector, [&](MapNode& node) { node.Trigger(detector, callable); });
    }

    // ---- picking up
    void SetSearchRange(float range) { mSearchRange = mPickupRange = range; }
    void SetSearchRangeMult(float mult) { mPickupRange = mSearchRange * mult; }
    void UpdateMajorPos(Vec3 pos);  ///< the hero has moved; positions outside of the world are ignored
    void onUpdate(float dt);
    void CheckMajorNearItems() { CheckDashNearItems(mCenterPos, mPickupRange); }
    void CheckDashNearItems(Vec3 pos, float radius);  ///< picks up what is in the radius and can be picked up
    void CollectMapItems();                           ///< attracts all pickups that follow a magnet
    void CollectExpItems();

    void resetObstacles() const;  ///< call it after adding or removing a solid object: the crowd reads the obstacles again
    void rebuildObstacles();      ///< does so after 0.1 s, when removed objects are gone

   protected:
    void OnDestory() override;

   private:
    void forEachListed(void (MapData::*function)(Vec3));
    Vec3 nearestIn(const CellSet& cells, int32_t first, int32_t last) const;
    UpdateList<MapData> mItems;
    SpatialGrid<MapNode> mNodes;
    SpatialGrid<MapGrid> mGridDict;
    std::vector<PooledRef<MapData>> mNearItemLst;
    float mPickupRange = 2;  ///< the current range: `mSearchRange` with its multiplier
    bool mCheckNear = false;      ///< the hero has moved, so a search for pickups is due after `mCheckNearTime`
    float mCheckNearTime = 0.2f;  ///< seconds
    float mStayTime = 0;          ///< seconds until a search is due while the hero stands still
};
