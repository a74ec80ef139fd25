#pragma once
#include <algorithm>
#include <memory>
#include <vector>

#include "platform/scene/object.h"
#include "platform/value.h"

/// A box along the axes, by its middle and its full size.
struct Bounds : Object {
    Vec3 center, size;
    Bounds() = default;
    Bounds(Vec3 middle, Vec3 whole) : center(middle), size(whole) {}
    Vec3 min() const { return center - size * 0.5f; }
    Vec3 max() const { return center + size * 0.5f; }
    bool Intersects(const Bounds& other) const;  ///< also where they only touch
};

/// A column and a row of the ground in one number.
enum class CellKey : int32_t {};
inline CellKey toCellKey(int32_t x, int32_t z) { return CellKey(x | static_cast<int32_t>(static_cast<uint32_t>(z) << 16)); }
/// Tables go by the lowest bits, and these numbers differ in the others.
template <>
struct std::hash<CellKey> {
    size_t operator()(CellKey cell) const noexcept {
        const uint64_t mixed = static_cast<uint32_t>(cell) * 0x9E3779B97F4A7C15u;
        return mixed ^ mixed >> 32;
    }
};

/// A part of the ground and what lies on it, the oldest first. What is gone needs nobody to take it off.
template <class T, int32_t Side>
struct GridCell : Object {
    static constexpr int32_t Size = Side;
    int32_t mId = 0, size = Side;
    Vec3 center;  ///< its column and row, as x and z

    void Add(T& one) { mDataLst.push_back(&one); }
    void Remove(T& one) {
        const auto found = std::ranges::find(mDataLst, &one, &Ref<T>::get);
        if (found != mDataLst.end()) mDataLst.erase(found);
    }
    const std::vector<Ref<T>>& items() {
        std::erase_if(mDataLst, std::logical_not());
        return mDataLst;
    }
    /// Calls `act` with all of them; it may add and end some.
    template <class Act>
    void forEach(Act act) {
        for (size_t i = 0, count = items().size(); i < count && i < mDataLst.size(); ++i)
            if (T* one = mDataLst[i].get()) act(*one);
    }

   private:
    std::vector<Ref<T>> mDataLst;
};

/// All squares of one size on which something ever lay. What lies across a border is in each square that its box touches.
template <class Node>
class SpatialGrid {
   public:
    Node* find(CellKey id) const {
        const auto found = mAll.find(id);
        return found == mAll.end() ? nullptr : found->second.get();
    }
    Node* find(int32_t x, int32_t z) const { return find(toCellKey(x, z)); }
    Node& at(int32_t x, int32_t z) {
        std::shared_ptr<Node>& node = mAll[toCellKey(x, z)];
        if (!node) {
            node = std::make_shared<Node>();
            node->mId = static_cast<int32_t>(toCellKey(x, z));
            node->center = {static_cast<float>(x), 0, static_cast<float>(z)};
        }
        return *node;
    }
    template <class T>
    void add(T& one, const Bounds& box) {
        each(box, [&](int32_t x, int32_t z) { at(x, z).Add(one); });
    }
    /// Calls `act` with every square that a box touches, where anything ever lay.
    template <class Act>
    void forEachCell(const Bounds& box, Act act) const {
        each(box, [&](int32_t x, int32_t z) {
            if (Node* node = find(x, z)) act(*node);
        });
    }
    void clear() { mAll.clear(); }
    const OrderedMap<CellKey, std::shared_ptr<Node>>& all() const { return mAll; }

   private:
    template <class Act>
    static void each(const Bounds& box, Act act) {
        static constexpr float Edge = 1000;  // metres; all that is beyond lies in the last square
        const auto square = [](float place) { return toInt(std::floor(std::clamp(place, -Edge, Edge) / Node::Size)); };
        const Vec3 low = box.min(), high = box.max();
        for (int32_t x = square(low.x); x <= square(high.x); ++x)
            for (int32_t z = square(low.z); z <= square(high.z); ++z) act(x, z);
    }
    OrderedMap<CellKey, std::shared_ptr<Node>> mAll;
};

class MapData;

/// Five metres square: by them the hero finds what lies near.
struct MapNode : GridCell<MapData, 5> {
    /// Calls `act` with everything whose middle is as far from the box's middle as the box is wide, or nearer.
    template <class Act>
    void Trigger(const Bounds& detector, Act act) {
        forEach([&](auto& item) {
            if (length(item.center - detector.center) <= detector.size.x) act(item);
        });
    }
};
/// One metre square, for scripts that ask what lies there.
struct MapGrid : GridCell<MapData, 1> {
    MapData* GetMapItem(bool isFloor);  ///< the first that is no floor; of floors alone the first, if they count
};
