// Events that ask something of the hero before their time is over.
#include "battle/core/type_binding.h"
#include "battle/map/types.h"
#include "battle/map/map_event.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "foundation/log.h"

namespace {
/// Shows a countdown, and what is reached; whoever reaches the goal gets a prop.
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
        const UpdateResult answer = countDown(dt);
        const bool hasGoal = sizeOf(mCfg->targets) > 0;  // a row without one cannot be won
        return updateProgress(dt, kills) >= mTarget && hasGoal ? win() : answer;
    }
    UpdateResult countDown(float dt) {
        if ((mTime -= dt) <= 0) return UpdateResult::Over;
        if (mTime + 1 <= static_cast<float>(mShowTime)) {
            mShowTime = ceilSeconds(mTime);
            raiseProgressEvent();
        }
        return UpdateResult::On;
    }
    /// How near the goal is.
    virtual float updateProgress(float, int32_t) { return 0; }
    virtual Vec3 rewardPos() const { return MapMgr::GetInstance().mCenterPos; }
    void HandleEventSuccess() override {
        addEventReward(mRewardId, rewardPos());
        MapEvent::HandleEventSuccess();
    }
};

// ------------------------------------------------------------------ wherever he is

/// So many kills.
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
/// So many kills without losing hit points.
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
/// So long on one spot, all in all.
struct MapTimeStandEvent : GoalEvent {
    float mCurStandTime = 0;
    Vec3 mInitPos;  ///< where he was last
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

// ------------------------------------------------------------------ at a place

/// A circle on the ground, which ends with its event.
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

/// So many kills while he stands in it. Each lights its share of the charms around.
class MapFuTieEvent : public CircleEvent {
    int32_t mPerCount = 0, mPreIndex = 0;

    void onBegin() override {
        CircleEvent::onBegin();
        mTarget = std::trunc(mTarget);
        Log::d("FuTie  cfg=", mCfg->id);
        Log::d("FuTie  reward=", mRewardId);
        const int32_t charms = mEffect ? mEffect->ShowChildren(0) : 0;
        if (charms > 0) mPerCount = toInt(mTarget) / charms;
    }
    float updateProgress(float, int32_t kills) override {
        const int32_t more = kills - std::exchange(mInitKillCount, kills);
        if (more > 0 && contains(MapMgr::GetInstance().mCenterPos)) {
            mCurKillCount += more;
            raiseProgressEvent();
            lightCharms(mPerCount > 0 ? mCurKillCount / mPerCount : 0);
        }
        return static_cast<float>(mCurKillCount);
    }
    void lightCharms(int32_t charms) {
        if (charms <= mPreIndex || !mEffect) return;
        mPreIndex = charms;
        mEffect->ShowChildren(charms);
        mEffect->SetTrigger("state");
    }
};

/// After a while he must come to it before any monster does.
class MapLvQuanEvent : public CircleEvent {
   public:
    float mDelay = 0;

   private:
    enum End : int32_t { Lost = 1, Won = 2 };
    std::string GetTaskProgress() const override { return formatProgress({ceilSeconds(mDelay), mShowTime}); }
    void onBegin() override {
        CircleEvent::onBegin();
        mDelay = mCfg->delay;
        mRewardId = rewardAt(Utils::Random(0, std::max(sizeOf(mCfg->rewards) - 1, 0)));
    }
    UpdateResult updateEvent(float dt, int32_t) override {
        if (countDown(dt) == UpdateResult::Over) return UpdateResult::Over;
        if (mDelay > 0) {
            mDelay -= dt;
            return UpdateResult::On;
        }
        const auto lives = [](const LogicUnit& unit) { return !unit.Die(); };
        if (unitsInCircle(mEventPos, mRadius, GameConsts::monsterMask).filter(lives).count > 0) return finishAs(Lost);
        const LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (!hero || !contains(hero->Pos())) return UpdateResult::On;
        mSuccess = true;
        return finishAs(Won);
    }
    UpdateResult finishAs(End how) {
        if (mEffect) mEffect->SetInteger("endvalue", how);
        return UpdateResult::Over;
    }
    void HandleEventSuccess() override {
        Log::d("掉落东西了哈。。。。。。pos=", toText(mEventPos), " rewardId=", mRewardId);
        CircleEvent::HandleEventSuccess();
    }
};


// ------------------------------------------------------------------ for scripts that show how far he is

/// A whole one has no fraction in a text.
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
TypeBinding<MapTimeKillEvent, GoalEvent> timeKill(EMapEventType::TimeKillEvent, "Game.MapTimeKillEvent");
TypeBinding<MapWuShangKillEvent, GoalEvent> unhurtKill(EMapEventType::WuShangKillEvent, "Game.MapWuShangKillEvent");
TypeBinding<MapTimeStandEvent, GoalEvent> timeStand(EMapEventType::StandTimeEvent, "Game.MapTimeStandEvent", {
    {"mCurStandTime", &MapTimeStandEvent::mCurStandTime},
});
BattleClassBinding<CircleEvent, GoalEvent> circleTable("Game.MapCircleEvent", {
    {"mRadius", &CircleEvent::mRadius},
    {"mEffect", property(&CircleEvent::effect)},
});
TypeBinding<MapFuTieEvent, CircleEvent> fuTie(EMapEventType::FuTie, "Game.MapFuTieEvent");
TypeBinding<MapLvQuanEvent, CircleEvent> lvQuan(EMapEventType::LvQuan, "Game.MapLvQuanEvent", {{"mDelay", &MapLvQuanEvent::mDelay}});
}  // namespace
