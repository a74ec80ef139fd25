#include "battle/monster_skills/rhythms.h"

#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

void MonsterCast::lasts(EffectItem* effect, float seconds) {
    if (!effect || seconds <= 0) return;
    effect->SetTime(seconds);
    effect->SetAnimSpeed(1 / seconds);
}
EffectItem* MonsterCast::effectAlong(int32_t index, Vec3 pos, Vec3 way) const {
    return showOnMap(idAt(mCfg->effects, index), pos, way);
}
/// Nearer to him than one step it stands still.
void MonsterCast::turnToHero(float speed, float dt) const {
    const Vec3 facing = mUnit->Direct(), target = toward(mUnit->Pos(), UnitMgr::GetInstance().mMajor->Pos());
    const float side = target.x * facing.z - target.z * facing.x;
    if (std::abs(side) <= 0.001f || angleBetween(facing, target) * Radian <= speed * dt) return;
    mUnit->UseRotation(directionAt(angleOf(facing) - std::copysign(speed * dt, side)));
}
void MonsterCast::fireRing(int32_t index, Vec3 center, float step, float first) const {
    spread(first, step, mCfg->times, [&](Vec3 way) { fire(index, {.pos = center + way * mCfg->radius, .dir = way}); });
}
Vec3 MonsterCast::scatter(float least) const { return somewhere() * ((least + Utils::Range(1 - least)) * mCfg->radius); }

Run OneBlow::onUpdate(float dt) {
    if (endsWindUp(dt)) strike();
    return runs((mTime -= dt) > 0);
}
Run OneShot::onUpdate(float dt) {
    if (!endsWindUp(dt)) return Run::On;
    strike();
    return Run::Over;
}
