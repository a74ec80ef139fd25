// Props that do something by themselves while they lie there.
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/logic_hero.h"
#include "platform/scene/animator.h"

namespace {
/// Strengthens who takes it. It blinks for its last three seconds.
struct MapBuffProp : MapData {
    float mTime = 0, mStayTime = 0;
    void begin() override {
        MapData::begin();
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

/// Comes to the hero after a second, wherever he is.
struct MapItemProp : MapData {
    float mTime = 1;
    Held<EffectItem> mEffect{*this};
    void begin() override {
        MapData::begin();
        mCanSelect = false;
        mEffect = showOnMap(mCfg->effectId, center);
    }
    Run onUpdate(float dt) override {
        if (mTime <= 0 || (mTime -= dt) > 0) return Run::On;
        mRender ? flyTo(MapMgr::GetInstance().mCenterPos) : arriveNow();
        return Run::On;
    }
    void arrive(LogicHero&) override { count(); }
};

Known<MapData, MapBuffProp> buffProp(PoolEnum::MapBuffProp);
Known<MapData, MapItemProp> itemProp(PoolEnum::MapItemProp);
}  // namespace
