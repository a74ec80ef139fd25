/*
 * Describes relics, their levels and their steps in three tables; `RelicLvConfig` has `relicId`
 * and `level` beside its own `id`, so one relic can have many rows.
 */
#pragma once
#include "config/config_table.h"

#define RelicConfig_COLUMNS(C) C(Int, id) C(Int, stepNumber) C(Int, local) C(Int, classType) C(Ints, path) \
    C(Text, type) C(Int, relicIcon)
CONFIG_TABLE(RelicConfig, RelicCfgItem)

#define RelicLvConfig_COLUMNS(C) C(Int, id) C(Int, relicId) C(Int, level) C(Int, attrId) C(Objects, cost)
CONFIG_TABLE(RelicLvConfig, RelicLvCfgItem)

#define RelicStepConfig_COLUMNS(C) C(Int, id) C(Int, number)
CONFIG_TABLE(RelicStepConfig, RelicStepCfgItem)
