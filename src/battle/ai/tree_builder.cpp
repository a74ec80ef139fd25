#include "battle/ai/tree_builder.h"

#include <fmt/format.h>

std::string withChildren(const std::string& line, const NodeTexts& children) {
    std::string text = line;
    for (const std::string& child : children) {
        text += "\n  ";
        for (const char letter : child) {
            text += letter;
            if (letter == '\n') text += "  ";
        }
    }
    return text;
}
static NodeTexts joined(NodeTexts first, const NodeTexts& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

std::string monsterRoot(const NodeTexts& children, const NodeTexts& entrance) {
    const NodeTexts first = {withChildren("BTSequence \"出生检测\"", joined({"CheckOwnUnit \"找到自己\""}, entrance)),
                             "BTAction \"死亡检测\"; CheckUnitLive(checkDie = true)"};
    return withChildren("BTSequence \"root\"", {withChildren("BTSelector \"root\"", joined(first, children))});
}
std::string playEntrance(float seconds) {
    return withChildren(
        "BTSelector \"出场待机\"",
        {withChildren("BTSequence \"第一次出场并待机\"",
                      {FaceScreen, "BTAction \"FTL\"; CheckBoolValue(value = firsttimeslock, target = true)", pauseFor(seconds),
                       "UnitAnimIntParameter \"idle0\": parameterName = IdleState, value = 0",
                       "SetBoolValue \"not FTL\": target = firsttimeslock, value = false"}),
         withChildren("BTSequence \"非第一次不待机\"",
                      {"BTAction \"NFTL\"; CheckBoolValue(value = firsttimeslock, target = false)", "ReturnTrue"})});
}
std::string combatRoot(const NodeTexts& actions, const NodeTexts& entrance) {
    const std::string isValid = "BTAction \"检测对象是否有效\"; CheckTargetValid";
    return monsterRoot(
        {withChildren("BTSequence \"sequence0_2\"",
                      {withChildren("BTSelector \"目标检测\"", {isValid}), withChildren("BTSelector \"追击目标\"", actions)}),
         withChildren("BTSequence \"sequence2_1\"", {"MonsterFindOneTarget \"FindOneTarget\": dis = 100.0", isValid})},
        entrance);
}

// ------------------------------------------------------------------ actions

std::string attackSequence(const std::string& label, const std::string& range, int ready, const NodeTexts& steps) {
    const std::string gate = fmt::format(
        "BTAction \"是否到目标位置\"; CheckReachTarget(distance = {}, checkReach = true), CheckSkillOK(skillIndex = {})", range,
        ready);
    return withChildren(fmt::format("BTSequence \"{}\"", label), joined({gate}, steps));
}
std::string castWithoutWaiting(int skill, const std::string& label) {
    return fmt::format("UnitUseSkill \"{}\": skillIndex = {}, waitEnd = false", label, skill);
}
std::string castUntilCanMove(int skill, const std::string& label) {
    return fmt::format("UnitUseSkill \"{}\": skillIndex = {}, waitEnd = true", label, skill);
}
std::string castAndWait(int skill, const std::string& label) {
    return castUntilCanMove(skill, label) + fmt::format("\nUnitWaitSkill \"等待技能\": skillIndex = {}", skill);
}
std::string pauseFor(float seconds) { return fmt::format("WaitSeconds: seconds = {}", seconds); }

static std::string notReady(const SkillIndices& skills) {
    std::string text;
    for (const int skill : skills) text += fmt::format(", CheckSkillNotOK(skillIndex = {})", skill);
    return text;
}
std::string unlessReady(const std::string& label, const SkillIndices& ready) {
    return fmt::format("BTAction \"{}\"; {}", label, notReady(ready).substr(2));
}
std::string isTargetFar(const std::string& range) {
    return fmt::format("BTAction \"是否到目标位置\"; CheckReachTarget(distance = {}, checkReach = false)", range);
}
std::string followTarget(float speed, const std::string& range) {
    return fmt::format(
        "MonsterMoveTarget: destPos = targetPos, speedMult = {}; "
        "CheckCanMove, CheckReachTarget(distance = {}, checkReach = false)",
        speed, range);
}

static std::string moveUntil(float stop, const SkillIndices& until, const SkillIndices& atEnd, const char* endLabel) {
    const std::string farFromPos = fmt::format("CheckReachPos(pos = targetPos, distance = {}, checkReach = false)", stop);
    return fmt::format("{}, {}{}\nBTAction \"{}\"; {}{}", followTarget(1, "moveDis"), farFromPos, notReady(until), endLabel,
                       farFromPos, notReady(atEnd));
}
std::string runToTarget(float stop, const SkillIndices& until, const SkillIndices& atEnd) {
    return MarkTargetPos + "\n" + moveUntil(stop, until, atEnd, "到达位置跳出");
}
std::string approachTarget(float stop, const SkillIndices& until) {
    return MarkTargetPos + "\n" + isTargetFar("moveDis") + "\n" + moveUntil(stop, until, {}, "到达位置跳出");
}
std::string chaseTarget(const SkillIndices& unready, float stop, const SkillIndices& until, const NodeTexts& otherwise) {
    return withChildren("BTSelector \"追赶\"",
                        {withChildren("BTSequence \"技能未就绪\"",
                                      {unlessReady("所有技能都未就绪", unready), MarkTargetPos, isTargetFar("moveDis"),
                                       moveUntil(stop, until, until, "到达位置跳出或技能准备就绪时")}),
                         withChildren("BTSequence \"技能就绪时\"", otherwise)});
}

std::string playIdle(int state) {
    return fmt::format(
        "UnitAnimIntParameter \"idle{0}\": parameterName = IdleState, value = {0}; "
        "CheckIntValue(value = randomState, target = {0}, checktype = Equals)",
        state);
}
std::string faceTargetAndIdle() { return withChildren("BTSequence \"idle\"", {FaceMarkedPos, playIdle(0)}); }
