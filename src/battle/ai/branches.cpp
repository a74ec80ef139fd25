#include "battle/ai/branches.h"

#include <fmt/format.h>

std::string under(const std::string& line, const Branches& branches) {
    std::string text = line;
    for (const std::string& branch : branches) {
        text += "\n  ";
        for (const char letter : branch) {
            text += letter;
            if (letter == '\n') text += "  ";
        }
    }
    return text;
}
static Branches joined(Branches first, const Branches& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

std::string alive(const Branches& branches, const Branches& entrance) {
    const Branches first = {under("BTSequence \"出生检测\"", joined({"CheckOwnUnit \"找到自己\""}, entrance)),
                            "BTAction \"死亡检测\"; CheckUnitLive(checkDie = true)"};
    return under("BTSequence \"root\"", {under("BTSelector \"root\"", joined(first, branches))});
}
std::string appears(float seconds) {
    return under("BTSelector \"出场待机\"",
                 {under("BTSequence \"第一次出场并待机\"",
                        {FacesScreen, "BTAction \"FTL\"; CheckBoolValue(value = firsttimeslock, target = true)", pauses(seconds),
                         "UnitAnimIntParameter \"idle0\": parameterName = IdleState, value = 0",
                         "SetBoolValue \"not FTL\": target = firsttimeslock, value = false"}),
                  under("BTSequence \"非第一次不待机\"",
                        {"BTAction \"NFTL\"; CheckBoolValue(value = firsttimeslock, target = false)", "ReturnTrue"})});
}
std::string hunts(const Branches& deeds, const Branches& entrance) {
    const std::string isValid = "BTAction \"检测对象是否有效\"; CheckTargetValid";
    return alive({under("BTSequence \"sequence0_2\"",
                        {under("BTSelector \"目标检测\"", {isValid}), under("BTSelector \"追击目标\"", deeds)}),
                  under("BTSequence \"sequence2_1\"", {"MonsterFindOneTarget \"FindOneTarget\": dis = 100.0", isValid})},
                 entrance);
}

// ------------------------------------------------------------------ deeds

std::string strikes(const std::string& name, const std::string& reach, int ready, const Branches& steps) {
    const std::string gate = fmt::format(
        "BTAction \"是否到目标位置\"; CheckReachTarget(distance = {}, checkReach = true), CheckSkillOK(skillIndex = {})", reach, ready);
    return under(fmt::format("BTSequence \"{}\"", name), joined({gate}, steps));
}
std::string begins(int skill, const std::string& name) {
    return fmt::format("UnitUseSkill \"{}\": skillIndex = {}, waitEnd = false", name, skill);
}
std::string uses(int skill, const std::string& name) {
    return fmt::format("UnitUseSkill \"{}\": skillIndex = {}, waitEnd = true", name, skill);
}
std::string casts(int skill, const std::string& name) {
    return uses(skill, name) + fmt::format("\nUnitWaitSkill \"等待技能\": skillIndex = {}", skill);
}
std::string pauses(float seconds) { return fmt::format("WaitSeconds: seconds = {}", seconds); }

static std::string notReady(const Skills& skills) {
    std::string text;
    for (const int skill : skills) text += fmt::format(", CheckSkillNotOK(skillIndex = {})", skill);
    return text;
}
std::string unless(const std::string& name, const Skills& ready) {
    return fmt::format("BTAction \"{}\"; {}", name, notReady(ready).substr(2));
}
std::string isFar(const std::string& reach) {
    return fmt::format("BTAction \"是否到目标位置\"; CheckReachTarget(distance = {}, checkReach = false)", reach);
}
std::string follows(float speed, const std::string& reach) {
    return fmt::format("MonsterMoveTarget: destPos = targetPos, speedMult = {}; "
                       "CheckCanMove, CheckReachTarget(distance = {}, checkReach = false)", speed, reach);
}

static std::string way(float stop, const Skills& until, const Skills& atEnd, const char* endName) {
    const std::string reach = fmt::format("CheckReachPos(pos = targetPos, distance = {}, checkReach = false)", stop);
    return fmt::format("{}, {}{}\nBTAction \"{}\"; {}{}", follows(1, "moveDis"), reach, notReady(until), endName, reach, notReady(atEnd));
}
std::string runs(float stop, const Skills& until, const Skills& atEnd) {
    return MarksTarget + "\n" + way(stop, until, atEnd, "到达位置跳出");
}
std::string approaches(float stop, const Skills& until) {
    return MarksTarget + "\n" + isFar("moveDis") + "\n" + way(stop, until, {}, "到达位置跳出");
}
std::string chases(const Skills& unready, float stop, const Skills& until, const Branches& otherwise) {
    return under("BTSelector \"追赶\"",
                 {under("BTSequence \"技能未就绪\"", {unless("所有技能都未就绪", unready), MarksTarget, isFar("moveDis"),
                                                     way(stop, until, until, "到达位置跳出或技能准备就绪时")}),
                  under("BTSequence \"技能就绪时\"", otherwise)});
}

std::string stands(int state) {
    return fmt::format("UnitAnimIntParameter \"idle{0}\": parameterName = IdleState, value = {0}; "
                       "CheckIntValue(value = randomState, target = {0}, checktype = Equals)", state);
}
std::string facesTarget() { return under("BTSequence \"idle\"", {FacesMark, stands(0)}); }
