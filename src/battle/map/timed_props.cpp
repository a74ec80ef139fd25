// Pickups that change while they lie on the map, until they are picked up.
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/map/map_prop.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "platform/scene/animator.h"

namespace {
/// Gives the hero a buff. Blinks during its last seconds; without a time it stays.
struct MapBuffProp : MapProp {
    float mTime = 0, mStayTime = 0;
    void onBegin() override {
        mTime = mCfg->time;
        mStayTime = mTime - GameConsts::sPropBlingTime;
    }
    UpdateResult onUpdate(float dt) override {
        if (mTime <= 0 || !mCanSelect) return UpdateResult::Continue;
        if (mStayTime > 0 && countDown(mStayTime, dt) && mRender)
            if (Animator* animator = mRender->object().getInChildren<Animator>()) animator->set(parameterId("bling"), 1);
        return finishIf(countDown(mTime, dt));
    }
    void onPickedUp(LogicHero& hero) override {
        hero.AddBuff(mCfg->buffId);
        spawnEffect(mCfg->effectId, MapMgr::GetInstance().mCenterPos);
    }
};

/// A pickup with an effect below it.
struct ShiningProp : MapProp {
    OwningPooledRef<EffectItem> mEffect{*this};
    void Show(bool anim) override {
        MapProp::Show(anim);
        if (!mEffect) mEffect = spawnEffect(mCfg->effectId, center);
    }
};

/// Flies to the hero after one second from any distance. Cannot be picked up before.
struct MapItemProp : ShiningProp {
    float mTime = 1;
    void onBegin() override { mCanSelect = false; }
    void addToMap() override {}
    UpdateResult onUpdate(float dt) override {
        if (mTime <= 0 || !countDown(mTime, dt)) return UpdateResult::Continue;
        mRender ? flyTo(MapMgr::GetInstance().mCenterPos) : pickUpNow();
        return UpdateResult::Continue;
    }
    void RemovePropItem(Vec3) override {}
    void onPickedUp(LogicHero&) override { countPickup(); }
};

/// Gives the hero a buff. Disappears when a monster touches it. Has no type in the tables: scripts create it.
struct MapLvQuanProp : ShiningProp {
    float mInterval = 0;
    static MapLvQuanProp* make() {
        return static_cast<MapLvQuanProp*>(&MapMgr::GetInstance().addItem(BattleObjectPtr<MapData>(new MapLvQuanProp)));
    }
    UpdateResult onUpdate(float dt) override {
        if (!mCanSelect || !intervalElapsed(mInterval, dt, 0.1f)) return UpdateResult::Continue;
        return continueIf(unitsInCircle(center, 0.5f, GameConsts::monsterMask).count == 0);
    }
    void onPickedUp(LogicHero& hero) override {
        countPickup();
        hero.AddBuff(mCfg->buffId);
    }
};

TypeBinding<MapBuffProp, MapProp> buffProp(PoolEnum::MapBuffProp, "Game.Map.MapBuffProp", {{"mTime", &MapBuffProp::mTime}});
TypeBinding<MapItemProp, MapProp> itemProp(PoolEnum::MapItemProp, "Game.Map.MapItemProp", {{"mTime", &MapItemProp::mTime}});
BattleClassBinding<MapLvQuanProp, MapProp> lvQuanProp("Game.Map.MapLvQuanProp", {
    {"new", &MapLvQuanProp::make},
    {"mInterval", &MapLvQuanProp::mInterval},
});
}  // namespace
