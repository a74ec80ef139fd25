// Events that bring monsters.
#include "battle/core/type_binding.h"
#include "battle/map/types.h"
#include "battle/map/map_event.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "config/tables/units.h"

namespace {
/// One more monster, which stays.
struct MapMonsterEvent : MapEvent {
    PooledRef<LogicMonster> mMonster;
    bool mWasSpawned = false;  ///< where nobody came, nobody is beaten
    void onBegin() override {
        mEventPos = calacEventBornPos();
        mMonster = UnitMgr::GetInstance().AddMonster(mCfg->monsterid, mEventPos);
        mWasSpawned = static_cast<bool>(mMonster);
    }
    bool isMonsterAlive() const { return mMonster && !mMonster->Die(); }
    void removeMonster() {
        if (mMonster) UnitMgr::GetInstance().RemoveEventMonster(*mMonster);
    }
};

/// One to be outlived.
struct MapTimeMonsterEvent : MapMonsterEvent {
    UpdateResult updateEvent(float dt, int32_t) override {
        if (!mWasSpawned) return UpdateResult::Over;
        return (mTime -= dt) > 0 ? UpdateResult::On : win();
    }
    void HandleEventSuccess() override {
        if (isMonsterAlive()) removeMonster();
        MapEvent::HandleEventSuccess();
    }
};

/// One to be killed before it is gone, full of loot.
struct MapDiaoLuoMonsterEvent : MapMonsterEvent {
    UpdateResult updateEvent(float dt, int32_t) override {
        if (!mWasSpawned) return UpdateResult::Over;
        mTime -= dt;
        return isMonsterAlive() ? continueIf(mTime > 0) : win();
    }
    void HandleEventSuccess() override {
        removeMonster();
        MapEvent::HandleEventSuccess();
    }
};

/// A totem: as long as it stands it does one thing, beaten another. A monster that is none is left to itself.
struct MapTuTengEvent : MapMonsterEvent {
    bool mMonsterEffect = true;
    LogicTuTengMonster* totem() const { return dynamic_cast<LogicTuTengMonster*>(mMonster.get()); }
    void onBegin() override {
        MapMonsterEvent::onBegin();
        if (!totem()) mMonster = {};
        if (!mMonster) return;
        mMonster->UseRotation(directionTo(mMonster->Pos(), MapMgr::GetInstance().mCenterPos));
        mMonster->CreateSkill(0);
    }
    UpdateResult updateEvent(float dt, int32_t) override {
        if ((mTime -= dt) <= 0) {
            removeMonster();
            return UpdateResult::Over;
        }
        if (mMonsterEffect && mMonster && !totem()->mEffectMonster) {
            mMonsterEffect = false;
            mMonster->mSkillLst.clear();
            mMonster->CreateSkill(1);
        }
        return UpdateResult::On;
    }
};

// ------------------------------------------------------------------ many at once

/// Mirrors around the hero, each of which looks at the next one. Their light turns, and he has to outlast them.
struct MapJingQueMiaoZhunEvent : MapEvent {
    struct Mirror {
        PooledRef<LogicMonster> monster;
        float angle;
    };
    std::vector<Mirror> mMonsterLst;

