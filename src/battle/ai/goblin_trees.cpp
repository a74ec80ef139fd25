// The behaviour trees of goblins. They stay near their spawn position, alert each other, and return
// when they were lured too far away.
#include <fmt/format.h>

#include "battle/ai/tree.h"

namespace {
constexpr const char* Goblin = R"(BTSequence "root"
  BTSelector "root"
    BTSequence "出生检测"
      CheckOwnUnit "找到自己"
      RecordUnitPos "记录出生点": targetPos = initPos
    BTSelector "死亡检测"
      BTAction "死亡"; CheckUnitLive(checkDie = true)
      BTSequence "回巢逻辑"
        BTAction "逻辑与距离检测"; CheckCanLogic, CheckOutTargetPosDis(targetPos = initPos, maxDistance = 20.0)
        SetBoolValue "targetlock": target = targetlock, value = false
        SetBoolValue "hited": target = hited, value = false
        SetUnitInvincible "回巢无敌": invincible = true
        MonsterRecoverHp "怪物回血"
        BTSequence "积点清除"
          BTAction; CheckBoolValue(value = firsttimeslock, target = false), CheckBoolValue(value = targetlock, target = false)
          MonsterLockHero: Lock = false
          SetBoolValue "FTL": target = firsttimeslock, value = true
        MonsterMovePos "怪物移动回巢": targetPos = initPos, speedMult = 1.6, speedparameter = 1.0; CheckReachPos(pos = initPos, distance = 2.0, checkReach = false)
        SetUnitInvincible "解除无敌": invincible = false
      BTSequence "受击状态"
        BTAction; CheckBoolValue(value = hited, target = false)
        MonsterCheckLowerHp "血量检测": rate = 0.999
        SetBoolValue: target = hited, value = true
        BTAction; CheckBoolValue(value = targetlock, target = false)
        MonsterSetPartnerLock "召唤伙伴": areaLen = 6.0
        SetBoolValue: target = targetlock, value = true
      BTSelector "战斗逻辑"
        BTSequence "敌人检测逻辑"
          BTAction; CheckCanLogic
          SetBoolValue: target = inBattle, value = false
          BTSelector "尝试锁定敌人"
            BTSequence "锁定假人"
              MonsterCheckMapTarget: targetPos = faketargetPos
              SetBoolValue: target = faketarget, value = true
            BTSequence "发现敌人后续操作"
              BTAction; CheckBoolValue(value = targetlock, target = false)
              MonsterFindOneTarget: dis = 6.0
              BTAction; CheckOneTarget(maxDistance = 6)
              BTSequence "吸引伙伴"
                MonsterSetPartnerLock "呼唤伙伴": areaLen = 6.0
                SetBoolValue: target = targetlock, value = true
            BTSequence
              BTAction; CheckBoolValue(value = targetlock, target = true)
              MonsterFindOneTarget "锁定敌人": dis = 80.0
              BTAction; CheckOneTarget(maxDistance = 80)
          SetBoolValue: target = inBattle, value = true
          BTSelector "发起攻击"
            BTSequence "音乐积点"
              BTAction; CheckBoolValue(value = firsttimeslock, target = true), CheckBoolValue(value = targetlock, target = true)
              MonsterLockHero: Lock = true
              SetBoolValue: target = firsttimeslock, value = false
            BTSequence "被嘲讽"
              BTAction; CheckBoolValue(value = faketarget, target = true)
              SetBoolValue: target = faketarget, value = false
              MonsterTurnRotation: targetPos = faketargetPos
              MonsterMovePos: speedMult = 1.0, speedparameter = 1.0; CheckReachPos(pos = targetPos, distance = 2.0, checkReach = false)
              UnitUseSkill "使用技能": skillIndex = 0, waitEnd = true
              BTWait: waitTime = 1.0
            BTSequence "{label}"
              BTAction; CheckCanLogic
              {range}
              MonsterTurnTargetAsync "面向目标"
              BTAction; CheckSkillOK(skillIndex = 1)
              UnitUseSkill "使用技能": skillIndex = 1, waitEnd = true
              BTWait: waitTime = 2.0
            BTSequence "普通攻击"
              BTAction; CheckCanLogic, CheckTargetInSkillDis(skillIndex = 0)
              MonsterTurnTarget "面向目标"
              BTAction; CheckSkillOK(skillIndex = 0)
              UnitUseSkill "使用技能": skillIndex = 0, waitEnd = true
              BTWait: waitTime = 1.0
            BTSequence "追击"
              BTAction; CheckCanLogic
              MoveTarget "向目标移动": destPos = targetPos, rePathDis = 1.0, maxCalacTimes = 3, speedMult = 1.5; CheckReachPos(pos = targetPos, distance = 0.8, checkReach = false), CheckNearInitPos(maxDistance = 20.0), CheckTargetOutPosDis(maxDistance = 80.0), {near}
        BTSequence "待机"
          BTAction; CheckBoolValue(value = inBattle, target = false), CheckCanLogic
          SetBoolValue: target = targetlock, value = false
          SetBoolValue: target = firsttimeslock, value = true
          RandomPos: center = initPos, targetPos = randomPos, area = (3.0, 3.0)
          MonsterMovePos: targetPos = randomPos, speedMult = 0.4, speedparameter = 0.1; CheckReachPos(pos = randomPos, distance = 1.0, checkReach = false), CheckInHurt(checkInHurt = false), CheckOneTargetInDis(maxDistance = 6, checkin = false)
          RandomNumber "随机值": target = randomState, min = 0, max = 1
          BTSelector "待机动作"
            UnitAnimIntParameter "idle0": parameterName = IdleState, value = 0; CheckIntValue(value = randomState, target = 0, checktype = Equals)
            UnitAnimIntParameter "idle1": parameterName = IdleState, value = 1; CheckIntValue(value = randomState, target = 1, checktype = Equals)
          BTWait "wait": waitTime = 2.0; CheckOneTargetInDis(maxDistance = 6, checkin = false), CheckInHurt(checkInHurt = false))";

/// `label` is that of the second skill. With `checkRange` the monster casts that only if the target is within its range. The
/// monster follows its target while the conditions in `near` hold.
struct GoblinTree : TreeDefinition {
    GoblinTree(TreeId id, const char* label, bool checkRange, const char* near)
        : TreeDefinition(id,
                         fmt::format(Goblin, fmt::arg("label", label), fmt::arg("near", near),
                                     fmt::arg("range", checkRange ? "BTAction; CheckTargetInSkillDis(skillIndex = 1)" : "")),
                         {{"initPos", Vec3()}, {"inBattle", false}, {"randomPos", Vec3()}}) {}
};
constexpr const char* Near = "CheckTargetOutSkillDis(skillIndex = 0, distance = 1)";
GoblinTree attack({2, "CreateGoblin_1"}, "加攻释放", false, Near), defence({4, "CreateGoblin_3"}, "加防释放", false, Near);
GoblinTree fire({3, "CreateGoblin_2"}, "喷火释放", true,
                "CheckTargetOutSkillDis(skillIndex = 0, distance = 1), CheckTargetOutSkillDis(skillIndex = 1, distance = 2)");
GoblinTree rocket({5, "CreateGoblin_4"}, "火箭释放", true,
                  "CheckTargetOutSkillDis(skillIndex = 0, distance = 3), CheckTargetOutSkillDis(skillIndex = 1, distance = 3)");
}  // namespace
