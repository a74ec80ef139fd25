// Events that bring neither a goal nor monsters.
#include "battle/bullets/bullet.h"
#include "battle/camera_mgr.h"
#include "battle/define.h"
#include "battle/map/kinds.h"
#include "battle/map/map_event.h"
#include "battle/map/map_mgr.h"
#include "battle/map/task_prop.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"

namespace {
/// Something to pick up, which begins another event.
struct MapTaskEvent : MapEvent {
    void begin() override { mEventPos = calacEventBornPos(0.8f); }
    Run step(float, int32_t) override { return Run::Over; }
    void HandleEventOver() override {
        if (auto* task = dynamic_cast<MapTaskProp*>(MapMgr::GetInstance().addProps(mEventPos, rewardAt(0), false)))
            task->InitTaskData(mCfg->time, mCfg->subevent);
    }
};

/// Stones or lightning fall around the hero, each announced on the ground. They hurt everybody.
struct MapYunShiEvent : MapEvent {
    Kept<MonsterSkillCfgItem> mSkillCfg;
    float mInterval = 0;
    int32_t mShowTime = 0;

    std::string GetTaskProgress() const override { return progressWith({wholeUp(mTime)}); }
    void begin() override {
        mSkillCfg = rowOf<MonsterSkillConfig>(mCfg->skillid);
        mInterval = mSkillCfg ? mSkillCfg->interval : mTime;
        mShowTime = toInt(mTime);
    }
    Run step(float dt, int32_t kills) override {
        if (MapEvent::step(dt, kills) == Run::Over) return Run::Over;
        if (mTime + 1 < static_cast<float>(mShowTime)) {
            mShowTime = toInt(mTime);
            tell();
        }
        if (mSkillCfg && due(mInterval, dt, mSkillCfg->interval)) applySkills();
        return Run::On;
    }
    void applySkills() const {
        const float x = Utils::Range(2) - 1, z = Utils::Range(2) - 1;
        const Vec3 place = MapMgr::GetInstance().mCenterPos + Vec3{x, 0, z} * mCfg->radius;
        showOnMap(idAt(mSkillCfg->effects, 0), place);
        const Shot shot{EUnitType::All, EAttackType::Common, toInt(valueAt(mCfg->propertyvalues, 0)), 0, 0};
        const int32_t bullet = idAt(mSkillCfg->bullet, 0);
        fire(shot, bullet, {.pos = place, .dir = Up});
        if (const auto row = rowOf<BulletConfig>(bullet))
            Loop::get().delay(row->delay, &CameraMgr::GetInstance(), [] { CameraMgr::GetInstance().Shake(2); });
    }
};

Kind<MapTaskEvent> task(EMapEventType::TaskEvent, "Game.MapTaskEvent");
Kind<MapYunShiEvent> yunShi(EMapEventType::YunShi, "Game.MapYunShiEvent");
}  // namespace
