#pragma once
#include <cmath>
#include <functional>
#include <list>
#include <unordered_map>

#include "foundation/morton.h"

/// An upright box around something.
struct Bounds {
    Vec3 center, size;
    Vec3 min() const { return center - size * 0.5f; }
    Vec3 max() const { return center + size * 0.5f; }
    bool Intersects(const Bounds& other) const {  // touching counts
        const Vec3 low = min(), high = max(), otherLow = other.min(), otherHigh = other.max();
        return low.x <= otherHigh.x && high.x >= otherLow.x && low.y <= otherHigh.y && high.y >= otherLow.y &&
               low.z <= otherHigh.z && high.z >= otherLow.z;
    }
};

/// What a search looks for.
class IDetector {
   public:
    virtual ~IDetector() = default;
    virtual bool IsDetected(const Bounds& box) const = 0;
    /// Which quarters around a point it reaches: 1 towards -x and -z, 2 -x and +z, 4 +x and -z, 8 +x and +z.
    virtual int GetDetectedCode(float x, float y, float z, bool ignoreHeight) const = 0;
};

/// Finds objects by their place on the ground. Only the finest cells that hold something exist; a search walks down to
/// them by quarters. An object lies in every cell that its box touches, and is reported once for each of them. It keeps a
/// record of them itself: `T` has `Bounds bounds() const` and a member `LinearSceneTree<T>::LeafEntries places`, and outlives
/// its stay in the tree.
template <class T>
class LinearSceneTree {
   public:
    using Leaf = std::list<T*>;  ///< the newest first
    using LeafEntries = std::unordered_map<uint32_t, typename Leaf::iterator>;
    using TriggerHandle = std::function<void(T&)>;

    /// 2 to the power of `maxDepth` cells on each side, 0 to 16.
    LinearSceneTree(Vec3 center, Vec3 size, int maxDepth) : mBounds{center, size}, mMaxDepth(maxDepth) {
        const auto cells = static_cast<float>(1 << maxDepth);
        mDeltaWidth = size.x / cells;
        mDeltaHeight = size.z / cells;
    }
    const Bounds& bounds() const { return mBounds; }
    int MaxDepth() const { return mMaxDepth; }

    /// What lies outside of the area is left out. One that moved is added again.
    void Add(T& item) {
        Remove(item);
        const Bounds box = item.bounds();
        if (mBounds.Intersects(box)) InsertToNode(item, box.min(), box.max(), rootArea());
    }
    void Remove(T& item) {
        for (const auto& [code, place] : item.places) {
            const auto leaf = mNodes.find(code);
            if (leaf == mNodes.end()) continue;
            leaf->second.erase(place);
            if (leaf->second.empty()) mNodes.erase(leaf);
        }
        item.places.clear();
    }
    bool Contains(const T& item) const {
        for (const auto& [code, leaf] : mNodes)
            for (const T* held : leaf)
                if (held == &item) return true;
        return false;
    }
    void Clear() {
        for (auto& [code, leaf] : mNodes)
            for (T* item : leaf) item->places.clear();
        mNodes.clear();
    }
    /// Calls `handle` with every object that the detector accepts in the cells that it reaches.
    void Trigger(const IDetector& detector, const TriggerHandle& handle) const {
        if (handle) TriggerToNode(detector, handle, rootArea());
    }

   private:
    struct Area {
        int depth;
        float x, z, width, height;  ///< its centre and size
        Area quadrant(bool right, bool far) const {
            return {depth + 1, x + (right ? width : -width) / 4, z + (far ? height : -height) / 4, width / 2, height / 2};
        }
    };
    Area rootArea() const { return {0, mBounds.center.x, mBounds.center.z, mBounds.size.x, mBounds.size.z}; }

    uint32_t Morton2FromWorldPos(float x, float z) const {
        const Vec3 low = mBounds.min();
        return TreeTest::Morton2(static_cast<uint32_t>(std::floor((x - low.x) / mDeltaWidth)),
                                 static_cast<uint32_t>(std::floor((z - low.z) / mDeltaHeight)));
    }
    void InsertToNode(T& item, Vec3 low, Vec3 high, const Area& area) {
        if (area.depth == mMaxDepth) {
            const uint32_t code = Morton2FromWorldPos(area.x, area.z);
            Leaf& leaf = mNodes[code];
            leaf.push_front(&item);
            item.places[code] = leaf.begin();
            return;
        }
        for (const bool right : {false, true})
            for (const bool far : {false, true})
                if ((right ? high.x >= area.x : low.x <= area.x) && (far ? high.z >= area.z : low.z <= area.z))
                    InsertToNode(item, low, high, area.quadrant(right, far));
    }
    void TriggerToNode(const IDetector& detector, const TriggerHandle& handle, const Area& area) const {
        if (area.depth == mMaxDepth) {
            const auto leaf = mNodes.find(Morton2FromWorldPos(area.x, area.z));
            if (leaf == mNodes.end()) return;
            for (T* item : leaf->second)
                if (detector.IsDetected(item->bounds())) handle(*item);
            return;
        }
        const int mask = detector.GetDetectedCode(area.x, mBounds.center.y, area.z, true);
        for (int quarter = 0; quarter < 4; ++quarter)
            if (mask >> quarter & 1) TriggerToNode(detector, handle, area.quadrant(quarter & 2, quarter & 1));
    }

    Bounds mBounds;
    int mMaxDepth;
    float mDeltaWidth, mDeltaHeight;
    std::unordered_map<uint32_t, Leaf> mNodes;
};
