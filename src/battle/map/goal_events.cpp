// Events that ask something of the hero before their time is over.
#include "battle/map/map_event.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "foundation/notify_mgr.h"
#include "foundation/string_utils.h"
#include "platform/files/json.h"

namespace {
/// Shows a countdown, and what is reached; whoever reaches the goal gets a prop.
class GoalEvent : public MapEvent {
   public:
    std::string GetTaskProgress() const override {
        return StringUtils::Format(MapEvent::GetTaskProgress(), {mShowTime, progress(), mTarget});
    }

   protected:
    virtual int32_t progress() const { return mCurKillCount; }
    void begin() override {
        mTarget = valueAt(mCfg->targets, 0);
        mShowTime = std::trunc(mTime);
        const Args& rewards = *mCfg->rewards;
        if (!rewards.empty()) mRewardId = toInt(numberOf(memberOf(rewards[0], "id")));
        mInitKillCount = UnitMgr::GetInstance().mKillCount;
    }
    Run step(float dt, int32_t kills) override {
        const Run answer = MapEvent::step(dt, kills);
        if (answer == Run::On && mTime + 1 <= mShowTime) {
            mShowTime = std::ceil(mTime);
            tell();
        }
        return reached(dt, kills) >= mTarget ? win() : answer;
    }
    /// How near the goal is.
    virtual float reached(float dt, int32_t kills) = 0;
    virtual Vec3 rewardPos() const { return MapMgr::GetInstance().mCenterPos; }
    void HandleEventSuccess() override {
        addEventReward(mRewardId, rewardPos());
        MapEvent::HandleEventSuccess();
    }
    static void tell() { NotifyMgr::GetInstance().SendMsg(GameEvent::MapEventUpdate); }

    float mTarget = 0, mShowTime = 0;
    int32_t mRewardId = 0, mInitKillCount = 0, mCurKillCount = 0;
};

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
    void begin() override {
        MapTimeKillEvent::begin();
        mInitHp = UnitMgr::GetInstance().mMajor->mData->HP();
    }
    float reached(float dt, int32_t kills) override {
        const int64_t hp = UnitMgr::GetInstance().mMajor->mData->HP();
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
    int32_t progress() const override { return toInt(mCurStandTime); }
    float reached(float dt, int32_t) override {
        const Vec3 pos = MapMgr::GetInstance().mCenterPos;
        if (std::exchange(mEventPos, pos) == pos)
            mCurStandTime += dt;
        else
            tell();
        return mCurStandTime;
    }
};

Known<MapEvent, MapTimeKillEvent> timeKill(EMapEventType::TimeKillEvent);
Known<MapEvent, MapWuShangKillEvent> unhurtKill(EMapEventType::WuShangKillEvent);
Known<MapEvent, MapTimeStandEvent> timeStand(EMapEventType::StandTimeEvent);
}  // namespace
