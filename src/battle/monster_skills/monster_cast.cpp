#include "battle/monster_skills/monster_cast.h"

#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

void MonsterCast::setDuration(EffectItem* effect, float seconds) {
    if (!effect || seconds <= 0) return;
    effect->SetTime(seconds);
    effect->SetAnimSpeed(1 / seconds);
}
EffectItem* MonsterCast::showEffectFacing(int32_t index, Vec3 pos, Vec3 direction) const {
    return spawnEffect(idAt(mCfg->effects, index), pos, direction);
}
/// Does not turn if the remaining angle is smaller than the turn of one update.
void MonsterCast::turnToHero(float speed, float dt) const {
    const Vec3 facing = mUnit->Direct(), target = directionTo(mUnit->Pos(), UnitMgr::GetInstance().mMajor->Pos());
    const float side = target.x * facing.z - target.z * facing.x;
    if (std::abs(side) <= 0.001f || angleBetween(facing, target) * RadiansPerDegree <= speed * dt) return;
    mUnit->UseRotation(directionFromAngle(angleOf(facing) - std::copysign(speed * dt, side)));
}
void MonsterCast::fireRing(int32_t index, Vec3 center, float angleStep, Vec3 first) const {
    forEachDirection(first, angleStep, mCfg->times,
                     [&](Vec3 direction) { fireFromRow(index, {.pos = center + direction * mCfg->radius, .dir = direction}); });
}
Vec3 MonsterCast::randomOffset(float minPart) const {
    return randomDirection() * ((minPart + Utils::Range(1 - minPart)) * mCfg->radius);
}

UpdateResult TimedAttack::onUpdate(float dt) {
    if (windUpJustEnded(dt)) attack();
    return finishIf(countDown(mTime, dt));
}
UpdateResult SingleAttack::onUpdate(float dt) {
    if (!windUpJustEnded(dt)) return UpdateResult::Continue;
    attack();
    return UpdateResult::Finished;
}
