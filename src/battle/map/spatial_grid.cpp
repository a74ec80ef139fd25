#include "battle/map/spatial_grid.h"

#include "battle/map/map_mgr.h"
#include "platform/class_binding.h"

bool Bounds::Intersects(const Bounds& other) const {
    const Vec3 low1 = min(), high1 = max(), low2 = other.min(), high2 = other.max();
    return low1.x <= high2.x && low2.x <= high1.x && low1.y <= high2.y && low2.y <= high1.y && low1.z <= high2.z && low2.z <= high1.z;
}

template <class Fits>
static MapData* first(MapGrid& grid, Fits fits) {
    const auto found = std::ranges::find_if(grid.items(), [&](const Ref<MapData>& item) { return fits(*item); });
    return found == grid.items().end() ? nullptr : found->get();
}
static bool isFloor(const MapData& item) { return item.mMapType == EMapType::Floor; }

MapData* MapGrid::GetMapItem(bool isFloorWanted) {
    MapData* const item = first(*this, std::not_fn(isFloor));
    return item || !isFloorWanted || items().empty() ? item : items().front().get();
}

static ClassBinding<Bounds> bounds("Bounds", {{"center", &Bounds::center}, {"size", &Bounds::size}});
static ClassBinding<MapNode> mapNode("Game.Map.MapNode", {
    {"mId", &MapNode::mId},
    {"size", &MapNode::size},
    {"center", &MapNode::center},
    {"mDataLst", property(&MapNode::items)},
    {"Add", method([](MapNode& self, MapData& item) { self.Add(item); })},
    {"Remove", method([](MapNode& self, MapData& item) { self.Remove(item); })},
    {"Trigger", method([](MapNode& self, RecordPtr<Bounds> detector, std::function<void(MapData*)> handler) {
         self.Trigger(*detector, [&](MapData& item) { handler(&item); });
     })},
    // Nothing that lies here is a target, and a square has no look of its own.
    {"HandleGetTargets", method([](MapNode&, Value, int32_t, float, float) {})},
    {"Hide", method([](MapNode&) {})},
    {"Show", method([](MapNode&) {})},
    {"DrawNode", method([](MapNode&) {})},
});
static ClassBinding<MapGrid> mapGrid("Game.Map.MapGrid", {
    {"index", &MapGrid::mId},
    {"x", property(+[](MapGrid& self) { return toInt(self.center.x); }, +[](MapGrid& self, int32_t x) { self.center.x = static_cast<float>(x); })},
    {"z", property(+[](MapGrid& self) { return toInt(self.center.z); }, +[](MapGrid& self, int32_t z) { self.center.z = static_cast<float>(z); })},
    {"mDataLst", property(&MapGrid::items)},
    {"Count", property(+[](MapGrid& self) { return static_cast<int32_t>(self.items().size()); })},
    {"Add", method([](MapGrid& self, MapData& item) { self.Add(item); })},
    {"Remove", method([](MapGrid& self, MapData& item) { self.Remove(item); })},
    {"GetMapItem", &MapGrid::GetMapItem},
    {"GetMapItemUId", method([](MapGrid& self) {
         const MapData* item = self.GetMapItem(false);
         return item ? item->mUid : -1;
     })},
    {"GetItemByType", method([](MapGrid& self, EMapType type) {
         return first(self, [type](const MapData& item) { return item.mMapType == type; });
     })},
    /// A floor wants no other one below it, everything else wants nothing but floors.
    {"CheckCanBuild", method([](MapGrid& self, bool forFloor) {
         return !first(self, [forFloor](const MapData& item) {
             const bool isPart = isFloor(item) || item.mMapType == EMapType::None;
             return item.mMapType >= EMapType::FarmPlant || (forFloor ? isFloor(item) : !isPart);
         });
     })},
    {"CheckCanHaveWall", method([](MapGrid&, int32_t) { return false; })},
});
