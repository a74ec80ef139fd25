#pragma once
#include <string>
#include <vector>

// What the trees of monsters have in common, as text for `TreeDefinition`.

using NodeTexts = std::vector<std::string>;
using SkillIndices = std::vector<int>;  ///< places in the monster's list

std::string withChildren(const std::string& line, const NodeTexts& branches);

/// The frame: on its first tick the monster finds itself and makes its `entrance`; a dead one does nothing.
std::string monsterRoot(const NodeTexts& branches, const NodeTexts& entrance = {});
/// An entrance: it faces the screen and stands for a while.
std::string playEntrance(float seconds);
/// Keeps somebody of the hero's side as its target, and does with him the first of `deeds` that can be done.
std::string combatRoot(const NodeTexts& deeds, const NodeTexts& entrance = {});

// ------------------------------------------------------------------ deeds

/// These steps, once the target is as near as `reach`, a number or a variable, and its skill `ready` is.
std::string attackSequence(const std::string& name, const std::string& reach, int ready, const NodeTexts& steps);
std::string castWithoutWaiting(int skill, const std::string& name);  ///< casts, and goes on at once
std::string castUntilCanMove(int skill, const std::string& name);    ///< casts, and goes on when it may move again
std::string castAndWait(int skill, const std::string& name);   ///< casts and waits, what nearly all do
std::string pauseFor(float seconds);

/// Runs after it while none of `unready` is ready, and in another way when that fails.
std::string chaseTarget(const SkillIndices& unready, float stop, const SkillIndices& until, const NodeTexts& otherwise);
/// To where the target is now, until it is `stop` away, as near as it wants to come, or one of `until` is ready.
std::string runToTarget(float stop, const SkillIndices& until = {}, const SkillIndices& atEnd = {});
std::string approachTarget(float stop, const SkillIndices& until = {});  ///< not when it is near already
std::string unlessReady(const std::string& name, const SkillIndices& ready);
std::string isTargetFar(const std::string& reach);
std::string followTarget(float speed, const std::string& reach);

inline const std::string TurnToTarget = "MonsterTurnTarget", TurnToTargetAsync = "MonsterTurnTargetAsync \"转身\"";
inline const std::string FaceScreen = "MonsterTurnAngle \"转向屏幕\": dir = (0, 0, -1)";
inline const std::string MarkTargetPos = "MonsterMarkTargetPos \"MonsterMarkTargetPos\"";
inline const std::string FaceMarkedPos = "MonsterTurnRotation \"面向角色\"";
inline const std::string FindTarget = "MonsterFindOneTarget \"FindOneTarget\": dis = 100.0\nMonsterTurnTarget \"转向目标\"";
std::string playIdle(int state);  ///< in its first or second way, as `randomState` says
std::string faceTargetAndIdle();
