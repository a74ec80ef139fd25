// Props that do something by themselves while they lie there. One that was taken has stopped doing it.
#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/map/task_prop.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "platform/scene/animator.h"

namespace {
/// Strengthens who takes it. It blinks for its last three seconds; without a time it stays.
struct MapBuffProp : MapProp {
    float mTime = 0, mStayTime = 0;
    void begin() override {
        mTime = mCfg->time;
        mStayTime = mTime - 3;
    }
    Run onUpdate(float dt) override {
        if (mTime <= 0 || !mCanSelect) return Run::On;
        if (mStayTime > 0 && (mStayTime -= dt) <= 0 && mRender)
            if (Animator* animator = mRender->object().getInChildren<Animator>()) animator->set(parameterId("bling"), 1);
        return runs((mTime -= dt) > 0);
    }
    void arrive(LogicHero& hero) override {
        hero.AddBuff(mCfg->buffId);
        showOnMap(mCfg->effectId, MapMgr::GetInstance().mCenterPos);
    }
};

/// Comes to the hero after a second, wherever he is. Nobody finds it before.
struct MapItemProp : MapProp {
    float mTime = 1;
    Held<EffectItem> mEffect{*this};
    void begin() override { mCanSelect = false; }
    void enter() override {}
    void Show(bool anim) override {
        MapProp::Show(anim);
        if (!mEffect) mEffect = showOnMap(mCfg->effectId, center);
    }
    Run onUpdate(float dt) override {
        if (mTime <= 0 || (mTime -= dt) > 0) return Run::On;
        mRender ? flyTo(MapMgr::GetInstance().mCenterPos) : arriveNow();
        return Run::On;
    }
    void RemovePropItem(Vec3) override {}
    void arrive(LogicHero&) override { count(); }
};

Kind<MapBuffProp, MapProp> buffProp(PoolEnum::MapBuffProp, "Game.Map.MapBuffProp", {{"mTime", &MapBuffProp::mTime}});
Kind<MapItemProp, MapProp> itemProp(PoolEnum::MapItemProp, "Game.Map.MapItemProp", {{"mTime", &MapItemProp::mTime}});
}  // namespace

void MapTaskProp::Show(bool) {
    if (!mEffect) mEffect = showOnMap(mCfg->effectId, center);
}
Run MapTaskProp::onUpdate(float dt) { return runs(!mCanSelect || (mTime -= dt) > 0); }
void MapTaskProp::RemovePropItem(Vec3) {
    mCanSelect = false;
    if (!mEffect) return Release();
    mEffect.release();
    ReceiveTask();
}
void MapTaskProp::ReceiveTask() {
    Loop::get().delay(0.2f, this, [this] { arriveNow(); });
}
void MapTaskProp::arrive(LogicHero&) {
    count();
    if (mTaskId > 0) UnitMgr::GetInstance().AddMapEvent(mTaskId);
}

static Kind<MapTaskProp, MapProp> taskProp(PoolEnum::MapTaskProp, "Game.Map.MapTaskProp", {
    {"mTime", &MapTaskProp::mTime},
    {"mTaskId", &MapTaskProp::mTaskId},
    {"InitTaskData", &MapTaskProp::InitTaskData},
    {"ReceiveTask", &MapTaskProp::ReceiveTask},
});
