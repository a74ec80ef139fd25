// What the trees ask. A distance is that between two places in space, not on the ground.
#include "battle/ai/tree.h"
#include "battle/map/map_data.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"

static float distance(Vec3 a, Vec3 b) { return length(a - b); }
static bool isAlive(const PooledRef<LogicUnit>& unit) { return unit && !unit->Die(); }
template <class T>
static bool compare(T value, T target, ENumberCheckType type) {
    return type == ENumberCheckType::Lower ? value <= target : type == ENumberCheckType::Equals ? value == target : value >= target;
}

namespace {
// Of the monster.
ConditionBinding canLogic("CheckCanLogic", "unit", [](LogicMonster& unit) { return unit.CanLogic(); });
ConditionBinding canMove("CheckCanMove", "unit", [](LogicMonster& unit) { return unit.CanLogic() && unit.mCanLogicMove; });
ConditionBinding live("CheckUnitLive", "unit checkDie", [](LogicMonster& unit, bool die) { return unit.Die() == die; });
ConditionBinding inHurt("CheckInHurt", "unit checkInHurt", [](LogicMonster& unit, bool hurt) { return unit.InHurt() == hurt; });
ConditionBinding noHurt("CheckMonsterNoInHurt", "unit", [](LogicMonster& unit) { return !unit.InHurt(); });
ConditionBinding skillOk("CheckSkillOK", "unit skillIndex", [](LogicMonster& unit, int32_t i) { return unit.CheckCanUseSkillByIndex(i, true); });
ConditionBinding skillNotOk("CheckSkillNotOK", "unit skillIndex",
                   [](LogicMonster& unit, int32_t i) { return !unit.CheckCanUseSkillByIndex(i, true); });

ConditionBinding inHited("CheckInHited", "unit", [](LogicMonster& unit) { return unit.mHaveHited; });
ConditionBinding haveRender("CheckHaveRender", "unit", [](LogicMonster& unit) { return unit.Render() != nullptr; });
ConditionBinding haveMapTarget("CheckHaveMapTarget", "unit have", [](LogicMonster& unit, bool have) {
    return (unit.mMapTarget && unit.mMapTarget->mStay) == have;
});

// Of its target.
ConditionBinding targetValid("CheckTargetValid", "target", [](PooledRef<LogicUnit>& target) { return isAlive(target); });
ConditionBinding targetDie("CheckTargetDie", "target", [](PooledRef<LogicUnit>& target) { return !isAlive(target); });
ConditionBinding oneTarget("CheckOneTarget", "unit target maxDistance", [](LogicMonster& unit, PooledRef<LogicUnit>& target, float most) {
    return isAlive(target) && distance(target->Pos(), unit.Pos()) <= most;
});
ConditionBinding reachTarget("CheckReachTarget", "unit target distance checkReach",
                    [](LogicMonster& unit, LogicUnit& target, float most, bool reach) {
                        return (distance(unit.Pos(), target.Pos()) <= most) == reach;
                    });
ConditionBinding inSkillDis("CheckTargetInSkillDis", "unit target skillIndex", [](LogicMonster& unit, LogicUnit& target, int32_t i) {
    return unit.CheckInSkillAttackDis(i, distance(target.Pos(), unit.Pos()));
});
/// It is near enough that the monster may pursue it.
ConditionBinding targetInDis("CheckTargetOutPosDis", "unit target maxDistance", [](LogicMonster& unit, LogicUnit& target, float most) {
    return distance(unit.Pos(), target.Pos()) < most;
});
ConditionBinding outOfSkillDis("CheckTargetOutSkillDis", "unit target skillIndex distance",
                      [](LogicMonster& unit, LogicUnit& target, int32_t i, float least) {
                          return !unit.CheckCanUseSkillByIndex(i, false) || distance(unit.Pos(), target.Pos()) > least;
                      });
ConditionBinding awayFromTarget("CheckAwayFromTarget", "unit target maxDistance", [](LogicMonster& unit, LogicUnit& target, float least) {
    return distance(unit.Pos(), target.Pos()) >= least;
});
ConditionBinding anyTeamNear("CheckOneTargetInDis", "unit maxDistance checkin", [](LogicMonster& unit, float most, bool inside) {
    return inside == std::ranges::any_of(UnitMgr::GetInstance().mTeamLst, [&](const LogicUnit* one) {
        return !one->Die() && distance(one->Pos(), unit.Pos()) < most;
    });
});

/// Nothing stands between them, unless it is of the target's own kind.
ConditionBinding rayTarget("CheckRayTarget", "unit target", [](LogicMonster& unit, PooledRef<LogicUnit>& target) {
    if (!isAlive(target)) return false;
    constexpr int32_t Everything = ~0;
    const Vec3 way = target->Pos() - unit.Pos();
    const auto first = rayCastGround(unit.Pos(), way, length(way), Everything);
    return !first || first->collider->object().layer == target->object().layer;
});

// Of places and values.
ConditionBinding reachPos("CheckReachPos", "unit pos distance checkReach", [](LogicMonster& unit, Vec3 pos, float most, bool reach) {
    return (distance(unit.Pos(), pos) < most) == reach;
});
ConditionBinding nearInitPos("CheckNearInitPos", "unit initPos maxDistance",
                    [](LogicMonster& unit, Vec3 pos, float most) { return distance(unit.Pos(), pos) < most; });
ConditionBinding outOfPos("CheckOutTargetPosDis", "unit targetPos maxDistance",
                 [](LogicMonster& unit, Vec3 pos, float most) { return distance(unit.Pos(), pos) > most; });
ConditionBinding boolValue("CheckBoolValue", "value target", [](bool value, bool target) { return value == target; });
ConditionBinding gameTime("CheckGameTime", "inNight", [](bool) { return true; });  // no realm has a night
ConditionBinding intValue("CheckIntValue", "value target checktype", compare<int32_t>);
ConditionBinding floatValue("CheckFloatValue", "value target checktype", compare<float>);

ConditionBinding isBool("ConditionBool", "value compare", [](bool value, bool target) { return value == target; });
ConditionBinding always("ConditionSucess", "", [] { return true; });
ConditionBinding never("ConditionFail", "", [] { return false; });
ConditionBinding isBigger("ConditionFloatBigger", "value compare", [](float value, float least) { return value >= least; });
ConditionBinding isSmaller("ConditionFloatSmaller", "value compare", [](float value, float most) { return value <= most; });
ConditionBinding isInt("ConditionIntValue", "value compare type", [](int32_t value, int32_t target, NumCheckType type) {
    return type == NumCheckType::Equal ? value == target : type == NumCheckType::Bigger ? value >= target : value <= target;
});
}  // namespace
