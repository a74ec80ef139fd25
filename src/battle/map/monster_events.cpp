// Events that bring monsters.
#include "battle/define.h"
#include "battle/map/kinds.h"
#include "battle/map/map_event.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "config/tables/units.h"

namespace {
/// One more monster, which stays.
struct MapMonsterEvent : MapEvent {
    Lease<LogicMonster> mMonster;
    bool mHasCome = false;  ///< where nobody came, nobody is beaten
    void begin() override {
        mEventPos = calacEventBornPos();
        mMonster = UnitMgr::GetInstance().AddMonster(mCfg->monsterid, mEventPos);
        mHasCome = static_cast<bool>(mMonster);
    }
    bool lives() const { return mMonster && !mMonster->Die(); }
    void takeAway() {
        if (mMonster) UnitMgr::GetInstance().RemoveEventMonster(*mMonster);
    }
};

/// One to be outlived.
struct MapTimeMonsterEvent : MapMonsterEvent {
    Run step(float dt, int32_t) override {
        if (!mHasCome) return Run::Over;
        return (mTime -= dt) > 0 ? Run::On : win();
    }
    void HandleEventSuccess() override {
        if (lives()) takeAway();
        MapEvent::HandleEventSuccess();
    }
};

/// One to be killed before it is gone, full of loot.
struct MapDiaoLuoMonsterEvent : MapMonsterEvent {
    Run step(float dt, int32_t) override {
        if (!mHasCome) return Run::Over;
        mTime -= dt;
        return lives() ? runs(mTime > 0) : win();
    }
    void HandleEventSuccess() override {
        takeAway();
        MapEvent::HandleEventSuccess();
    }
};

/// A totem: as long as it stands it does one thing, beaten another. A monster that is none is left to itself.
struct MapTuTengEvent : MapMonsterEvent {
    bool mMonsterEffect = true;
    LogicTuTengMonster* totem() const { return dynamic_cast<LogicTuTengMonster*>(mMonster.get()); }
    void begin() override {
        MapMonsterEvent::begin();
        if (!totem()) mMonster = {};
        if (!mMonster) return;
        mMonster->UseRotation(toward(mMonster->Pos(), MapMgr::GetInstance().mCenterPos));
        mMonster->CreateSkill(0);
    }
    Run step(float dt, int32_t) override {
        if ((mTime -= dt) <= 0) {
            takeAway();
            return Run::Over;
        }
        if (mMonsterEffect && mMonster && !totem()->mEffectMonster) {
            mMonsterEffect = false;
            mMonster->mSkillLst.clear();
            mMonster->CreateSkill(1);
        }
        return Run::On;
    }
};

// ------------------------------------------------------------------ many at once

/// Mirrors around the hero, each of which looks at the next one. Their light turns, and he has to outlast them.
struct MapJingQueMiaoZhunEvent : MapEvent {
    struct Mirror {
        Lease<LogicMonster> monster;
        float angle;
    };
    std::vector<Mirror> mMonsterLst;

