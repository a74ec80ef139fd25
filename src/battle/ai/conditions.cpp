// The conditions of the behaviour trees. Distances include the height.
#include "battle/ai/tree.h"
#include "battle/map/map_data.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"

static float distance(Vec3 a, Vec3 b) { return length(a - b); }
static bool isAlive(const PooledRef<LogicUnit>& unit) { return unit && !unit->Die(); }
template <class T>
static bool compare(T value, T target, ENumberCheckType type) {
    if (type == ENumberCheckType::Lower) return value <= target;
    return type == ENumberCheckType::Equals ? value == target : value >= target;
}

namespace {
// ------------------------------------------------------------------ the monster
ConditionBinding canLogic("CheckCanLogic", "unit", [](LogicMonster& unit) { return unit.CanLogic(); });
ConditionBinding canMove("CheckCanMove", "unit", [](LogicMonster& unit) { return unit.CanLogic() && unit.mCanLogicMove; });
ConditionBinding live("CheckUnitLive", "unit checkDie", [](LogicMonster& unit, bool die) { return unit.Die() == die; });
ConditionBinding inHurt("CheckInHurt", "unit checkInHurt", [](LogicMonster& unit, bool hurt) { return unit.InHurt() == hurt; });
ConditionBinding noHurt("CheckMonsterNoInHurt", "unit", [](LogicMonster& unit) { return !unit.InHurt(); });
ConditionBinding skillOk("CheckSkillOK", "unit skillIndex",
                         [](LogicMonster& unit, int32_t i) { return unit.CheckCanUseSkillByIndex(i, true); });
ConditionBinding skillNotOk("CheckSkillNotOK", "unit skillIndex",
                            [](LogicMonster& unit, int32_t i) { return !unit.CheckCanUseSkillByIndex(i, true); });

ConditionBinding inHited("CheckInHited", "unit", [](LogicMonster& unit) { return unit.mHaveHited; });
ConditionBinding haveRender("CheckHaveRender", "unit", [](LogicMonster& unit) { return unit.Render() != nullptr; });
ConditionBinding haveMapTarget("CheckHaveMapTarget", "unit have",
                               [](LogicMonster& unit, bool have) { return (unit.mMapTarget && unit.mMapTarget->mStay) == have; });

// ------------------------------------------------------------------ its target
ConditionBinding targetValid("CheckTargetValid", "target", [](PooledRef<LogicUnit>& target) { return isAlive(target); });
ConditionBinding targetDie("CheckTargetDie", "target", [](PooledRef<LogicUnit>& target) { return !isAlive(target); });
ConditionBinding oneTarget("CheckOneTarget", "unit target maxDistance",
                           [](LogicMonster& unit, PooledRef<LogicUnit>& target, float range) {
                               return isAlive(target) && distance(target->Pos(), unit.Pos()) <= range;
                           });
ConditionBinding reachTarget("CheckReachTarget", "unit target distance checkReach",
                             [](LogicMonster& unit, LogicUnit& target, float range, bool inside) {
                                 return (distance(unit.Pos(), target.Pos()) <= range) == inside;
                             });
ConditionBinding inSkillDis("CheckTargetInSkillDis", "unit target skillIndex",
                            [](LogicMonster& unit, LogicUnit& target, int32_t i) {
                                return unit.CheckInSkillAttackDis(i, distance(target.Pos(), unit.Pos()));
                            });
/// Despite its name, true if the target is near enough to be pursued.
ConditionBinding targetInDis("CheckTargetOutPosDis", "unit target maxDistance",
                             [](LogicMonster& unit, LogicUnit& target, float range) {
                                 return distance(unit.Pos(), target.Pos()) < range;
                             });
ConditionBinding outOfSkillDis("CheckTargetOutSkillDis", "unit target skillIndex distance",
                               [](LogicMonster& unit, LogicUnit& target, int32_t i, float range) {
                                   return !unit.CheckCanUseSkillByIndex(i, false) || distance(unit.Pos(), target.Pos()) > range;
                               });
ConditionBinding awayFromTarget("CheckAwayFromTarget", "unit target maxDistance",
                                [](LogicMonster& unit, LogicUnit& target, float range) {
                                    return distance(unit.Pos(), target.Pos()) >= range;
                                });
ConditionBinding anyTeamNear("CheckOneTargetInDis", "unit maxDistance checkin", [](LogicMonster& unit, float range, bool inside) {
    return inside == std::ranges::any_of(UnitMgr::GetInstance().mTeamLst, [&](const LogicUnit* member) {
               return !member->Die() && distance(member->Pos(), unit.Pos()) < range;
           });
});

/// True if the first collider between the monster and its target belongs to the target's layer, or if there is none.
ConditionBinding rayTarget("CheckRayTarget", "unit target", [](LogicMonster& unit, PooledRef<LogicUnit>& target) {
    if (!isAlive(target)) return false;
    constexpr int32_t Everything = ~0;
    const Vec3 offset = target->Pos() - unit.Pos();
    const auto first = rayCastGround(unit.Pos(), offset, length(offset), Everything);
    return !first || first->collider->object().layer == target->object().layer;
});

// ------------------------------------------------------------------ positions and values
ConditionBinding reachPos("CheckReachPos", "unit pos distance checkReach",
                          [](LogicMonster& unit, Vec3 pos, float range, bool inside) {
                              return (distance(unit.Pos(), pos) < range) == inside;
                          });
ConditionBinding nearInitPos("CheckNearInitPos", "unit initPos maxDistance",
                             [](LogicMonster& unit, Vec3 pos, float range) { return distance(unit.Pos(), pos) < range; });
ConditionBinding outOfPos("CheckOutTargetPosDis", "unit targetPos maxDistance",
                          [](LogicMonster& unit, Vec3 pos, float range) { return distance(unit.Pos(), pos) > range; });
ConditionBinding boolValue("CheckBoolValue", "value target", [](bool value, bool target) { return value == target; });
ConditionBinding gameTime("CheckGameTime", "inNight", [](bool) { return true; });  // no map has a night
ConditionBinding intValue("CheckIntValue", "value target checktype", compare<int32_t>);
ConditionBinding floatValue("CheckFloatValue", "value target checktype", compare<float>);

ConditionBinding isBool("ConditionBool", "value compare", [](bool value, bool target) { return value == target; });
ConditionBinding always("ConditionSucess", "", [] { return true; });
ConditionBinding never("ConditionFail", "", [] { return false; });
ConditionBinding isBigger("ConditionFloatBigger", "value compare", [](float value, float min) { return value >= min; });
ConditionBinding isSmaller("ConditionFloatSmaller", "value compare", [](float value, float max) { return value <= max; });
ConditionBinding isInt("ConditionIntValue", "value compare type", [](int32_t value, int32_t target, NumCheckType type) {
    return type == NumCheckType::Equal ? value == target : type == NumCheckType::Bigger ? value >= target : value <= target;
});
}  // namespace
