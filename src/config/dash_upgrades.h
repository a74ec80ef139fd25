#pragma once
#include "config/tables/skills.h"

/// Returns whether the row is an upgrade that a run offers from the start. Such upgrades improve the hero's dash.
inline bool isDashUpgrade(const SkillCfgItem& skill) { return skill.initial && !skill.skillpool; }
/// Returns whether a dash upgrade is for heroes of this school. One without a school is for all heroes.
inline bool isForSchool(const SkillCfgItem& skill, int32_t school) { return skill.sect == 0 || skill.sect == school; }
