#pragma once
#include <cmath>
#include <functional>
#include <list>
#include <unordered_map>

#include "foundation/algorithms/morton.h"

/// An axis-aligned bounding box.
struct BoundingBox {
    Vec3 center, size;
    Vec3 min() const { return center - size * 0.5f; }
    Vec3 max() const { return center + size * 0.5f; }
    bool Intersects(const BoundingBox& other) const {  // also if the boxes only touch
        const Vec3 low = min(), high = max(), otherLow = other.min(), otherHigh = other.max();
        return low.x <= otherHigh.x && high.x >= otherLow.x && low.y <= otherHigh.y && high.y >= otherLow.y &&
               low.z <= otherHigh.z && high.z >= otherLow.z;
    }
};

/// The area and filter of a search in a `LinearSceneTree`.
class IDetector {
   public:
    virtual ~IDetector() = default;
    virtual bool IsDetected(const BoundingBox& box) const = 0;
    /// Returns a bit mask of the quadrants around a point that the search area reaches: 1 for -x -z, 2 for -x +z, 4 for
    /// +x -z, 8 for +x +z.
    virtual int GetDetectedCode(float x, float y, float z, bool ignoreHeight) const = 0;
};

/// A quadtree over the ground plane that finds objects by their bounding boxes. Stores only the leaves that contain
/// objects. An object is in every leaf that its box touches, and a search reports it once for each of them. `T` needs
/// `BoundingBox bounds() const` and a member `LinearSceneTree<T>::LeafEntries leafEntries`. The tree does not own
/// the objects: remove an object before it is destroyed.
template <class T>
class LinearSceneTree {
   public:
    using Leaf = std::list<T*>;  ///< newest first
    using LeafEntries = std::unordered_map<uint32_t, typename Leaf::iterator>;
    using TriggerHandle = std::function<void(T&)>;

    /// Divides the area into 2^maxDepth cells on each side. `maxDepth` is 0 to 16.
    LinearSceneTree(Vec3 center, Vec3 size, int maxDepth) : mBounds{center, size}, mMaxDepth(maxDepth) {
        const auto cells = static_cast<float>(1 << maxDepth);
        mDeltaWidth = size.x / cells;
        mDeltaHeight = size.z / cells;
    }
    const BoundingBox& bounds() const { return mBounds; }
    int MaxDepth() const { return mMaxDepth; }

    /// Adds an object, unless it is outside of the area. Call it again after the object has moved.
    void Add(T& item) {
        Remove(item);
        const BoundingBox box = item.bounds();
        if (mBounds.Intersects(box)) InsertToNode(item, box.min(), box.max(), rootArea());
    }
    void Remove(T& item) {
        for (const auto& [code, entry] : item.leafEntries) {
            const auto leaf = mNodes.find(code);
            if (leaf == mNodes.end()) continue;
            leaf->second.erase(entry);
            if (leaf->second.empty()) mNodes.erase(leaf);
        }
        item.leafEntries.clear();
    }
    bool Contains(const T& item) const {
        for (const auto& [code, leaf] : mNodes)
            for (const T* other : leaf)
                if (other == &item) return true;
        return false;
    }
    void Clear() {
        for (auto& [code, leaf] : mNodes)
            for (T* item : leaf) item->leafEntries.clear();
        mNodes.clear();
    }
    /// Calls `handle` for every object that the detector accepts in the leaves that its area reaches.
    void Trigger(const IDetector& detector, const TriggerHandle& handle) const {
        if (handle) TriggerToNode(detector, handle, rootArea());
    }

   private:
    struct Area {
        int depth;
        float x, z, width, height;  ///< centre and size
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
            item.leafEntries[code] = leaf.begin();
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
        for (int bit = 0; bit < 4; ++bit)
            if (mask >> bit & 1) TriggerToNode(detector, handle, area.quadrant(bit & 2, bit & 1));
    }

    BoundingBox mBounds;
    int mMaxDepth;
    float mDeltaWidth, mDeltaHeight;            // size of a leaf
    std::unordered_map<uint32_t, Leaf> mNodes;  // leaves by the Morton code of their cell
};
