// Events with a goal that the hero must reach in time.
#include "battle/map/map_mgr.h"
#include "battle/map_events/event_binding.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "foundation/log.h"

namespace {
/// Base of these events: shows the countdown and the progress, and drops a reward when the goal is reached.
class GoalEvent : public MapEvent {
   public:
    float mTarget = 0;
    int32_t mShowTime = 0, mRewardId = 0, mInitKillCount = 0, mCurKillCount = 0;
    std::string GetTaskProgress() const override { return formatProgress({mShowTime, progress(), mTarget}); }

   protected:
    virtual int32_t progress() const { return mCurKillCount; }
    void onBegin() override {
        mTarget = valueAt(mCfg->targets, 0);
        mShowTime = toInt(mTime);
        mRewardId = rewardAt(0);
        mInitKillCount = UnitMgr::GetInstance().mSpawner.mKillCount;
    }
    UpdateResult updateEvent(float dt, int32_t kills) override {
        const UpdateResult result = updateTime(dt);
        const bool hasGoal = sizeOf(mCfg->targets) > 0;  // without a target in its row the event cannot be won
        return updateProgress(dt, kills) >= mTarget && hasGoal ? win() : result;
    }
    UpdateResult updateTime(float dt) {
        if (countDown(mTime, dt)) return UpdateResult::Finished;
        if (mTime + 1 <= static_cast<float>(mShowTime)) {
            mShowTime = ceilSeconds(mTime);
            raiseProgressEvent();
        }
        return UpdateResult::Continue;
    }
    /// Updates the event and returns the progress, to be compared with `mTarget`.
    virtual float updateProgress(float, int32_t) { return 0; }
    virtual Vec3 rewardPos() const { return MapMgr::GetInstance().mCenterPos; }
    void HandleEventSuccess() override {
        addEventReward(mRewardId, rewardPos());
        MapEvent::HandleEventSuccess();
    }
};

// ------------------------------------------------------------------ goals without a place

/// Kill N monsters.
struct MapTimeKillEvent : GoalEvent {
    void onBegin() override {
        GoalEvent::onBegin();
        mTarget = std::trunc(mTarget);
    }
    float updateProgress(float, int32_t kills) override {
        if (kills - mInitKillCount > mCurKillCount) {
            mCurKillCount = kills - mInitKillCount;
            raiseProgressEvent();
        }
        return static_cast<float>(mCurKillCount);
    }
};
/// Kill N monsters without losing HP. Damage restarts the count.
struct MapWuShangKillEvent : MapTimeKillEvent {
    int64_t mInitHp = 0;
    float updateProgress(float dt, int32_t kills) override {
        const LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        const int64_t hp = hero ? hero->mData->HP() : 0;
        if (hp < std::exchange(mInitHp, hp)) {
            mCurKillCount = 0;
            mInitKillCount = kills;
            raiseProgressEvent();
        }
        return MapTimeKillEvent::updateProgress(dt, kills);
    }
};
/// Stand still for N seconds in total.
struct MapTimeStandEvent : GoalEvent {
    float mCurStandTime = 0;
    Vec3 mInitPos;  ///< the hero's position in the last frame
    void onBegin() override {
        GoalEvent::onBegin();
        mInitPos = mEventPos;
    }
    int32_t progress() const override { return toInt(mCurStandTime); }
    float updateProgress(float dt, int32_t) override {
        const Vec3 pos = MapMgr::GetInstance().mCenterPos;
        if (std::exchange(mInitPos, pos) == pos)
            mCurStandTime += dt;
        else
            raiseProgressEvent();
        return mCurStandTime;
    }
};

// ------------------------------------------------------------------ goals at a place

/// Base of events in a circle on the ground, whose effect ends with the event.
class CircleEvent : public GoalEvent {
   public:
    float mRadius = 0;
    EffectItem* effect() const { return mEffect.get(); }

   protected:
    void onBegin() override {
        GoalEvent::onBegin();
        mEventPos = calacEventBornPos();
        mRadius = valueAt(mCfg->propertyvalues, 0);
        mEffect = spawnEffect(mCfg->effect, mEventPos);
        if (mEffect && !mEffect->loop) mEffect->SetTime(mTime);
    }
    bool contains(Vec3 pos) const { return length(pos - mEventPos) <= mRadius; }
    Vec3 rewardPos() const override { return mEventPos; }

    OwningPooledRef<EffectItem> mEffect{*this};
};

/// Kill N monsters while the hero is in the circle. The talismans around it light up with the progress.
class MapFuTieEvent : public CircleEvent {
    int32_t mPerCount = 0, mPreIndex = 0;  // kills for each talisman; number of talismans that are lit

