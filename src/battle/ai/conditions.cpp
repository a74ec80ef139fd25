// What the trees ask. A distance is that between two places in space, not on the ground.
#include "battle/ai/tree.h"
#include "battle/map/map_data.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"

static float distance(Vec3 a, Vec3 b) { return length(a - b); }
static bool isLive(const Lease<LogicUnit>& unit) { return unit && !unit->Die(); }
template <class T>
static bool compare(T value, T target, ENumberCheckType type) {
    return type == ENumberCheckType::Lower ? value <= target : type == ENumberCheckType::Equals ? value == target : value >= target;
}

namespace {
// Of the monster.
BTCheck canLogic("CheckCanLogic", "unit", [](LogicMonster& unit) { return unit.CanLogic(); });
BTCheck canMove("CheckCanMove", "unit", [](LogicMonster& unit) { return unit.CanLogic() && unit.mCanLogicMove; });
BTCheck live("CheckUnitLive", "unit checkDie", [](LogicMonster& unit, bool die) { return unit.Die() == die; });
BTCheck inHurt("CheckInHurt", "unit checkInHurt", [](LogicMonster& unit, bool hurt) { return unit.InHurt() == hurt; });
BTCheck noHurt("CheckMonsterNoInHurt", "unit", [](LogicMonster& unit) { return !unit.InHurt(); });
BTCheck skillOk("CheckSkillOK", "unit skillIndex", [](LogicMonster& unit, int32_t i) { return unit.CheckCanUseSkillByIndex(i, true); });
BTCheck skillNotOk("CheckSkillNotOK", "unit skillIndex",
                   [](LogicMonster& unit, int32_t i) { return !unit.CheckCanUseSkillByIndex(i, true); });

BTCheck inHited("CheckInHited", "unit", [](LogicMonster& unit) { return unit.mHaveHited; });
BTCheck haveRender("CheckHaveRender", "unit", [](LogicMonster& unit) { return unit.Render() != nullptr; });
BTCheck haveMapTarget("CheckHaveMapTarget", "unit have", [](LogicMonster& unit, bool have) {
    return (unit.mMapTarget && unit.mMapTarget->mStay) == have;
});

// Of its target.
BTCheck targetValid("CheckTargetValid", "target", [](Lease<LogicUnit>& target) { return isLive(target); });
BTCheck targetDie("CheckTargetDie", "target", [](Lease<LogicUnit>& target) { return !isLive(target); });
BTCheck oneTarget("CheckOneTarget", "unit target maxDistance", [](LogicMonster& unit, Lease<LogicUnit>& target, float most) {
    return isLive(target) && distance(target->Pos(), unit.Pos()) <= most;
});
BTCheck reachTarget("CheckReachTarget", "unit target distance checkReach",
                    [](LogicMonster& unit, LogicUnit& target, float most, bool reach) {
                        return (distance(unit.Pos(), target.Pos()) <= most) == reach;
                    });
BTCheck inSkillDis("CheckTargetInSkillDis", "unit target skillIndex", [](LogicMonster& unit, LogicUnit& target, int32_t i) {
    return unit.CheckInSkillAttackDis(i, distance(target.Pos(), unit.Pos()));
});
/// It is near enough that the monster may pursue it.
BTCheck targetInDis("CheckTargetOutPosDis", "unit target maxDistance", [](LogicMonster& unit, LogicUnit& target, float most) {
    return distance(unit.Pos(), target.Pos()) < most;
});
BTCheck outOfSkillDis("CheckTargetOutSkillDis", "unit target skillIndex distance",
                      [](LogicMonster& unit, LogicUnit& target, int32_t i, float least) {
                          return !unit.CheckCanUseSkillByIndex(i, false) || distance(unit.Pos(), target.Pos()) > least;
                      });
BTCheck awayFromTarget("CheckAwayFromTarget", "unit target maxDistance", [](LogicMonster& unit, LogicUnit& target, float least) {
    return distance(unit.Pos(), target.Pos()) >= least;
});
BTCheck anyTeamNear("CheckOneTargetInDis", "unit maxDistance checkin", [](LogicMonster& unit, float most, bool inside) {
    return inside == std::ranges::any_of(UnitMgr::GetInstance().mTeamLst, [&](const LogicUnit* one) {
        return !one->Die() && distance(one->Pos(), unit.Pos()) < most;
    });
});

/// Nothing stands between them, unless it is of the target's own kind.
BTCheck rayTarget("CheckRayTarget", "unit target", [](LogicMonster& unit, Lease<LogicUnit>& target) {
    if (!isLive(target)) return false;
    constexpr int32_t Everything = ~0;
    const Vec3 way = target->Pos() - unit.Pos();
    const auto first = inWay(unit.Pos(), way, length(way), Everything);
    return !first || first->collider->object().layer == target->object().layer;
});

// Of places and values.
BTCheck reachPos("CheckReachPos", "unit pos distance checkReach", [](LogicMonster& unit, Vec3 pos, float most, bool reach) {
    return (distance(unit.Pos(), pos) < most) == reach;
});
BTCheck nearInitPos("CheckNearInitPos", "unit initPos maxDistance",
                    [](LogicMonster& unit, Vec3 pos, float most) { return distance(unit.Pos(), pos) < most; });
BTCheck outOfPos("CheckOutTargetPosDis", "unit targetPos maxDistance",
                 [](LogicMonster& unit, Vec3 pos, float most) { return distance(unit.Pos(), pos) > most; });
BTCheck boolValue("CheckBoolValue", "value target", [](bool value, bool target) { return value == target; });
BTCheck gameTime("CheckGameTime", "inNight", [](bool) { return true; });  // no realm has a night
BTCheck intValue("CheckIntValue", "value target checktype", compare<int32_t>);
BTCheck floatValue("CheckFloatValue", "value target checktype", compare<float>);

BTCheck isBool("ConditionBool", "value compare", [](bool value, bool target) { return value == target; });
BTCheck always("ConditionSucess", "", [] { return true; });
BTCheck never("ConditionFail", "", [] { return false; });
BTCheck isBigger("ConditionFloatBigger", "value compare", [](float value, float least) { return value >= least; });
BTCheck isSmaller("ConditionFloatSmaller", "value compare", [](float value, float most) { return value <= most; });
BTCheck isInt("ConditionIntValue", "value compare type", [](int32_t value, int32_t target, NumCheckType type) {
    return type == NumCheckType::Equal ? value == target : type == NumCheckType::Bigger ? value >= target : value <= target;
});
}  // namespace
