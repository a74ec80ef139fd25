#include "battle/map/map_mgr.h"

#include "battle/strike.h"
#include "foundation/log.h"
#include "platform/class_table.h"

void MapMgr::initSceneRoot() {
    SceneObject* const root = SceneObject::find("sceneRoot");
    if (!root) return;
    mModel = root->transform().find("model");
    mEffect = root->transform().find("effect");
    mProp = root->transform().find("prop");
}

MapData* MapMgr::addProps(Vec3 pos, int32_t id, bool) {
    const std::shared_ptr<MapPropCfgItem> row = rowOf<MapPropConfig>(id);
    if (!row) Log::e("掉落配置为空。。。。。。。id=", id);
    New<MapData> prop = row ? Kinds<MapData>::make(row->poolType) : nullptr;
    if (!prop) return nullptr;
    prop->initData(row, sUid++, pos);
    return &mItems.add(std::move(prop));
}

void MapMgr::onUpdate(float dt) {
    mItems.step(dt);
    if (!mCheckNear)
        mCheckNear = due(mStayTime, dt, 0.8f);
    else if ((mCheckNearTime -= dt) <= 0)
        CheckDashNearItems(mCenterPos, mReach);
}
/// Where he stands, less is to be found.
void MapMgr::UpdateMajorPos(Vec3 pos) {
    mCenterPos = pos;
    mCheckNear = true;
    mStayTime = 0;
}
void MapMgr::CheckDashNearItems(Vec3 pos, float radius) {
    mCheckNearTime = 0.3f;
    mCheckNear = false;
    for (size_t i = mItems.size(); i-- > 0;) {
        MapData& item = mItems[i];
        if (length(item.center - pos) <= radius && item.mCanSelect && item.CheckInRadius(mCenterPos))
            item.RemovePropItem(mCenterPos + Up * 0.5f);
    }
}

static Define<MapMgr> mapMgr("Game.Map.MapMgr", {
    {"GetInstance", getter(&MapMgr::GetInstance)},
    {"mCenterPos", &MapMgr::mCenterPos},
    {"mBossCenterPos", &MapMgr::mBossCenterPos},
    {"addProps", &MapMgr::addProps},
});
