#include "battle/monster_skills/monster_cast.h"

#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

void MonsterCast::setDuration(EffectItem* effect, float seconds) {
    if (!effect || seconds <= 0) return;
    effect->SetTime(seconds);
    effect->SetAnimSpeed(1 / seconds);
}
EffectItem* MonsterCast::showEffectFacing(int32_t index, Vec3 pos, Vec3 way) const {
    return spawnEffect(idAt(mCfg->effects, index), pos, way);
}
/// Nearer to him than one step it stands still.
void MonsterCast::turnToHero(float speed, float dt) const {
    const Vec3 facing = mUnit->Direct(), target = directionTo(mUnit->Pos(), UnitMgr::GetInstance().mMajor->Pos());
    const float side = target.x * facing.z - target.z * facing.x;
    if (std::abs(side) <= 0.001f || angleBetween(facing, target) * RadiansPerDegree <= speed * dt) return;
    mUnit->UseRotation(directionFromAngle(angleOf(facing) - std::copysign(speed * dt, side)));
}
void MonsterCast::fireRing(int32_t index, Vec3 center, float step, float first) const {
    forEachDirection(first, step, mCfg->times, [&](Vec3 way) { fire(index, {.pos = center + way * mCfg->radius, .dir = way}); });
}
Vec3 MonsterCast::randomOffset(float least) const { return randomDirection() * ((least + Utils::Range(1 - least)) * mCfg->radius); }

UpdateResult TimedAttack::onUpdate(float dt) {
    if (windUpJustEnded(dt)) attack();
    return continueIf((mTime -= dt) > 0);
}
UpdateResult SingleAttack::onUpdate(float dt) {
    if (!windUpJustEnded(dt)) return UpdateResult::On;
    attack();
    return UpdateResult::Over;
}
