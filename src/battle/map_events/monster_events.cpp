// Events that spawn monsters.
#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/random.h"
#include "battle/core/table_rows.h"
#include "battle/map/map_mgr.h"
#include "battle/map_events/event_binding.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "config/tables/units.h"

namespace {
/// Spawns a monster, which stays after the event.
struct MapMonsterEvent : MapEvent {
    PooledRef<LogicMonster> mMonster;
    bool mWasSpawned = false;  ///< false if no monster could be spawned: the event cannot be won then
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

/// Survive until the time is over; then the monster disappears.
struct MapTimeMonsterEvent : MapMonsterEvent {
    UpdateResult updateEvent(float dt, int32_t) override {
        if (!mWasSpawned) return UpdateResult::Finished;
        return countDown(mTime, dt) ? win() : UpdateResult::Continue;
    }
    void HandleEventSuccess() override {
        if (isMonsterAlive()) removeMonster();
        MapEvent::HandleEventSuccess();
    }
};

/// Kill a monster with valuable drops before the time is over.
struct MapDiaoLuoMonsterEvent : MapMonsterEvent {
    UpdateResult updateEvent(float dt, int32_t) override {
        if (!mWasSpawned) return UpdateResult::Finished;
        const UpdateResult result = finishIf(countDown(mTime, dt));
        return isMonsterAlive() ? result : win();
    }
    void HandleEventSuccess() override {
        removeMonster();
        MapEvent::HandleEventSuccess();
    }
};

/// A totem, which uses its first skill while it stands and its second one after it was defeated. Monsters
/// of other classes are left alone.
struct MapTuTengEvent : MapMonsterEvent {
    bool mMonsterEffect = true;  ///< false once the totem has switched to its second skill
    LogicTuTengMonster* totem() const { return dynamic_cast<LogicTuTengMonster*>(mMonster.get()); }
    void onBegin() override {
        MapMonsterEvent::onBegin();
        if (!totem()) mMonster = {};
        if (!mMonster) return;
        mMonster->UseRotation(directionTo(mMonster->Pos(), MapMgr::GetInstance().mCenterPos));
        mMonster->CreateSkill(0);
    }
    UpdateResult updateEvent(float dt, int32_t) override {
        if (countDown(mTime, dt)) {
            removeMonster();
            return UpdateResult::Finished;
        }
        if (mMonsterEffect && mMonster && !totem()->mEffectMonster) {
            mMonsterEffect = false;
            mMonster->mSkillLst.clear();
            mMonster->CreateSkill(1);
        }
        return UpdateResult::Continue;
    }
};

// ------------------------------------------------------------------ groups of monsters

/// A circle of rotating mirrors around the hero, each of which faces the next one at first. They disappear when the time is over.
struct MapJingQueMiaoZhunEvent : MapEvent {
    struct Mirror {
        PooledRef<LogicMonster> monster;
        float angle;
    };
    std::vector<Mirror> mMonsterLst;
    float mAngleSpeed = 0;  ///< degrees per second

    void onBegin() override {
        constexpr float Margin = 20;
        mAngleSpeed = mCfg->anglespeed;
        const MapMgr& map = MapMgr::GetInstance();
        const auto clampToMap = [](float value, float size) { return value <= Margin ? Margin : std::min(value, size - Margin); };
        const Vec3 center{clampToMap(mEventPos.x, map.mMapCfg->w), mEventPos.y, clampToMap(mEventPos.z, map.mMapCfg->h)};
        forEachDirection(Right, wholeDegreeStep(mCfg->count), mCfg->count, [&](Vec3 direction) {
            if (LogicMonster* mirror = UnitMgr::GetInstance().AddMonster(mCfg->monsterid, center + direction * mCfg->radius))
                mMonsterLst.push_back({mirror, 0});
        });
        for (size_t i = 0; i < mMonsterLst.size(); ++i) {
            const Mirror& next = mMonsterLst[(i + 1) % mMonsterLst.size()];
            const Vec3 direction = directionTo(mMonsterLst[i].monster->Pos(), next.monster->Pos());
            mMonsterLst[i].angle = angleOf(direction);
            mMonsterLst[i].monster->UseRotation(direction);
        }
    }
    std::vector<LogicMonster*> monsters() const {
        std::vector<LogicMonster*> all;
        for (const Mirror& mirror : mMonsterLst)
            if (mirror.monster) all.push_back(mirror.monster.get());
        return all;
    }
    UpdateResult updateEvent(float dt, int32_t) override {
        std::erase_if(mMonsterLst, [](const Mirror& mirror) { return !mirror.monster || mirror.monster->Die(); });
        for (Mirror& mirror : mMonsterLst) {
            mirror.angle += mAngleSpeed * RadiansPerDegree * dt;
            mirror.monster->Rotation(directionFromAngle(mirror.angle));
        }
        if (!countDown(mTime, dt)) return UpdateResult::Continue;
        for (const Mirror& mirror : std::exchange(mMonsterLst, {}))
            if (mirror.monster) UnitMgr::GetInstance().RemoveEventMonster(*mirror.monster);
        return UpdateResult::Finished;
    }
};

/// Base of events that repeatedly spawn monsters around the hero's position at the start of the event.
class WaveEvent : public MapEvent {
   public:
    int32_t mPerCount = 0;  ///< monsters per wave
    float mInterval = 0;    ///< seconds until the next wave

