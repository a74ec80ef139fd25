/*
 * Separates the general columns of a skill, such as icon, texts and unlocking, from those that
 * drive it in battle. `PositiveSkillConfig` and `MonsterSkillConfig` both have `cd`, `delay`,
 * `interval` and `radius`, but as independent lists, so a column added to one does not appear in
 * the other. Their bullet lists differ in name too: `bullets` and `bullet`.
 */
#pragma once
#include "config/config_table.h"

// Skills of heroes and monsters, and the passive skills that improve them.

#define SkillConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, times) C(Bool, passive) C(Int, detailCtr) \
    C(Bool, skillpool) C(Ints, mutualskills) C(Ints, unlockskills) C(Int, sect) C(Int, audio) C(Int, desc) \
    C(Int, icon) C(Int, influenceInfo) C(Int, skillStory) C(Bool, initial)
// `mutualskills` and `unlockskills` are lists, so one skill can name several others. `passive` is
// a `Bool` here but an `Ints` list in `PositiveSkillConfig`, so the name alone does not tell the
// type.
CONFIG_TABLE(SkillConfig, SkillCfgItem)

#define PositiveSkillConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Ints, passive) C(Float, cd) C(Float, delay) \
    C(Float, interval) C(Float, time) C(Float, radius) C(Float, targetradius) C(Int, times) \
    C(Float, reduceattackspeed) C(Int, buff) C(Ints, bullets) C(Ints, effects) C(Float, angle) C(Float, angle2) \
    C(Ints, audio) C(Int, maxmultiple) C(Int, multinternval)
CONFIG_TABLE(PositiveSkillConfig, PositiveSkillCfgItem)

#define PassiveSkillConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Ints, posiveskills) C(Ints, attrtype) \
    C(Floats, attrvalue) C(Bool, issect) C(Int, icon) C(Bool, replace) C(Int, equipid)
CONFIG_TABLE(PassiveSkillConfig, PassiveSkillCfgItem)

#define MonsterSkillConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Float, cd) C(Float, delay) C(Float, interval) \
    C(Float, time) C(Int, times) C(Float, radius) C(Ints, bullet) C(Ints, effects) C(Float, angle) C(Ints, audio) \
    C(Int, monsterId) C(Ints, buffId) C(Int, preaudio) C(Float, attackDis) C(Float, moveSpeed) C(Float, moveTime) \
    C(Float, triggerDis) C(Int, count)
CONFIG_TABLE(MonsterSkillConfig, MonsterSkillCfgItem)
