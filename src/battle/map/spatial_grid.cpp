#include "battle/map/spatial_grid.h"

#include "battle/map/map_mgr.h"
#include "platform/class_binding.h"

bool Bounds::Intersects(const Bounds& other) const {
    const Vec3 min1 = min(), max1 = max(), min2 = other.min(), max2 = other.max();
    return min1.x <= max2.x && min2.x <= max1.x && min1.y <= max2.y && min2.y <= max1.y && min1.z <= max2.z && min2.z <= max1.z;
}

template <class Predicate>
static MapData* first(MapGrid& grid, Predicate predicate) {
    const auto found = std::ranges::find_if(grid.items(), [&](const Ref<MapData>& item) { return predicate(*item); });
    return found == grid.items().end() ? nullptr : found->get();
}
static bool isFloor(const MapData& item) { return item.mMapType == EMapType::Floor; }

MapData* MapGrid::GetMapItem(bool includeFloor) {
    MapData* const item = first(*this, std::not_fn(isFloor));
    return item || !includeFloor || items().empty() ? item : items().front().get();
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
    // Pickups are no targets, and a cell has no model.
    {"HandleGetTargets", method([](MapNode&, Value, int32_t, float, float) {})},
    {"Hide", method([](MapNode&) {})},
    {"Show", method([](MapNode&) {})},
    {"DrawNode", method([](MapNode&) {})},
});
static ClassBinding<MapGrid> mapGrid("Game.Map.MapGrid", {
    {"index", &MapGrid::mId},
    {"x", property(+[](MapGrid& self) { return toInt(self.center.x); },
                   +[](MapGrid& self, int32_t x) { self.center.x = static_cast<float>(x); })},
    {"z", property(+[](MapGrid& self) { return toInt(self.center.z); },
                   +[](MapGrid& self, int32_t z) { self.center.z = static_cast<float>(z); })},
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
    // A floor needs a cell without another floor, everything else a cell with nothing but floors. Items from `FarmPlant` on
    // block both.
    {"CheckCanBuild", method([](MapGrid& self, bool forFloor) {
         return !first(self, [forFloor](const MapData& item) {
             const bool canBuildOn = isFloor(item) || item.mMapType == EMapType::None;
             return item.mMapType >= EMapType::FarmPlant || (forFloor ? isFloor(item) : !canBuildOn);
         });
     })},
    {"CheckCanHaveWall", method([](MapGrid&, int32_t) { return false; })},
});