   protected:
    void onBegin() override { mPerCount = toInt(valueAt(mCfg->propertyvalues, 0)); }
    UpdateResult updateEvent(float dt, int32_t kills) override {
        if (MapEvent::updateEvent(dt, kills) == UpdateResult::Finished) return UpdateResult::Finished;
        if (!intervalElapsed(mInterval, dt, valueAt(mCfg->propertyvalues, 1))) return UpdateResult::Continue;
        bornPerMonsters();
        return UpdateResult::Continue;
    }
    virtual void bornPerMonsters() = 0;
    /// Spawns a monster that keeps walking in a direction. Only flying monsters can spawn outside of the spawn areas.
    void spawnWalking(Vec3 pos, Vec3 direction) const {
        const auto row = findRow<MonsterConfig>(mCfg->monsterid);
        if (!row || (!row->flightunit && !MapMgr::GetInstance().CheckCanBornMonster(pos))) return;
        if (LogicMonster* monster = UnitMgr::GetInstance().AddMonster(row->id, pos)) monster->SetMoveDirect(direction);
    }
};

/// Waves of monsters in a line, which walks across the position.
struct MapLineMonsterEvent : WaveEvent {
    Vec3 mStartDir;
    void onBegin() override {
        WaveEvent::onBegin();
        mStartDir = randomDirection();
    }
    void bornPerMonsters() override {
        const Vec3 center = mEventPos + mStartDir * mCfg->radius, sideways{mStartDir.z, 0, -mStartDir.x};
        spawnWalking(center, mStartDir * -1);
        const float distance = valueAt(mCfg->propertyvalues, 2);
        for (const float side : {1.0f, -1.0f})
            for (int32_t i = 1; i <= mPerCount / 2; ++i)
                spawnWalking(center + sideways * (side * distance * static_cast<float>(i)), mStartDir * -1);
    }
};
/// Waves of monsters in a circle, which walk to its center.
struct MapRoundMonsterEvent : WaveEvent {
    void bornPerMonsters() override {
        const float angleStep = fullCircleStep(mPerCount);
        forEachDirection(turned(Right, angleStep), angleStep, mPerCount,
                         [this](Vec3 direction) { spawnWalking(mEventPos + direction * mCfg->radius, direction * -1); });
    }
};

EventBinding<MapJingQueMiaoZhunEvent> jingQue({EMapEventType::JingQueMiaoZhun}, "Game.MapJingQueMiaoZhunEvent",
                                              {{"monsterid"}, {"count"}}, {
    {"mMonsterLst", property(&MapJingQueMiaoZhunEvent::monsters)},
    {"mAngleSpeed", &MapJingQueMiaoZhunEvent::mAngleSpeed},
});
BattleClassBinding<WaveEvent, MapEvent> wave("Game.MapWaveEvent", {FIELDS(WaveEvent, mPerCount, mInterval)});
EventBinding<MapLineMonsterEvent, WaveEvent> line({EMapEventType::LineMonsterEvent}, "Game.MapLineMonsterEvent",
                                                  {{"monsterid"}, {"propertyvalues", 2}});
EventBinding<MapRoundMonsterEvent, WaveEvent> ring({EMapEventType::RoundMonsterEvent}, "Game.MapRoundMonsterEvent",
                                                   {{"monsterid"}, {"propertyvalues", 2}});

EventBinding<MapMonsterEvent> monster({EMapEventType::Monster}, "Game.MapMonsterEvent", {{"monsterid"}}, {
    {"mMonster", property(+[](MapMonsterEvent& self) { return self.mMonster.get(); })},
});
EventBinding<MapTimeMonsterEvent, MapMonsterEvent> timeMonster({EMapEventType::TimeMonster, EMapEventType::LvWuMonster},
                                                               "Game.MapTimeMonsterEvent", {{"monsterid"}});
EventBinding<MapDiaoLuoMonsterEvent, MapMonsterEvent> diaoLuo({EMapEventType::DiaoLuoMonster}, "Game.MapDiaoLuoMonsterEvent",
                                                              {{"monsterid"}});
EventBinding<MapTuTengEvent, MapMonsterEvent> tuTeng({EMapEventType::TuTeng}, "Game.MapTuTengEvent", {{"monsterid"}}, {
    {"mMonsterEffect", &MapTuTengEvent::mMonsterEffect},
});
}  // namespace
