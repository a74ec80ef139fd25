#pragma once
#include <algorithm>
#include <memory>
#include <vector>

#include "platform/scene/object.h"
#include "platform/value.h"

/// An axis-aligned box: its center and its full size.
struct Bounds : Object {
    Vec3 center, size;
    Bounds() = default;
    Bounds(Vec3 boxCenter, Vec3 boxSize) : center(boxCenter), size(boxSize) {}
    Vec3 min() const { return center - size * 0.5f; }
    Vec3 max() const { return center + size * 0.5f; }
    bool Intersects(const Bounds& other) const;  ///< also true if they only touch
};

/// The column and the row of a grid cell in one number.
enum class CellKey : int32_t {};
inline CellKey toCellKey(int32_t x, int32_t z) { return CellKey(x | static_cast<int32_t>(static_cast<uint32_t>(z) << 16)); }
/// Mixes the bits, because hash tables use the lowest ones and these are equal for all cells of a column.
template <>
struct std::hash<CellKey> {
    size_t operator()(CellKey cell) const noexcept {
        const uint64_t mixed = static_cast<uint32_t>(cell) * 0x9E3779B97F4A7C15u;
        return mixed ^ mixed >> 32;
    }
};

/// A grid cell and the objects in it, the oldest first. Destroyed objects disappear automatically.
template <class T, int32_t Side>
struct GridCell : Object {
    static constexpr int32_t Size = Side;
    int32_t mId = 0, size = Side;
    Vec3 center;  ///< its column and its row, as x and z

    void Add(T& item) { mDataLst.push_back(&item); }
    void Remove(T& item) {
        const auto found = std::ranges::find(mDataLst, &item, &Ref<T>::get);
        if (found != mDataLst.end()) mDataLst.erase(found);
    }
    const std::vector<Ref<T>>& items() {
        std::erase_if(mDataLst, std::logical_not());
        return mDataLst;
    }
    /// Calls `callable` with all objects. It may add and destroy some.
    template <class Callable>
    void forEach(Callable callable) {
        for (size_t i = 0, count = items().size(); i < count && i < mDataLst.size(); ++i)
            if (T* item = mDataLst[i].get()) callable(*item);
    }

   private:
    std::vector<Ref<T>> mDataLst;
};

/// A grid of cells, created when something is added to them. An object is in every cell that its box touches.
template <class Cell>
class SpatialGrid {
   public:
    Cell* find(CellKey id) const {
        const auto found = mAll.find(id);
        return found == mAll.end() ? nullptr : found->second.get();
    }
    Cell* find(int32_t x, int32_t z) const { return find(toCellKey(x, z)); }
    Cell& at(int32_t x, int32_t z) {
        std::shared_ptr<Cell>& cell = mAll[toCellKey(x, z)];
        if (!cell) {
            cell = std::make_shared<Cell>();
            cell->mId = static_cast<int32_t>(toCellKey(x, z));
            cell->center = {static_cast<float>(x), 0, static_cast<float>(z)};
        }
        return *cell;
    }
    template <class T>
    void add(T& item, const Bounds& box) {
        each(box, [&](int32_t x, int32_t z) { at(x, z).Add(item); });
    }
    /// Calls `callable` with every existing cell that the box touches.
    template <class Callable>
    void forEachCell(const Bounds& box, Callable callable) const {
        each(box, [&](int32_t x, int32_t z) {
            if (Cell* cell = find(x, z)) callable(*cell);
        });
    }
    void clear() { mAll.clear(); }
    const OrderedMap<CellKey, std::shared_ptr<Cell>>& all() const { return mAll; }

   private:
    template <class Callable>
    static void each(const Bounds& box, Callable callable) {
        static constexpr float Edge = 1000;  // metres; everything beyond is in the outermost cells
        const auto cellIndex = [](float value) { return toInt(std::floor(std::clamp(value, -Edge, Edge) / Cell::Size)); };
        const Vec3 min = box.min(), max = box.max();
        for (int32_t x = cellIndex(min.x); x <= cellIndex(max.x); ++x)
            for (int32_t z = cellIndex(min.z); z <= cellIndex(max.z); ++z) callable(x, z);
    }
    OrderedMap<CellKey, std::shared_ptr<Cell>> mAll;
};

class MapData;

/// A cell of 5 m: finds the pickups near the hero.
struct MapNode : GridCell<MapData, 5> {
    /// Calls `callable` with every item whose distance from the center of the box is at most `size.x`.
    template <class Callable>
    void Trigger(const Bounds& detector, Callable callable) {
        forEach([&](auto& item) {
            if (length(item.center - detector.center) <= detector.size.x) callable(item);
        });
    }
};
/// A cell of 1 m, for scripts that look up what is at a position.
struct MapGrid : GridCell<MapData, 1> {
    /// Returns the first item that is no floor. Without one, returns the first floor if `includeFloor` is true.
    MapData* GetMapItem(bool includeFloor);
};
