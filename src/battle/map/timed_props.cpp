// Props that do something by themselves while they lie there. One that was taken has stopped doing it.
#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/map/task_prop.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "platform/scene/animator.h"

namespace {
/// Strengthens who takes it. It blinks for its last seconds; without a time it stays.
struct MapBuffProp : MapProp {
    float mTime = 0, mStayTime = 0;
    void begin() override {
        mTime = mCfg->time;
        mStayTime = mTime - GameConsts::sPropBlingTime;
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

/// An effect lies below it.
struct ShiningProp : MapProp {
    Held<EffectItem> mEffect{*this};
    void Show(bool anim) override {
        MapProp::Show(anim);
        if (!mEffect) mEffect = showOnMap(mCfg->effectId, center);
    }
};

/// Comes to the hero after a second, wherever he is. Nobody finds it before.
struct MapItemProp : ShiningProp {
    float mTime = 1;
    void begin() override { mCanSelect = false; }
    void enter() override {}
    Run onUpdate(float dt) override {
        if (mTime <= 0 || (mTime -= dt) > 0) return Run::On;
        mRender ? flyTo(MapMgr::GetInstance().mCenterPos) : arriveNow();
        return Run::On;
    }
    void RemovePropItem(Vec3) override {}
    void arrive(LogicHero&) override { count(); }
};

/// Strengthens who takes it, and is gone when a monster steps on it. No row leads to one: scripts make it and put it down.
struct MapLvQuanProp : ShiningProp {
    float mInterval = 0;
    static MapLvQuanProp* make() {
        return static_cast<MapLvQuanProp*>(&MapMgr::GetInstance().take(New<MapData>(new MapLvQuanProp)));
    }
    Run onUpdate(float dt) override {
        if (!mCanSelect || !due(mInterval, dt, 0.1f)) return Run::On;
        return runs(around(center, 0.5f, GameConsts::monsterMask).count == 0);
    }
    void arrive(LogicHero& hero) override {
        count();
        hero.AddBuff(mCfg->buffId);
    }
};

Kind<MapBuffProp, MapProp> buffProp(PoolEnum::MapBuffProp, "Game.Map.MapBuffProp", {{"mTime", &MapBuffProp::mTime}});
Kind<MapItemProp, MapProp> itemProp(PoolEnum::MapItemProp, "Game.Map.MapItemProp", {{"mTime", &MapItemProp::mTime}});
DefineOfBattle<MapLvQuanProp, MapProp> lvQuanProp("Game.Map.MapLvQuanProp", {
    {"new", &MapLvQuanProp::make},
    {"mInterval", &MapLvQuanProp::mInterval},
});
}  // namespace

void MapTaskProp::Show(bool) {
    if (!mEffect) mEffect = showOnMap(mCfg->effectId, center);
    mWasShown = static_cast<bool>(mEffect);
}
Run MapTaskProp::onUpdate(float dt) { return runs(!mCanSelect || (mTime -= dt) > 0); }
void MapTaskProp::RemovePropItem(Vec3) {
    mCanSelect = false;
    if (!mWasShown) return Release();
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
