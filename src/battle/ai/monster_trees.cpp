// The behaviour trees of normal monsters. The first argument is the tree's id in the monster table.
#include <fmt/format.h>

#include "battle/ai/tree.h"
#include "battle/ai/tree_builder.h"

namespace {
struct CombatTree : TreeDefinition {
    CombatTree(TreeId id, const NodeTexts& actions) : TreeDefinition(id, combatRoot(actions)) {}
};
const std::string SearchTarget = withChildren("BTSelector \"待机动作\"", {FindTarget});
const std::string TurnWhileWaiting = "MonsterTurnTarget \"等待技能\"";

// ------------------------------------------------------------------ monsters with one skill

/// Casts the skill if the target is near enough, otherwise approaches it.
struct OneSkillTree : CombatTree {
    OneSkillTree(TreeId id, float stop, const std::string& turn = TurnWhileWaiting, const std::string& idle = SearchTarget)
        : CombatTree(id, {attackSequence("sequence2_1", "attackDis", 0, {turn, castAndWait(0, "使用技能1")}),
                      withChildren("BTSequence \"sequence2_2\"", {approachTarget(stop)}), idle}) {}
};
OneSkillTree bandage({16, "CreateBandageMonster"}, 15);
OneSkillTree wog({18, "CreateWog"}, 7), wogSummon({45, "CreateWog_Summon"}, 7), wogShoot({53, "CreateWog_Shoot"}, 7);
OneSkillTree flowerElite({47, "CreateFlower_Elite"}, 7), flowerShoot({48, "CreateFlower_Shoot"}, 10);
const std::string IdlePose = withChildren("BTSelector \"待机动作\"", {playIdle(0)});
OneSkillTree pig({15, "Createpig1"}, 2, TurnToTargetAsync, IdlePose);
OneSkillTree stone({27, "CreateStoneMonster"}, 2, TurnToTargetAsync, IdlePose);
OneSkillTree eliteStone({46, "CreateEliteStoneMonster"}, 3, TurnToTargetAsync, IdlePose);

/// Continues to run at the target after the cast.
struct ChargerTree : TreeDefinition {
    ChargerTree(TreeId id, float speed, const NodeTexts& entrance) : TreeDefinition(id, combatRoot(actions(speed), entrance)) {}
    static NodeTexts actions(float speed) {
        return {attackSequence("sequence2_1", "attackDis", 0,
                               {TurnWhileWaiting, castUntilCanMove(0, "使用技能1"), followTarget(speed, "moveDis")}),
                withChildren("BTSequence \"sequence2_2\"",
                             {MarkTargetPos, isTargetFar("attackDis"), followTarget(1, "attackDis")})};
    }
};
ChargerTree coffin({17, "CreateEvilCoffin"}, 2, {}), coffinSummon({36, "CreateEvilCoffin_summon"}, 1, {playEntrance(0.5f)});

CombatTree ghostmask({25, "CreateGhostmask"}, {
    attackSequence("sequence2_1", "12.0", 0, {TurnToTargetAsync, castAndWait(0, "使用技能1")}),
    withChildren("BTSequence \"sequence2_2\"", {approachTarget(6)}),
    faceTargetAndIdle(),
});

// ------------------------------------------------------------------ monsters with several skills

CombatTree huowu({19, "CreateHuowu"}, {
    withChildren("BTSequence \"sequence2_1\"", {"BTAction; CheckSkillOK(skillIndex = 1)", TurnWhileWaiting,
                                                castAndWait(1, "使用技能1闪现"), "MonsterTurnTarget \"转向目标\"", pauseFor(2)}),
    attackSequence("sequence2_1", "attackDis", 0, {TurnToTarget, castAndWait(0, "使用技能0死光")}),
    withChildren("BTSequence \"sequence2_2\"", {approachTarget(6, {1})}),
    SearchTarget,
});

CombatTree shuangdaomo({20, "CreateShuangdaomo"}, {
    attackSequence("sequence2_1", "200.0", 0, {TurnToTarget, FaceScreen, castAndWait(0, "使用技能0刀魂召唤"), pauseFor(1)}),
    attackSequence("sequence2_1", "200.0", 3, {TurnToTarget, castAndWait(3, "使用技能3刀光连闪"), pauseFor(2)}),
    attackSequence("sequence2_1", "17.0", 2, {castAndWait(2, "使用技能2强化刀光一闪"), pauseFor(1)}),
    attackSequence("sequence2_1", "17.0", 1, {castAndWait(1, "使用技能1强化刀光一闪"), pauseFor(1)}),
    chaseTarget({0, 1}, 5, {0, 1}, {approachTarget(6, {0, 1})}),
    SearchTarget,
});
CombatTree shuangdaomo5({56, "CreateShuangdaomo_5"}, {
    attackSequence("sequence2_1", "200.0", 3,
                   {TurnToTarget, castWithoutWaiting(0, "使用技能0刀魂召唤"), castAndWait(3, "使用技能3刀光连闪"), pauseFor(2)}),
    attackSequence("sequence2_1", "20.0", 2, {castAndWait(2, "使用技能2强化刀光一闪"), pauseFor(1)}),
    attackSequence("sequence2_1", "20.0", 1, {castAndWait(1, "使用技能1强化刀光一闪"), pauseFor(1)}),
    chaseTarget({0, 1}, 5, {0, 1}, {approachTarget(6, {1, 2, 3})}),
    SearchTarget,
});

CombatTree evilBull({21, "CreateEvilBull"}, {
    attackSequence("sequence2_1", "attackDis", 0, {TurnToTarget, castAndWait(0, "使用技能0冲刺")}),
    chaseTarget({0}, 8, {0}, {runToTarget(8)}),
    SearchTarget,
});
CombatTree evilStatue({24, "CreateEvilstatue"}, {
    attackSequence("sequence2_1", "attackDis", 0, {TurnToTarget, castAndWait(0, "使用技能0砸地")}),
    chaseTarget({0}, 1, {0}, {runToTarget(3)}),
    SearchTarget,
});

const std::string WhirlAttack = attackSequence("sequence2_1", "attackDis", 0,
                                               {TurnToTarget, FaceScreen, castAndWait(0, "使用技能0武器乱舞"), pauseFor(1)});
const std::string ThrowAttack = attackSequence("sequence2_1", "attackDis", 2,
                                               {TurnToTarget, FaceScreen, castAndWait(2, "使用技能2武器投掷"), pauseFor(1)});
const std::string KingChase = chaseTarget({0, 1}, 1, {0, 1}, {unlessReady("大风车就绪时跳出", {0}), approachTarget(8)});
CombatTree shiwang({22, "CreateShiwang"}, {
    WhirlAttack,
    ThrowAttack,
    attackSequence("sequence2_2", "attackDis", 1, {TurnToTarget, castAndWait(1, "使用技能1武器风暴"), pauseFor(1)}),
    KingChase,
    SearchTarget,
});
CombatTree shiwang4({38, "CreateShiwang_4"}, {
    attackSequence("sequence2_1", "attackDis", 1,
                   {TurnToTarget, FaceScreen, castWithoutWaiting(3, "使用技能3武器回旋"), castAndWait(1, "使用技能1武器风暴"), pauseFor(1)}),
    WhirlAttack,
    ThrowAttack,
    KingChase,
    SearchTarget,
});

CombatTree styxFairy({26, "CreateStyxFairy"}, {
    attackSequence("sequence2_1", "attackDis", 0, {TurnToTarget, castAndWait(0, "使用技能0绷带地刺")}),
    attackSequence("sequence2_2", "attackDis", 1, {TurnToTarget, castAndWait(1, "使用技能1绷带领域")}),
    chaseTarget({0, 1}, 1, {0, 1}, {unlessReady("绷带地刺就绪时跳出", {0}), unlessReady("绷带领域就绪时跳出", {1}), approachTarget(9)}),
    SearchTarget,
});

// ------------------------------------------------------------------ monsters that do not fight

CombatTree idle({28, "CreateIdleMonster"}, {withChildren("BTSelector \"待机动作\"", {playIdle(0), playIdle(1)})});
TreeDefinition pot({51, "CreateTaoguanAI"}, monsterRoot({}));

const std::string CastAndDisappear = monsterRoot({withChildren(
    "BTSequence \"释放技能\"", {castUntilCanMove(0, "使用技能1"), "UnitWaitSkill \"持续使用技能\": skillIndex = 0", "MonsterHide \"怪物消失\""})});
TreeDefinition circle({50, "CreateCircleAI"}, CastAndDisappear), mirror({54, "CreateMirrormonster"}, CastAndDisappear);

/// Runs away ten times for 2 seconds and then disappears.
TreeDefinition pixiu({52, "CreatePixiuAI"}, monsterRoot({R"(BTSelector "逃跑时间计数"
  BTSequence "消失"
    BTAction "积点够了"; CheckFloatValue(value = points, target = 10.0, checktype = Bigger)
    SetFloatValue "积点清除": target = points, value = 0.0
    MonsterHide "怪物消失"
  BTSequence "释放技能"
    MonsterRunaway: maxTime = 2.0
    AddFloatValue: target = points, value = 1.0)"}), {{"points", 0.0f, true}});

const std::string LeapAway = R"(RandomPos "RandomPos": center = initPos, targetPos = randomPos, area = (8.0, 8.0)
MonsterMovePos "MonsterMovePos": targetPos = randomPos, speedMult = 1.5, speedparameter = 1.0; CheckCanMove, CheckReachPos(pos = randomPos, distance = 1.0, checkReach = false))";
const std::string RememberPos = "RecordUnitPos \"记录逃跑点\": targetPos = initPos";
const std::string Flee = withChildren("BTSequence \"sequence2_1\"", {
    "MonsterFindOneTarget \"FindOneTarget\": dis = 7.0",
    "BTAction \"CheckOneTarget\"; CheckOneTarget(maxDistance = 7)",
    "SetBoolValue \"SetInBattle\": target = inBattle, value = true",
    LeapAway, RememberPos, LeapAway, RememberPos, LeapAway,
    "PlayAudio \"播放逃跑音效\": audio = 241",
    fmt::format("UnitPlayEffect \"播放逃跑特效\": effectId = {}", GameConsts::FleeEffectId),
    "BTWait \"等待时间\": waitTime = 1.3",
    "BTWait \"等待\": waitTime = 0.2",
});
const std::string Wander = R"(BTSequence "sequence2_2"
  BTAction "CheckInBattle"; CheckBoolValue(value = inBattle, target = false)
  RandomPos "RandomPos": center = initPos, targetPos = randomPos, area = (3.0, 3.0)
  MonsterMovePos "MonsterMovePos": targetPos = randomPos, speedMult = 0.5, speedparameter = 0.1; CheckMonsterNoInHurt, CheckReachPos(pos = randomPos, distance = 1.0, checkReach = false)
  UnitAnimIntParameter "Idle": parameterName = IdleState, value = 0
  BTWait "等待时间": waitTime = 1.3; CheckMonsterNoInHurt)";
/// Wanders around. Flees in three leaps when a unit of the hero's side comes within 7 m.
TreeDefinition crab({1, "CreateAICrab"}, withChildren("BTSequence \"root\"", {withChildren("BTSelector \"root\"", {
    "BTSequence \"born\"\n  CheckOwnUnit \"找到自己\"\n  RecordUnitPos \"记录出生点\": targetPos = initPos",
    withChildren("BTSelector \"selector0_1\"", {"BTAction \"死了么，死了执行死亡，返回true\"; CheckUnitLive(checkDie = true)",
                                         withChildren("BTSelector \"selector1_1\"", {Flee, Wander})}),
})}), {{"initPos", Vec3()}, {"inBattle", false}, {"randomPos", Vec3()}});
}  // namespace
