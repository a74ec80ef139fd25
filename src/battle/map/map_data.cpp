#include "battle/map/map_data.h"

#include "assets/pool_data_mgr.h"
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"

void MapData::initData(int32_t id, int32_t uid, Vec3, bool) {
    mResId = id;
    mUid = uid;
    mStay = true;
    MapMgr::GetInstance().AddMapItem(*this);
    MapMgr::GetInstance().AddToNode(*this);
}

/// Constant properties: scripts read them from pickups as they do from units.
template <auto Result>
static auto always = property(+[](MapData&) { return Result; });
static constexpr auto nothing = method([](MapData&) {});
static auto none = property(+[](MapData&) { return std::optional<std::string>(); });

static TypeBinding<MapData, Object> mapData(PoolEnum::MapData, "Game.Map.MapData", {
    {"mResId", &MapData::mResId},
    {"mStay", &MapData::mStay},
    {"Uid", property(+[](MapData& self) { return self.mUid; })},
    {"Center", property(+[](MapData& self) { return self.center; })},
    {"MapType", property(+[](MapData& self) { return self.mMapType; })},
    {"Bound", property(+[](MapData& self) { return makeRecord<Bounds>(self.mBound); })},
    {"initData", &MapData::initData},
    {"Update", method([](MapData& self, float dt) { return self.onUpdate(dt) == UpdateResult::Continue; })},
    {"UpdateExp", &MapData::UpdateExp},
    {"CheckCanSelect", method([](MapData& self) { return self.mCanSelect; })},
    {"CheckInRadius", &MapData::CheckInRadius},
    {"RemovePropItem", &MapData::RemovePropItem},
    {"RemoveProp", &MapData::RemoveProp},
    {"CollectExpPropItems", &MapData::CollectExpPropItems},
    {"Release", method([](MapData& self) { self.Release(); })},
    {"RemoveSelf", method([](MapData& self) { self.Release(); })},
    {"Dispose", method([](MapData& self) { self.mStay = false; })},
    {"UnitType", always<EUnitType::MapData>},
    {"HitEffectId", always<-1>},
    {"Hard", always<-1>},
    {"Name", always<1>},
    {"HaveMapIcon", always<0>},
    {"MapIcon", none},
    {"Render", none},
    {"IconSprite", always<0>},
    {"isGrass", always<false>},
    {"CheckIsTarget", method([](MapData&, int32_t, float, float) { return false; })},
    {"CheckIsWallType", method([](MapData&, int32_t) { return false; })},
    {"AddNode", method([](MapData&, int32_t) {})},
    {"Show", &MapData::Show},
    {"Hide", &MapData::Hide},
    {"AddRender", method([](MapData&, const Value&) {})},
    {"UpdateRender", method([](MapData&, bool) {})},
    {"UpdateData", method([](MapData&, const Value&) {})},
    {"HandleOp", nothing},
    {"HandleTrapOver", nothing},
    {"ShowAnim", nothing},
});

/// How an item got on the map, for scripts.
#define ECreatFlag_MEMBERS(X) X(None, 0) X(New, 1) X(Old, 2) X(OutOfBounds, 3)
ENUM(ECreatFlag);
static BIND_ENUM(ECreatFlag);
