#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "battle/map/spatial_grid.h"

/// A rectangle on the ground; `pos` is its center.
struct ReformData : Object {
    Vec3 pos;
    Vec2 size;
};

/// The areas of a map, on the scene object with the tag "Map".
class SceneMap : public Component {
   public:
    using Areas = std::vector<std::shared_ptr<ReformData>>;
    std::optional<Vec3> entryPos;  ///< where the hero starts; every playable map has one
    Vec2 size;
    Areas mReformDatas, mEventDatas, mBossDatas;  ///< where monsters spawn, events take place, bosses fight
    Areas mObstacleDatas;                         ///< excluded from all three
    std::vector<Vec3> mPotDatas, mPointsLst;      ///< where pots can be placed; positions for scripts
};

/// Additional positions in a scene, for scripts.
class SceneMapPoints : public Component {
   public:
    std::vector<Vec3> mPointsLst;
};

/// A set of grid cells of one square metre.
class CellSet {
   public:
    using Keys = OrderedMap<CellKey, int32_t>;  // the form that scripts use and may change; all values are 1
    const std::shared_ptr<Keys>& keys() const { return mKeys; }
    void clear() { mKeys->clear(); }
    void add(const SceneMap::Areas& areas);
    void remove(const SceneMap::Areas& areas);
    bool has(int32_t x, int32_t z) const { return mKeys->contains(toCellKey(x, z)); }
    bool has(Vec3 pos) const { return has(toInt(pos.x), toInt(pos.z)); }

   private:
    template <class Callable>
    static void each(const SceneMap::Areas& areas, Callable callable);
    std::shared_ptr<Keys> mKeys = std::make_shared<Keys>();
};
