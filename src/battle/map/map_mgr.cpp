#include "battle/map/map_mgr.h"

#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/limits.h"
#include "battle/core/table_rows.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_prop.h"
#include "battle/map/map_render_mgr.h"
#include "config/tables/maps.h"
#include "foundation/log.h"
#include "platform/class_binding.h"

void MapMgr::OnDestory() {
    mItems.clear();
    MapRenderMgr::DoDestroyInstance();
}

// ------------------------------------------------------------------ pickups

MapData* MapMgr::addProps(Vec3 pos, int32_t id, bool anim) {
    const std::shared_ptr<MapPropCfgItem> row = findRow<MapPropConfig>(id);
    if (!row) Log::e("掉落配置为空。。。。。。。id=", id);
    BattleObjectPtr<MapData> item = row ? TypeRegistry<MapData>::create(row->poolType) : nullptr;
    if (row && !item) logMissing("class for props of type", row->poolType);
    if (!item) return nullptr;
    item->initData(id, sUid, pos, anim);
    ++sUid;
    return &addItem(std::move(item));
}

MapData* MapMgr::GetMapItem(int32_t uid) const {
    return mItems.find([uid](const MapData& item) { return item.mUid == uid && item.mIsListed; });
}
void MapMgr::AddMapItem(MapData& item) { item.mIsListed = true; }
void MapMgr::RemoveMapItem(int32_t uid) {
    if (MapData* item = GetMapItem(uid)) item->mIsListed = false;
}

// ------------------------------------------------------------------ picking up

/// Searches for pickups every 0.3 s while the hero moves, and less often while the hero stands still.
void MapMgr::onUpdate(float dt) {
    mItems.update(dt);
    if (!mCheckNear)
        mCheckNear = intervalElapsed(mStayTime, dt, 0.8f);
    else if (countDown(mCheckNearTime, dt))
        CheckMajorNearItems();
}
void MapMgr::UpdateMajorPos(Vec3 pos) {
    if (!isInsideWorld(pos)) return;
    mCenterPos = pos;
    mCheckNear = true;
    mStayTime = 0;
}
/// Finds all items before it picks up the first one, because a pickup may change the map.
void MapMgr::CheckDashNearItems(Vec3 pos, float radius) {
    mCheckNearTime = 0.3f;
    mCheckNear = false;
    mNearItemLst.clear();
    Trigger({pos, {radius, 0, radius}}, [this](MapData& item) {
        if (item.mMapType == EMapType::Prop && item.mCanSelect && item.CheckInRadius(mCenterPos)) mNearItemLst.push_back(&item);
    });
    for (size_t i = 0; i < mNearItemLst.size(); ++i)
        if (MapData* item = mNearItemLst[i].get(); item && item->mCanSelect) item->RemovePropItem(mCenterPos + Up * 0.5f);
}

void MapMgr::forEachListed(void (MapData::*function)(Vec3)) {
    std::vector<PooledRef<MapData>> listed;
    for (MapData* item : mItems)
        if (item->mIsListed) listed.push_back(item);
    for (const auto& item : listed)
        if (item) (*item.*function)(mCenterPos + Up * 0.5f);
}
/// Attracts each item only once: those that do not react are left for the hero to pick up.
void MapMgr::CollectMapItems() {
    forEachListed(&MapData::RemoveProp);
    for (MapData* item : mItems) item->mIsListed = false;
}
void MapMgr::CollectExpItems() { forEachListed(&MapData::CollectExpPropItems); }

// ------------------------------------------------------------------ bindings for scripts

/// Returns the item in a cell that decides whether something can be built there.
static MapData* GetBuildOrFarm(MapMgr& map, int32_t x, int32_t z) {
    MapGrid* const grid = map.grid().find(x, z);
    MapData* const item = grid ? grid->GetMapItem(true) : nullptr;
    return item && item->mMapType < EMapType::FarmPlant ? item : nullptr;
}
static MapData* GetMapPropByGrid(MapMgr& map, int32_t x, int32_t z, int32_t index) {
    MapGrid* const grid = map.grid().find(x, z);
    return grid && static_cast<size_t>(index) < grid->items().size() ? grid->items()[size_t(index)].get() : nullptr;
}
static int32_t GetGridCount(MapMgr& map, int32_t x, int32_t z) {
    MapGrid* const grid = map.grid().find(x, z);
    return grid ? static_cast<int32_t>(grid->items().size()) : 0;
}

template <CellSet MapMgr::*Area>
static auto keysOf = property(+[](MapMgr& map) { return (map.*Area).keys(); });

