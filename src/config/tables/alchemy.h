/*
 * Describes each table as a column list, a macro `<table>_COLUMNS(C)` that calls `C(type, name)`
 * once for each column, followed by `CONFIG_TABLE` with the name of the table and of its item
 * type. The list has no meaning of its own: what a column turns into depends on the macro passed
 * as `C`. Each list starts with an `Int` column `id`. The columns use only `Int`, `Ints` and
 * `Objects`, so even `name`, `title` and `desc` are numbers here and not text.
 */
#pragma once
#include "config/config_table.h"

// Pills, recipes and furnaces, and the farm with its seeds.

#define DrugConfig_COLUMNS(C) C(Int, id) C(Int, desc) C(Int, costState) C(Int, useMax) C(Int, type) C(Int, typec) \
    C(Int, effectc) C(Int, period) C(Int, placeId) C(Int, drugSort) C(Int, isSpecial)
// A column list that spans several lines needs the backslash as the last character of each line
// but the last. A `//` comment inside it would swallow the columns after it, because the lines are
// joined before comments are removed.
CONFIG_TABLE(DrugConfig, DrugCfgItem)

#define DrugLevelConfig_COLUMNS(C) C(Int, id) C(Ints, costDurgs)
CONFIG_TABLE(DrugLevelConfig, DrugLevelCfgItem)

#define DrugHoleCountConfig_COLUMNS(C) C(Int, id) C(Objects, cost) C(Int, number)
CONFIG_TABLE(DrugHoleCountConfig, DrugHoleCountCfgItem)

#define DrugHoleEffectConfig_COLUMNS(C) C(Int, id) C(Objects, cost) C(Int, expBuff)
CONFIG_TABLE(DrugHoleEffectConfig, DrugHoleEffectCfgItem)

#define DrugBuffConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, effect) C(Int, time)
CONFIG_TABLE(DrugBuffConfig, DrugBuffCfgItem)

#define FurnaceConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, dungeon) C(Ints, raiseType) C(Int, furnaceDes) \
    C(Int, icon) C(Int, show)
CONFIG_TABLE(FurnaceConfig, FurnaceCfgItem)

#define FurnaceLvConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, name) C(Int, levelDes) C(Int, manaCostDown) \
    C(Int, doublePercet) C(Int, level) C(Ints, percent) C(Objects, costMeterial)
CONFIG_TABLE(FurnaceLvConfig, FurnaceLvCfgItem)

#define AlchemyConfig_COLUMNS(C) C(Int, id) C(Int, title) C(Int, produceMinID) C(Ints, produceId) \
    C(Ints, produceWeight) C(Ints, percentMeterial) C(Int, iconType) C(Objects, meterial) C(Objects, optionMeterial) \
    C(Int, dungeon) C(Int, typeName) C(Int, desc)
CONFIG_TABLE(AlchemyConfig, AlchemyCfgItem)

#define SeedConfig_COLUMNS(C) C(Int, id) C(Int, plantState) C(Int, iconId) C(Int, produceNumber) C(Int, time) \
    C(Int, cost) C(Int, unlock) C(Int, desc)
CONFIG_TABLE(SeedConfig, SeedCfgItem)

#define FarmConfig_COLUMNS(C) C(Int, id) C(Objects, cost)
CONFIG_TABLE(FarmConfig, FarmCfgItem)

#define SpringConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, level) C(Ints, vars) C(Objects, cost)
CONFIG_TABLE(SpringConfig, SpringCfgItem)
