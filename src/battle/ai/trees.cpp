// How ordinary monsters behave, by the number in their table.
#include "battle/ai/branches.h"
#include "battle/ai/tree.h"

namespace {
struct Hunter : TreeText {
    Hunter(int32_t id, const Branches& deeds) : TreeText(id, hunts(deeds)) {}
};
const std::string LooksAbout = under("BTSelector \"待机动作\"", {LooksForOne});
const std::string WaitingTurn = "MonsterTurnTarget \"等待技能\"";

// ------------------------------------------------------------------ with one skill

/// Casts when it is near enough, else runs there.
struct Striker : Hunter {
    Striker(int32_t id, float stop, const std::string& turn = WaitingTurn, const std::string& idle = LooksAbout)
        : Hunter(id, {strikes("sequence2_1", "attackDis", 0, {turn, casts(0, "使用技能1")}),
                      under("BTSequence \"sequence2_2\"", {approaches(stop)}), idle}) {}
};
Striker bandage(16, 15), wog(18, 7), wogSummon(45, 7), flowerElite(47, 7), flowerShoot(48, 10), wogShoot(53, 7);
const std::string Idles = under("BTSelector \"待机动作\"", {stands(0)});
Striker pig(15, 2, TurnsAsync, Idles), stone(27, 2, TurnsAsync, Idles), eliteStone(46, 3, TurnsAsync, Idles);

/// Runs on into its target once it has cast.
struct Charger : TreeText {
    Charger(int32_t id, float speed, const Branches& entrance)
        : TreeText(id, hunts({strikes("sequence2_1", "attackDis", 0, {WaitingTurn, uses(0, "使用技能1"), follows(speed, "moveDis")}),
                              under("BTSequence \"sequence2_2\"", {MarksTarget, isFar("attackDis"), follows(1, "attackDis")})},
                             entrance)) {}
};
Charger coffin(17, 2, {}), coffinSummon(36, 1, {appears(0.5f)});

Hunter ghostmask(25, {
    strikes("sequence2_1", "12.0", 0, {TurnsAsync, casts(0, "使用技能1")}),
    under("BTSequence \"sequence2_2\"", {approaches(6)}),
    facesTarget(),
});

// ------------------------------------------------------------------ with several skills

Hunter huowu(19, {
    under("BTSequence \"sequence2_1\"", {"BTAction; CheckSkillOK(skillIndex = 1)", WaitingTurn, casts(1, "使用技能1闪现"),
                                         "MonsterTurnTarget \"转向目标\"", pauses(2)}),
    strikes("sequence2_1", "attackDis", 0, {Turns, casts(0, "使用技能0死光")}),
    under("BTSequence \"sequence2_2\"", {approaches(6, {1})}),
    LooksAbout,
});

Hunter shuangdaomo(20, {
    strikes("sequence2_1", "200.0", 0, {Turns, FacesScreen, casts(0, "使用技能0刀魂召唤"), pauses(1)}),
    strikes("sequence2_1", "200.0", 3, {Turns, casts(3, "使用技能3刀光连闪"), pauses(2)}),
    strikes("sequence2_1", "17.0", 2, {casts(2, "使用技能2强化刀光一闪"), pauses(1)}),
    strikes("sequence2_1", "17.0", 1, {casts(1, "使用技能1强化刀光一闪"), pauses(1)}),
    chases({0, 1}, 5, {0, 1}, {approaches(6, {0, 1})}),
    LooksAbout,
});
Hunter shuangdaomo5(56, {
    strikes("sequence2_1", "200.0", 3, {Turns, begins(0, "使用技能0刀魂召唤"), casts(3, "使用技能3刀光连闪"), pauses(2)}),
    strikes("sequence2_1", "20.0", 2, {casts(2, "使用技能2强化刀光一闪"), pauses(1)}),
    strikes("sequence2_1", "20.0", 1, {casts(1, "使用技能1强化刀光一闪"), pauses(1)}),
    chases({0, 1}, 5, {0, 1}, {approaches(6, {1, 2, 3})}),
    LooksAbout,
});

Hunter evilBull(21, {strikes("sequence2_1", "attackDis", 0, {Turns, casts(0, "使用技能0冲刺")}), chases({0}, 8, {0}, {runs(8)}), LooksAbout});
Hunter evilStatue(24, {strikes("sequence2_1", "attackDis", 0, {Turns, casts(0, "使用技能0砸地")}), chases({0}, 1, {0}, {runs(3)}), LooksAbout});

const std::string Whirls = strikes("sequence2_1", "attackDis", 0, {Turns, FacesScreen, casts(0, "使用技能0武器乱舞"), pauses(1)});
const std::string Throws = strikes("sequence2_1", "attackDis", 2, {Turns, FacesScreen, casts(2, "使用技能2武器投掷"), pauses(1)});
const std::string KingRuns = chases({0, 1}, 1, {0, 1}, {unless("大风车就绪时跳出", {0}), approaches(8)});
Hunter shiwang(22, {
    Whirls,
    Throws,
    strikes("sequence2_2", "attackDis", 1, {Turns, casts(1, "使用技能1武器风暴"), pauses(1)}),
    KingRuns,
    LooksAbout,
});
Hunter shiwang4(38, {
    strikes("sequence2_1", "attackDis", 1, {Turns, FacesScreen, begins(3, "使用技能3武器回旋"), casts(1, "使用技能1武器风暴"), pauses(1)}),
    Whirls,
    Throws,
    KingRuns,
    LooksAbout,
});

Hunter styxFairy(26, {
    strikes("sequence2_1", "attackDis", 0, {Turns, casts(0, "使用技能0绷带地刺")}),
    strikes("sequence2_2", "attackDis", 1, {Turns, casts(1, "使用技能1绷带领域")}),
    chases({0, 1}, 1, {0, 1}, {unless("绷带地刺就绪时跳出", {0}), unless("绷带领域就绪时跳出", {1}), approaches(9)}),
    LooksAbout,
});

// ------------------------------------------------------------------ that do not fight

Hunter idle(28, {under("BTSelector \"待机动作\"", {stands(0), stands(1)})});
TreeText pot(51, alive({}));

const std::string CastsAndGoes = alive({under(
    "BTSequence \"释放技能\"", {uses(0, "使用技能1"), "UnitWaitSkill \"持续使用技能\": skillIndex = 0", "MonsterHide \"怪物消失\""})});
TreeText circle(50, CastsAndGoes), mirror(54, CastsAndGoes);

/// Runs about ten times and is gone.
TreeText pixiu(52, alive({R"(BTSelector "逃跑时间计数"
  BTSequence "消失"
    BTAction "积点够了"; CheckFloatValue(value = points, target = 10.0, checktype = Bigger)
    SetFloatValue "积点清除": target = points, value = 0.0
    MonsterHide "怪物消失"
  BTSequence "释放技能"
    MonsterRunaway: maxTime = 2.0
    AddFloatValue: target = points, value = 1.0)"}), {{"points", 0.0f, true}});

/// Strolls, and flees in three leaps when somebody comes near.
const std::string Leaps = R"(RandomPos "RandomPos": center = initPos, targetPos = randomPos, area = (8.0, 8.0)
MonsterMovePos "MonsterMovePos": targetPos = randomPos, speedMult = 1.5, speedparameter = 1.0; CheckCanMove, CheckReachPos(pos = randomPos, distance = 1.0, checkReach = false))";
const std::string Remembers = "RecordUnitPos \"记录逃跑点\": targetPos = initPos";
const std::string Flees = under("BTSequence \"sequence2_1\"", {R"(MonsterFindOneTarget "FindOneTarget": dis = 7.0
BTAction "CheckOneTarget"; CheckOneTarget(maxDistance = 7)
SetBoolValue "SetInBattle": target = inBattle, value = true)",
                                                               Leaps, Remembers, Leaps, Remembers, Leaps, R"(PlayAudio "播放逃跑音效": audio = 241
UnitPlayEffect "播放逃跑特效": effectId = 30050
BTWait "等待时间": waitTime = 1.3
BTWait "等待": waitTime = 0.2)"});
const std::string Strolls = R"(BTSequence "sequence2_2"
  BTAction "CheckInBattle"; CheckBoolValue(value = inBattle, target = false)
  RandomPos "RandomPos": center = initPos, targetPos = randomPos, area = (3.0, 3.0)
  MonsterMovePos "MonsterMovePos": targetPos = randomPos, speedMult = 0.5, speedparameter = 0.1; CheckMonsterNoInHurt, CheckReachPos(pos = randomPos, distance = 1.0, checkReach = false)
  UnitAnimIntParameter "Idle": parameterName = IdleState, value = 0
  BTWait "等待时间": waitTime = 1.3; CheckMonsterNoInHurt)";
TreeText crab(1, under("BTSequence \"root\"", {under("BTSelector \"root\"", {
    "BTSequence \"born\"\n  CheckOwnUnit \"找到自己\"\n  RecordUnitPos \"记录出生点\": targetPos = initPos",
    under("BTSelector \"selector0_1\"", {"BTAction \"死了么，死了执行死亡，返回true\"; CheckUnitLive(checkDie = true)",
                                         under("BTSelector \"selector1_1\"", {Flees, Strolls})}),
})}), {{"initPos", Vec3()}, {"inBattle", false}, {"randomPos", Vec3()}});
}  // namespace
