#include "battle/bullets/bullet.h"
#include "battle/camera_mgr.h"
#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/table_rows.h"
#include "battle/effects/effect_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/map_events/event_binding.h"
#include "config/tables/bullets.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "foundation/utils.h"

namespace {
/// Meteorites or lightning strike around the hero, each with a telegraph. They damage monsters, too.
struct MapYunShiEvent : MapEvent {
    RecordPtr<MonsterSkillCfgItem> mSkillCfg;
    float mInterval = 0;
    int32_t mShowTime = 0;

    std::string GetTaskProgress() const override { return formatProgress({ceilSeconds(mTime)}); }
    void onBegin() override {
        mSkillCfg = findRow<MonsterSkillConfig>(mCfg->skillid);
        mInterval = mSkillCfg ? mSkillCfg->interval : mTime;
        mShowTime = toInt(mTime);
    }
    UpdateResult updateEvent(float dt, int32_t kills) override {
        if (MapEvent::updateEvent(dt, kills) == UpdateResult::Finished) return UpdateResult::Finished;
        if (mTime + 1 < static_cast<float>(mShowTime)) {
            mShowTime = toInt(mTime);
            raiseProgressEvent();
        }
        if (mSkillCfg && intervalElapsed(mInterval, dt, mSkillCfg->interval)) applySkills();
        return UpdateResult::Continue;
    }
    void applySkills() const {
        const float x = Utils::Range(2) - 1, z = Utils::Range(2) - 1;
        const Vec3 pos = MapMgr::GetInstance().mCenterPos + Vec3{x, 0, z} * mCfg->radius;
        spawnEffect(idAt(mSkillCfg->effects, 0), pos);
        const AttackStats stats{EUnitType::All, EAttackType::Common, toInt(valueAt(mCfg->propertyvalues, 0)), 0, 0};
        const int32_t bullet = idAt(mSkillCfg->bullet, 0);
        fire(stats, bullet, {.pos = pos, .dir = Up});
        if (const auto row = findRow<BulletConfig>(bullet))
            Loop::get().delay(row->delay, &CameraMgr::GetInstance(), [] { CameraMgr::GetInstance().Shake(2); });
    }
};

EventBinding<MapYunShiEvent> yunShi({EMapEventType::YunShi}, "Game.MapYunShiEvent", {{"skillid"}, {"propertyvalues"}},
                                    {{"mInterval", &MapYunShiEvent::mInterval}});
}  // namespace
