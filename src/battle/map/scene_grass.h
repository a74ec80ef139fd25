#pragma once
#include "battle/map/spatial_grid.h"
#include "foundation/singleton.h"

/// A patch of grass, hidden while something is built on it.
class SceneGrass : public Component {
   public:
    float mWidth = 3, mHeight = 3;
    RecordPtr<Bounds> mBound = makeRecord<Bounds>();
    int32_t mBuildCount = 0;
    void Show() {
        if (mBuildCount-- == 1) object().setActive(true);
    }
    void Hide() {
        if (mBuildCount++ == 0) object().setActive(false);
    }
    void onAwake() override;
};

struct SceneNode : GridCell<SceneGrass, 8> {
    /// Calls `callable` with every patch that the box touches.
    template <class Callable>
    void Trigger(const Bounds& detector, Callable callable) {
        forEach([&](SceneGrass& grass) {
            if (grass.mBound->Intersects(detector)) callable(grass);
        });
    }
};

/// The grass of the scene, for scripts that place buildings.
class SceneItemMgr : public SingletonBase<SceneItemMgr> {
   public:
    void AddGrass(SceneGrass& grass) { mNodeDict.add(grass, *grass.mBound); }
    void AddBuild(const Bounds& bound) {
        mNodeDict.forEachCell(bound, [&](SceneNode& node) { node.Trigger(bound, [](SceneGrass& grass) { grass.Hide(); }); });
    }
    void RemoveBuild(const Bounds& bound) {
        mNodeDict.forEachCell(bound, [&](SceneNode& node) { node.Trigger(bound, [](SceneGrass& grass) { grass.Show(); }); });
    }
    void Clear() { mNodeDict.clear(); }
    const SpatialGrid<SceneNode>& nodes() const { return mNodeDict; }

   private:
    SpatialGrid<SceneNode> mNodeDict;
};