    void begin() override {
        constexpr float Edge = 20;
        const MapMgr& map = MapMgr::GetInstance();
        const auto inside = [](float at, float size) { return at <= Edge ? Edge : std::min(at, size - Edge); };
        const Vec3 middle{inside(mEventPos.x, map.mMapCfg->w), mEventPos.y, inside(mEventPos.z, map.mMapCfg->h)};
        spread(0, wholeStepOf(mCfg->count), mCfg->count, [&](Vec3 way) {
            if (LogicMonster* one = UnitMgr::GetInstance().AddMonster(mCfg->monsterid, middle + way * mCfg->radius))
                mMonsterLst.push_back({one, 0});
        });
        for (size_t i = 0; i < mMonsterLst.size(); ++i) {
            const Vec3 way = toward(mMonsterLst[i].monster->Pos(), mMonsterLst[(i + 1) % mMonsterLst.size()].monster->Pos());
            mMonsterLst[i].angle = angleOf(way);
            mMonsterLst[i].monster->UseRotation(way);
        }
    }
    Run step(float dt, int32_t) override {
        std::erase_if(mMonsterLst, [](const Mirror& one) { return !one.monster || one.monster->Die(); });
        for (Mirror& one : mMonsterLst) one.monster->Rotation(directionAt(one.angle += mCfg->anglespeed * Radian * dt));
        if ((mTime -= dt) > 0) return Run::On;
        for (const Mirror& one : mMonsterLst) UnitMgr::GetInstance().RemoveEventMonster(*one.monster);
        return Run::Over;
    }
};

/// Monsters that come again and again, from where the hero was when it began.
class WaveEvent : public MapEvent {
   protected:
    int32_t mPerCount = 0;
    void begin() override { mPerCount = bearable(toInt(valueAt(mCfg->propertyvalues, 0))); }
    Run step(float dt, int32_t kills) override {
        if (MapEvent::step(dt, kills) == Run::Over) return Run::Over;
        if (due(mInterval, dt, valueAt(mCfg->propertyvalues, 1))) bornPerMonsters();
        return Run::On;
    }
    virtual void bornPerMonsters() = 0;
    /// One that walks on into a direction; nobody where monsters cannot be born, unless they fly.
    void born(Vec3 pos, Vec3 direction) const {
        const auto row = rowOf<MonsterConfig>(mCfg->monsterid);
        if (!row || (!row->flightunit && !MapMgr::GetInstance().CheckCanBornMonster(pos))) return;
        if (LogicMonster* monster = UnitMgr::GetInstance().AddMonster(row->id, pos)) monster->SetMoveDirect(direction);
    }

   private:
    float mInterval = 0;
};

/// In a line, which crosses the place.
struct MapLineMonsterEvent : WaveEvent {
    Vec3 mStartDir;
    void begin() override {
        WaveEvent::begin();
        mStartDir = somewhere();
    }
    void bornPerMonsters() override {
        const Vec3 middle = mEventPos + mStartDir * mCfg->radius, aside{mStartDir.z, 0, -mStartDir.x};
        born(middle, mStartDir * -1);
        for (const float side : {1.0f, -1.0f})
            for (int32_t i = 1; i <= mPerCount / 2; ++i)
                born(middle + aside * (side * valueAt(mCfg->propertyvalues, 2) * static_cast<float>(i)), mStartDir * -1);
    }
};
/// In a ring, which closes.
struct MapRoundMonsterEvent : WaveEvent {
    void bornPerMonsters() override {
        const float step = stepOf(mPerCount);
        spread(step * Radian, step, mPerCount, [this](Vec3 way) { born(mEventPos + way * mCfg->radius, way * -1); });
    }
};

Kind<MapJingQueMiaoZhunEvent> jingQue(EMapEventType::JingQueMiaoZhun, "Game.MapJingQueMiaoZhunEvent");
Kind<MapLineMonsterEvent> line(EMapEventType::LineMonsterEvent, "Game.MapLineMonsterEvent");
Kind<MapRoundMonsterEvent> ring(EMapEventType::RoundMonsterEvent, "Game.MapRoundMonsterEvent");

Kind<MapMonsterEvent> monster(EMapEventType::Monster, "Game.MapMonsterEvent", {
    {"mMonster", getter(+[](MapMonsterEvent& self) { return self.mMonster.get(); })},
});
Kind<MapTimeMonsterEvent, MapMonsterEvent> timeMonster({EMapEventType::TimeMonster, EMapEventType::LvWuMonster}, "Game.MapTimeMonsterEvent");
Kind<MapDiaoLuoMonsterEvent, MapMonsterEvent> diaoLuo(EMapEventType::DiaoLuoMonster, "Game.MapDiaoLuoMonsterEvent");
Kind<MapTuTengEvent, MapMonsterEvent> tuTeng(EMapEventType::TuTeng, "Game.MapTuTengEvent", {
    {"mMonsterEffect", &MapTuTengEvent::mMonsterEffect},
});
}  // namespace
