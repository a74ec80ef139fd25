// Events that ask something of the hero before their time is over.
#include "battle/define.h"
#include "battle/map/kinds.h"
#include "battle/map/map_event.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "foundation/log.h"

namespace {
/// Shows a countdown, and what is reached; whoever reaches the goal gets a prop.
class GoalEvent : public MapEvent {
   public:
    float mTarget = 0;
    int32_t mShowTime = 0, mRewardId = 0, mInitKillCount = 0, mCurKillCount = 0;
    std::string GetTaskProgress() const override { return progressWith({mShowTime, progress(), mTarget}); }

   protected:
    virtual int32_t progress() const { return mCurKillCount; }
    void begin() override {
        mTarget = valueAt(mCfg->targets, 0);
        mShowTime = toInt(mTime);
        mRewardId = rewardAt(0);
        mInitKillCount = UnitMgr::GetInstance().mWaves.mKillCount;
    }
    Run step(float dt, int32_t kills) override {
        const Run answer = countDown(dt);
        const bool hasGoal = sizeOf(mCfg->targets) > 0;  // a row without one cannot be won
        return reached(dt, kills) >= mTarget && hasGoal ? win() : answer;
    }
    Run countDown(float dt) {
        if ((mTime -= dt) <= 0) return Run::Over;
        if (mTime + 1 <= static_cast<float>(mShowTime)) {
            mShowTime = wholeUp(mTime);
            tell();
        }
        return Run::On;
    }
    /// How near the goal is.
    virtual float reached(float, int32_t) { return 0; }
    virtual Vec3 rewardPos() const { return MapMgr::GetInstance().mCenterPos; }
    void HandleEventSuccess() override {
        addEventReward(mRewardId, rewardPos());
        MapEvent::HandleEventSuccess();
    }
};

// ------------------------------------------------------------------ wherever he is

/// So many kills.
struct MapTimeKillEvent : GoalEvent {
    void begin() override {
        GoalEvent::begin();
        mTarget = std::trunc(mTarget);
    }
    float reached(float, int32_t kills) override {
        if (kills - mInitKillCount > mCurKillCount) {
            mCurKillCount = kills - mInitKillCount;
            tell();
        }
        return static_cast<float>(mCurKillCount);
    }
};
/// So many kills without losing hit points.
struct MapWuShangKillEvent : MapTimeKillEvent {
    int64_t mInitHp = 0;
    float reached(float dt, int32_t kills) override {
        const LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        const int64_t hp = hero ? hero->mData->HP() : 0;
        if (hp < std::exchange(mInitHp, hp)) {
            mCurKillCount = 0;
            mInitKillCount = kills;
            tell();
        }
        return MapTimeKillEvent::reached(dt, kills);
    }
};
/// So long on one spot, all in all.
struct MapTimeStandEvent : GoalEvent {
    float mCurStandTime = 0;
    Vec3 mInitPos;  ///< where he was last
    void begin() override {
        GoalEvent::begin();
        mInitPos = mEventPos;
    }
    int32_t progress() const override { return toInt(mCurStandTime); }
    float reached(float dt, int32_t) override {
        const Vec3 pos = MapMgr::GetInstance().mCenterPos;
        if (std::exchange(mInitPos, pos) == pos)
            mCurStandTime += dt;
        else
            tell();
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
    void begin() override {
        GoalEvent::begin();
        mEventPos = calacEventBornPos();
        mRadius = valueAt(mCfg->propertyvalues, 0);
        mEffect = showOnMap(mCfg->effect, mEventPos);
        if (mEffect && !mEffect->loop) mEffect->SetTime(mTime);
    }
    bool holds(Vec3 pos) const { return length(pos - mEventPos) <= mRadius; }
    Vec3 rewardPos() const override { return mEventPos; }

    Held<EffectItem> mEffect{*this};
};

/// So many kills while he stands in it. Each lights its share of the charms around.
class MapFuTieEvent : public CircleEvent {
    int32_t mPerCount = 0, mPreIndex = 0;

    void begin() override {
        CircleEvent::begin();
        mTarget = std::trunc(mTarget);
        Log::d("FuTie  cfg=", mCfg->id);
        Log::d("FuTie  reward=", mRewardId);
        const int32_t charms = mEffect ? mEffect->ShowChildren(0) : 0;
        if (charms > 0) mPerCount = toInt(mTarget) / charms;
    }
    float reached(float, int32_t kills) override {
        const int32_t more = kills - std::exchange(mInitKillCount, kills);
        if (more > 0 && holds(MapMgr::GetInstance().mCenterPos)) {
            mCurKillCount += more;
            tell();
            light(mPerCount > 0 ? mCurKillCount / mPerCount : 0);
        }
        return static_cast<float>(mCurKillCount);
    }
    void light(int32_t charms) {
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
    std::string GetTaskProgress() const override { return progressWith({wholeUp(mDelay), mShowTime}); }
    void begin() override {
        CircleEvent::begin();
        mDelay = mCfg->delay;
        mRewardId = rewardAt(Utils::Random(0, std::max(sizeOf(mCfg->rewards) - 1, 0)));
    }
    Run step(float dt, int32_t) override {
        if (countDown(dt) == Run::Over) return Run::Over;
        if (mDelay > 0) {
            mDelay -= dt;
            return Run::On;
        }
        const auto lives = [](const LogicUnit& unit) { return !unit.Die(); };
        if (around(mEventPos, mRadius, GameConsts::monsterMask).keep(lives).count > 0) return endAs(Lost);
        const LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        if (!hero || !holds(hero->Pos())) return Run::On;
        mSuccess = true;
        return endAs(Won);
    }
    Run endAs(End how) {
        if (mEffect) mEffect->SetInteger("endvalue", how);
        return Run::Over;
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
DefineOfBattle<GoalEvent, MapEvent> goalTable("Game.MapGoalEvent", {
    {"mTarget", getter(&targetOf)},
    {"mShowTime", &GoalEvent::mShowTime},
    {"mCurKillCount", &GoalEvent::mCurKillCount},
    {"mInitKillCount", &GoalEvent::mInitKillCount},
    {"mRewardId", &GoalEvent::mRewardId},
});
Kind<MapTimeKillEvent, GoalEvent> timeKill(EMapEventType::TimeKillEvent, "Game.MapTimeKillEvent");
Kind<MapWuShangKillEvent, GoalEvent> unhurtKill(EMapEventType::WuShangKillEvent, "Game.MapWuShangKillEvent");
Kind<MapTimeStandEvent, GoalEvent> timeStand(EMapEventType::StandTimeEvent, "Game.MapTimeStandEvent", {
    {"mCurStandTime", &MapTimeStandEvent::mCurStandTime},
});
DefineOfBattle<CircleEvent, GoalEvent> circleTable("Game.MapCircleEvent", {
    {"mRadius", &CircleEvent::mRadius},
    {"mEffect", getter(&CircleEvent::effect)},
});
Kind<MapFuTieEvent, CircleEvent> fuTie(EMapEventType::FuTie, "Game.MapFuTieEvent");
Kind<MapLvQuanEvent, CircleEvent> lvQuan(EMapEventType::LvQuan, "Game.MapLvQuanEvent", {{"mDelay", &MapLvQuanEvent::mDelay}});
}  // namespace
