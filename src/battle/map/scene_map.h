#pragma once
#include <memory>
#include <vector>

#include "battle/map/spatial_grid.h"

/// A rectangle on the ground, by its middle.
struct ReformData : Object {
    Vec3 pos;
    Vec2 size;
};

/// What a map's scene says about the map, on the object with the tag "Map".
class SceneMap : public Component {
   public:
    using Areas = std::vector<std::shared_ptr<ReformData>>;
    Vec3 entryPos;  ///< where the hero comes in
    Vec2 size;
    Areas mReformDatas, mEventDatas, mBossDatas;  ///< where monsters are born, events happen, bosses fight
    Areas mObstacleDatas;                         ///< cut out of all three
    std::vector<Vec3> mPotDatas, mPointsLst;      ///< where jars may stand; the scripts' own places
};

/// Places that a map's scene marks for one battle or another.
class SceneMapPoints : public Component {
   public:
    std::vector<Vec3> mPointsLst;
};

/// A set of square metres of the map.
class CellSet {
   public:
    using Keys = OrderedMap<CellKey, int32_t>;  // as scripts know it, which may add and remove some: each leads to 1
    const std::shared_ptr<Keys>& keys() const { return mKeys; }
    void clear() { mKeys->clear(); }
    void add(const SceneMap::Areas& areas);
    void remove(const SceneMap::Areas& areas);
    bool has(int32_t x, int32_t z) const { return mKeys->contains(toCellKey(x, z)); }
    bool has(Vec3 pos) const { return has(toInt(pos.x), toInt(pos.z)); }

   private:
    template <class Act>
    static void each(const SceneMap::Areas& areas, Act act);
    std::shared_ptr<Keys> mKeys = std::make_shared<Keys>();
};