    std::string GetTaskProgress() const override { return formatProgress({ceilSeconds(mTime), mCurKillCount, mTarget}); }
    void onBegin() override {
        CircleEvent::onBegin();
        mTarget = std::trunc(mTarget);
        Log::d("FuTie  cfg=", mCfg->id);
        Log::d("FuTie  reward=", mRewardId);
        const int32_t talismanCount = mEffect ? mEffect->ShowChildren(0) : 0;
        if (talismanCount > 0) mPerCount = toInt(mTarget) / talismanCount;
    }
    float updateProgress(float, int32_t kills) override {
        const int32_t more = kills - std::exchange(mInitKillCount, kills);
        if (more > 0 && contains(MapMgr::GetInstance().mCenterPos)) {
            mCurKillCount += more;
            raiseProgressEvent();
            lightTalismans(mPerCount > 0 ? mCurKillCount / mPerCount : 0);
        }
        return static_cast<float>(mCurKillCount);
    }
    void lightTalismans(int32_t count) {
        if (count <= mPreIndex || !mEffect) return;
        mPreIndex = count;
        mEffect->ShowChildren(count);
        mEffect->SetTrigger("state");
    }
};

/// Reach the circle before a monster does. Starts after a delay.
class MapLvQuanEvent : public CircleEvent {
   public:
    float mDelay = 0;

   private:
    enum Outcome : int32_t { Lost = 1, Won = 2 };
    std::string GetTaskProgress() const override { return formatProgress({ceilSeconds(mDelay), mShowTime}); }
    void onBegin() override {
        CircleEvent::onBegin();
        mDelay = mCfg->delay;
        mRewardId = rewardAt(Utils::Random(0, std::max(sizeOf(mCfg->rewards) - 1, 0)));
    }
    UpdateResult updateEvent(float dt, int32_t) override {
        if (updateTime(dt) == UpdateResult::Finished) return UpdateResult::Finished;
        if (mDelay > 0) {
            countDown(mDelay, dt);
            return UpdateResult::Continue;
        }
        const auto isAlive = [](const LogicUnit& unit) { return !unit.Die(); };
        if (unitsInCircle(mEventPos, mRadius, GameConsts::monsterMask).filter(isAlive).count > 0) return finishAs(Lost);
        const LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (!hero || !contains(hero->Pos())) return UpdateResult::Continue;
        mSuccess = true;
        return finishAs(Won);
    }
    UpdateResult finishAs(Outcome outcome) {
        if (mEffect) mEffect->SetInteger("endvalue", outcome);
        return UpdateResult::Finished;
    }
    void HandleEventSuccess() override {
        Log::d("掉落东西了哈。。。。。。pos=", toText(mEventPos), " rewardId=", mRewardId);
        CircleEvent::HandleEventSuccess();
    }
};

// ------------------------------------------------------------------ bindings for scripts that show the progress

/// Returns an integer if the target has no fraction, so that texts show it without one.
Value targetOf(GoalEvent& event) {
    const float target = event.mTarget;
    return std::trunc(target) == target ? Value(toInt(target)) : Value(target);
}
BattleClassBinding<GoalEvent, MapEvent> goalTable("Game.MapGoalEvent", {
    {"mTarget", property(&targetOf)},
    {"mShowTime", &GoalEvent::mShowTime},
    {"mCurKillCount", &GoalEvent::mCurKillCount},
    {"mInitKillCount", &GoalEvent::mInitKillCount},
    {"mRewardId", &GoalEvent::mRewardId},
});
EventBinding<MapTimeKillEvent, GoalEvent> timeKill({EMapEventType::TimeKillEvent}, "Game.MapTimeKillEvent", {{"targets"}});
EventBinding<MapWuShangKillEvent, GoalEvent> unhurtKill({EMapEventType::WuShangKillEvent}, "Game.MapWuShangKillEvent",
                                                        {{"targets"}});
EventBinding<MapTimeStandEvent, GoalEvent> timeStand({EMapEventType::StandTimeEvent}, "Game.MapTimeStandEvent", {{"targets"}}, {
    {"mCurStandTime", &MapTimeStandEvent::mCurStandTime},
});
BattleClassBinding<CircleEvent, GoalEvent> circleTable("Game.MapCircleEvent", {
    {"mRadius", &CircleEvent::mRadius},
    {"mEffect", property(&CircleEvent::effect)},
});
EventBinding<MapFuTieEvent, CircleEvent> fuTie({EMapEventType::FuTie}, "Game.MapFuTieEvent", {{"targets"}, {"propertyvalues"}});
EventBinding<MapLvQuanEvent, CircleEvent> lvQuan({EMapEventType::LvQuan}, "Game.MapLvQuanEvent",
                                                 {{"propertyvalues"}}, {{"mDelay", &MapLvQuanEvent::mDelay}});
}  // namespace