static ClassBinding<MapMgr> mapMgr("Game.Map.MapMgr", {
    {"GetInstance", property(&MapMgr::GetInstance)},
    {"mMapCfg", &MapMgr::mMapCfg},
    {"sUid", &MapMgr::sUid},
    {"mModel", &MapMgr::mModel},
    {"mEffect", &MapMgr::mEffect},
    {"mProp", &MapMgr::mProp},
    {"mCenterPos", property(+[](MapMgr& self) { return self.mCenterPos; }, &MapMgr::UpdateMajorPos)},
    {"mBossCenterPos", &MapMgr::mBossCenterPos},
    {"mBossEffect", property(+[](MapMgr& self) { return self.mBossEffect.get(); })},
    {"mSearchRange", &MapMgr::mSearchRange},
    {"mSize", &MapMgr::mSize},
    {"mReformDict", keysOf<&MapMgr::mReformDict>},
    {"mEventDict", keysOf<&MapMgr::mEventDict>},
    {"mBossPointDict", keysOf<&MapMgr::mBossPointDict>},
    {"mPotPointLst", &MapMgr::mPotPointLst},
    {"mItemDict", property(+[](MapMgr& self) {
         OrderedMap<int32_t, Ref<MapData>> listed;  // scripts may keep references to items that are gone
         for (MapData* item : self.items())
             if (item->mIsListed) listed[item->mUid] = item;
         return listed;
     })},
    {"mNodes", property(+[](MapMgr& self) { return self.nodes().all(); })},
    {"mGridDict", property(+[](MapMgr& self) { return self.grid().all(); })},
    {"GetIndexByPos", method([](MapMgr&, int32_t x, int32_t z) { return toCellKey(x, z); })},
    {"GetPosByIndex", method([](MapMgr&, int32_t key) {
         const auto bits = static_cast<uint32_t>(key);
         return Vec3{static_cast<float>(bits & 0xFFFF), 0, static_cast<float>(bits >> 16)};
     })},
    {"WorldToFgui", method([](MapMgr&, Vec3 pos) { return worldToUi(pos).value_or(Vec2()); })},
    {"CheckCanBornMonster", &MapMgr::CheckCanBornMonster},
    {"CheckEventPointInMap", &MapMgr::CheckEventPointInMap},
    {"CalacPotPoints", &MapMgr::CalacPotPoints},
    {"CalacEventPoint", &MapMgr::CalacEventPoint},
    {"calacBossCenterPos", &MapMgr::calacBossCenterPos},
    {"AddBossEffect", &MapMgr::AddBossEffect},
    {"RemoveBossEffect", &MapMgr::RemoveBossEffect},
    {"rebuildObstacles", &MapMgr::rebuildObstacles},
    {"PlayBossAudio", &MapMgr::PlayBossAudio},
    {"PlayNormalAudio", &MapMgr::PlayNormalAudio},
    {"addProps", &MapMgr::addProps},
    {"GetMapItem", &MapMgr::GetMapItem},
    {"AddMapItem", &MapMgr::AddMapItem},
    {"RemoveMapItem", &MapMgr::RemoveMapItem},
    {"AddItem2Grid", &MapMgr::AddItem2Grid},
    {"RemoveItem2Grid", method([](MapMgr& self, int32_t x, int32_t z, MapData& item) {
         if (MapGrid* grid = self.grid().find(x, z)) grid->Remove(item);
     })},
    {"AddToNode", &MapMgr::AddToNode},
    {"RemoveNode", method([](MapMgr& self, int32_t id, MapData& item) {
         if (MapNode* node = self.nodes().find(CellKey(id))) node->Remove(item);
     })},
    {"GetGridCount", method(GetGridCount)},
    {"GetMapPropByGrid", method(GetMapPropByGrid)},
    {"GetBuildOrFarm", method(GetBuildOrFarm)},
    {"Trigger", method([](MapMgr& self, RecordPtr<Bounds> detector, std::function<void(MapData*)> handler) {
         self.Trigger(*detector, [&](MapData& item) { handler(&item); });
     })},
    {"UpdateMajorPos", &MapMgr::UpdateMajorPos},
    {"SetSearchRange", &MapMgr::SetSearchRange},
    {"SetSearchRangeMult", &MapMgr::SetSearchRangeMult},
    {"CheckMajorNearItems", &MapMgr::CheckMajorNearItems},
    {"CheckDashNearItems", &MapMgr::CheckDashNearItems},
    {"CollectMapItems", &MapMgr::CollectMapItems},
    {"CollectExpItems", &MapMgr::CollectExpItems},
});
