#include "battle/run/poison_zone.h"

#include "battle/core/countdown.h"
#include "battle/core/table_rows.h"
#include "battle/effects/effect_item.h"
#include "battle/map/map_mgr.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "foundation/log.h"
#include "platform/class_binding.h"

void PoisonousHandle::InitPoisonous(int32_t id) {
    mCfg = findRow<MapPoisonousConfig>(id);
    if (!mCfg) return;
    Log::d("初始化毒圈配置 id=", id);
    mInterval = mCfg->interval;
    startStage(0);
}
/// A stage without a radius keeps that of the stage before.
void PoisonousHandle::startStage(int32_t stage) {
    mPoisonousIndex = stage;
    mTime = static_cast<float>(idAt(mCfg->times, stage));
    mPlayEffect = false;
    if (stage < sizeOf(mCfg->radiuses)) mRadius = valueAt(mCfg->radiuses, stage);
}

void PoisonousHandle::UpdatePoisonous(float dt) {
    constexpr float WarningTime = 1.5f;
    if (!mCfg) return;
    if (intervalElapsed(mInterval, dt, mCfg->interval)) checkHurt();
    countDown(mTime, dt);
    if (mTime <= WarningTime && !std::exchange(mPlayEffect, true))
        if (EffectItem* area = MapMgr::GetInstance().mBossEffect.get()) area->SetChildActive(mPoisonousIndex, true);
    if (mTime <= 0 && mPoisonousIndex + 1 < sizeOf(mCfg->times)) startStage(mPoisonousIndex + 1);
}
/// The edge of the safe square is poisoned, too.
void PoisonousHandle::checkHurt() const {
    const Vec3 pos = MapMgr::GetInstance().mCenterPos, center = MapMgr::GetInstance().mBossCenterPos, off = pos - center;
    if (std::max(std::abs(off.x), std::abs(off.z)) < mRadius) return;
    Log::d("判断伤害 出了伤害了。。。。。radius=", mRadius, " pos=", pos, " centerPos=", center);
    if (LogicHero* hero = UnitMgr::GetInstance().mMajor.get())
        hero->HandleRadioHurt(mCfg->hurtRadio, EAttackType::Common, DamageNumber::Hit);
}

static ClassBinding<PoisonousHandle> poisonousHandle("PoisonousHandle", {
    {"mInPoisonous", property(+[](PoisonousHandle& self) { return self.mCfg != nullptr; })},
    {"mCfg", &PoisonousHandle::mCfg},
    {"mPoisonousIndex", property(+[](PoisonousHandle& self) { return self.mPoisonousIndex; })},
    {"mTime", &PoisonousHandle::mTime},
    {"mRadius", &PoisonousHandle::mRadius},
    {"InitPoisonous", &PoisonousHandle::InitPoisonous},
    {"Clear", &PoisonousHandle::Clear},
});
