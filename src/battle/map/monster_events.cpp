// Events that bring monsters.
#include "battle/map/map_event.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"

namespace {
/// One more monster, which stays.
struct MapMonsterEvent : MapEvent {
    Lease<LogicMonster> mMonster;
    void begin() override {
        mEventPos = calacEventBornPos();
        mMonster = UnitMgr::GetInstance().AddMonster(mCfg->monsterid, mEventPos);
        if (!mMonster) mTime = 0;
    }
    bool lives() const { return mMonster && !mMonster->Die(); }
    void takeAway() {
        if (mMonster) UnitMgr::GetInstance().RemoveEventMonster(*mMonster);
    }
};

/// One to be outlived.
struct MapTimeMonsterEvent : MapMonsterEvent {
    Run step(float dt, int32_t) override { return (mTime -= dt) > 0 ? Run::On : win(); }
    void HandleEventSuccess() override {
        if (lives()) takeAway();
        MapEvent::HandleEventSuccess();
    }
};

/// One to be killed before it is gone, full of loot.
struct MapDiaoLuoMonsterEvent : MapMonsterEvent {
    Run step(float dt, int32_t) override {
        if (mTime <= 0) return Run::Over;
        mTime -= dt;
        return lives() ? runs(mTime > 0) : win();
    }
    void HandleEventSuccess() override {
        takeAway();
        MapEvent::HandleEventSuccess();
    }
};

/// A totem: as long as it stands it does one thing, beaten another.
struct MapTuTengEvent : MapMonsterEvent {
    bool mMonsterEffect = true;
    LogicTuTengMonster* totem() const { return dynamic_cast<LogicTuTengMonster*>(mMonster.get()); }
    void begin() override {
        MapMonsterEvent::begin();
        if (!mMonster) return;
        mMonster->UseRotation(toward(mMonster->Pos(), UnitMgr::GetInstance().mMajor->Pos()));
        mMonster->CreateSkill(0);
    }
    Run step(float dt, int32_t) override {
        if ((mTime -= dt) <= 0) {
            takeAway();
            return Run::Over;
        }
        if (mMonsterEffect && totem() && !totem()->mEffectMonster) {
            mMonsterEffect = false;
            mMonster->mSkillLst.clear();
            mMonster->CreateSkill(1);
        }
        return Run::On;
    }
};

Known<MapEvent, MapMonsterEvent> monster(EMapEventType::Monster);
Known<MapEvent, MapTimeMonsterEvent> timeMonster(EMapEventType::TimeMonster, EMapEventType::LvWuMonster);
Known<MapEvent, MapDiaoLuoMonsterEvent> diaoLuo(EMapEventType::DiaoLuoMonster);
Known<MapEvent, MapTuTengEvent> tuTeng(EMapEventType::TuTeng);
}  // namespace