    void onBegin() override {
        constexpr float Edge = 20;
        const MapMgr& map = MapMgr::GetInstance();
        const auto inside = [](float at, float size) { return at <= Edge ? Edge : std::min(at, size - Edge); };
        const Vec3 middle{inside(mEventPos.x, map.mMapCfg->w), mEventPos.y, inside(mEventPos.z, map.mMapCfg->h)};
        forEachDirection(0, wholeDegreeStep(mCfg->count), mCfg->count, [&](Vec3 way) {
            if (LogicMonster* one = UnitMgr::GetInstance().AddMonster(mCfg->monsterid, middle + way * mCfg->radius))
                mMonsterLst.push_back({one, 0});
        });
        for (size_t i = 0; i < mMonsterLst.size(); ++i) {
            const Vec3 way = directionTo(mMonsterLst[i].monster->Pos(), mMonsterLst[(i + 1) % mMonsterLst.size()].monster->Pos());
            mMonsterLst[i].angle = angleOf(way);
            mMonsterLst[i].monster->UseRotation(way);
        }
    }
    UpdateResult updateEvent(float dt, int32_t) override {
        std::erase_if(mMonsterLst, [](const Mirror& one) { return !one.monster || one.monster->Die(); });
        for (Mirror& one : mMonsterLst) one.monster->Rotation(directionFromAngle(one.angle += mCfg->anglespeed * RadiansPerDegree * dt));
        if ((mTime -= dt) > 0) return UpdateResult::On;
        for (const Mirror& one : mMonsterLst) UnitMgr::GetInstance().RemoveEventMonster(*one.monster);
        return UpdateResult::Over;
    }
};

/// Monsters that come again and again, from where the hero was when it began.
class WaveEvent : public MapEvent {
   protected:
    int32_t mPerCount = 0;
    void onBegin() override { mPerCount = clampCount(toInt(valueAt(mCfg->propertyvalues, 0))); }
    UpdateResult updateEvent(float dt, int32_t kills) override {
        if (MapEvent::updateEvent(dt, kills) == UpdateResult::Over) return UpdateResult::Over;
        if (intervalElapsed(mInterval, dt, valueAt(mCfg->propertyvalues, 1))) bornPerMonsters();
        return UpdateResult::On;
    }
    virtual void bornPerMonsters() = 0;
    /// One that walks on into a direction; nobody where monsters cannot be born, unless they fly.
    void spawnWalking(Vec3 pos, Vec3 direction) const {
        const auto row = findRow<MonsterConfig>(mCfg->monsterid);
        if (!row || (!row->flightunit && !MapMgr::GetInstance().CheckCanBornMonster(pos))) return;
        if (LogicMonster* monster = UnitMgr::GetInstance().AddMonster(row->id, pos)) monster->SetMoveDirect(direction);
    }

   private:
    float mInterval = 0;
};

/// In a line, which crosses the place.
struct MapLineMonsterEvent : WaveEvent {
    Vec3 mStartDir;
    void onBegin() override {
        WaveEvent::onBegin();
        mStartDir = randomDirection();
    }
    void bornPerMonsters() override {
        const Vec3 middle = mEventPos + mStartDir * mCfg->radius, aside{mStartDir.z, 0, -mStartDir.x};
        spawnWalking(middle, mStartDir * -1);
        for (const float side : {1.0f, -1.0f})
            for (int32_t i = 1; i <= mPerCount / 2; ++i)
                spawnWalking(middle + aside * (side * valueAt(mCfg->propertyvalues, 2) * static_cast<float>(i)), mStartDir * -1);
    }
};
/// In a ring, which closes.
struct MapRoundMonsterEvent : WaveEvent {
    void bornPerMonsters() override {
        const float step = fullCircleStep(mPerCount);
        forEachDirection(step * RadiansPerDegree, step, mPerCount, [this](Vec3 way) { spawnWalking(mEventPos + way * mCfg->radius, way * -1); });
    }
};

TypeBinding<MapJingQueMiaoZhunEvent> jingQue(EMapEventType::JingQueMiaoZhun, "Game.MapJingQueMiaoZhunEvent");
TypeBinding<MapLineMonsterEvent> line(EMapEventType::LineMonsterEvent, "Game.MapLineMonsterEvent");
TypeBinding<MapRoundMonsterEvent> ring(EMapEventType::RoundMonsterEvent, "Game.MapRoundMonsterEvent");

TypeBinding<MapMonsterEvent> monster(EMapEventType::Monster, "Game.MapMonsterEvent", {
    {"mMonster", property(+[](MapMonsterEvent& self) { return self.mMonster.get(); })},
});
TypeBinding<MapTimeMonsterEvent, MapMonsterEvent> timeMonster({EMapEventType::TimeMonster, EMapEventType::LvWuMonster}, "Game.MapTimeMonsterEvent");
TypeBinding<MapDiaoLuoMonsterEvent, MapMonsterEvent> diaoLuo(EMapEventType::DiaoLuoMonster, "Game.MapDiaoLuoMonsterEvent");
TypeBinding<MapTuTengEvent, MapMonsterEvent> tuTeng(EMapEventType::TuTeng, "Game.MapTuTengEvent", {
    {"mMonsterEffect", &MapTuTengEvent::mMonsterEffect},
});
}  // namespace
