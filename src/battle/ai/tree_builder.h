#pragma once
#include <string>
#include <vector>

// Builds the texts of monster trees (see `TreeDefinition`) from parts that many of them share. Labels appear only in the log.

using NodeTexts = std::vector<std::string>;
using SkillIndices = std::vector<int>;  ///< indices into the skill list of the monster

/// Returns a node with these children, indented below it.
std::string withChildren(const std::string& line, const NodeTexts& children);

/// The root of the trees of all monsters. On its first tick the monster plays `entrance`; a dead monster does nothing; otherwise
/// `children` run.
std::string monsterRoot(const NodeTexts& children, const NodeTexts& entrance = {});
/// An entrance: the monster faces the screen and waits.
std::string playEntrance(float seconds);
/// The root of fighting monsters. Keeps a living unit of the hero's side as the target and runs the
/// first of `actions` that succeeds.
std::string combatRoot(const NodeTexts& actions, const NodeTexts& entrance = {});

// ------------------------------------------------------------------ actions

/// Runs `steps` if the target is within `range` (a number or a variable) and the skill `ready` is ready.
std::string attackSequence(const std::string& label, const std::string& range, int ready, const NodeTexts& steps);
std::string castWithoutWaiting(int skill, const std::string& label);  ///< casts and continues at once
std::string castUntilCanMove(int skill, const std::string& label);    ///< casts and continues when the monster can act again
/// Like `castUntilCanMove`, and then waits until the skill was used or cannot be used now. The usual choice.
std::string castAndWait(int skill, const std::string& label);
std::string pauseFor(float seconds);

/// Follows the target while none of the skills `unready` is ready, up to `stop` metres or until one of `until` is ready.
/// Runs `otherwise` if that fails.
std::string chaseTarget(const SkillIndices& unready, float stop, const SkillIndices& until, const NodeTexts& otherwise);
/// Runs to the target's current position until `stop` metres away, within `moveDis` of the target, or one of `until` is ready.
/// Fails on arrival or when one of `atEnd` is ready, so that the tree chooses again.
std::string runToTarget(float stop, const SkillIndices& until = {}, const SkillIndices& atEnd = {});
/// Does the same, but fails at once if the target is already within `moveDis`.
std::string approachTarget(float stop, const SkillIndices& until = {});
/// Succeeds if none of the skills `ready` is ready.
std::string unlessReady(const std::string& label, const SkillIndices& ready);
std::string isTargetFar(const std::string& range);  ///< succeeds if the target is further away than `range`
/// Follows the target until it is within `range`. `speed` multiplies the walking speed.
std::string followTarget(float speed, const std::string& range);

inline const std::string TurnToTarget = "MonsterTurnTarget", TurnToTargetAsync = "MonsterTurnTargetAsync \"转身\"";
inline const std::string FaceScreen = "MonsterTurnAngle \"转向屏幕\": dir = (0, 0, -1)";
inline const std::string MarkTargetPos = "MonsterMarkTargetPos \"MonsterMarkTargetPos\"";
inline const std::string FaceMarkedPos = "MonsterTurnRotation \"面向角色\"";
inline const std::string FindTarget = "MonsterFindOneTarget \"FindOneTarget\": dis = 100.0\nMonsterTurnTarget \"转向目标\"";
std::string playIdle(int state);  ///< plays this idle animation if the variable `randomState` has the same value, otherwise fails
std::string faceTargetAndIdle();
