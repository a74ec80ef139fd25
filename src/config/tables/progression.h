/*
 * Splits progression into seven tables, each with its own `id`. The name `levelExpConfig` starts
 * with a small letter; macro and type names are case-sensitive, so its column list and its uses
 * have to keep that spelling. In `AcupointConfig`, `type` is `Text` while `acupointType` is an
 * `Int`, so one cannot stand in for the other.
 */
#pragma once
#include "config/config_table.h"

// Progression of heroes between battles: levels and their minigames, experience and acupoints.

#define LevelNameConfig_COLUMNS(C) C(Int, id) C(Int, minLevel) C(Int, midLevel) C(Int, maxLevel) C(Int, maxLevelIcon) \
    C(Ints, effect)
// The three level columns are independent `Int` values, and their types say nothing about their
// order; `effect` is a list, so a row can carry several.
CONFIG_TABLE(LevelNameConfig, LevelNameCfgItem)

#define levelExpConfig_COLUMNS(C) C(Int, id) C(Int, exp) C(Int, lvupBigID) C(Int, missionVar) C(Int, freeExp) \
    C(Int, freeExpMax)
CONFIG_TABLE(levelExpConfig, levelExpCfgItem)

#define AcupointConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Text, type) C(Int, acupointType) C(Int, unlockLevel) \
    C(Int, attrId) C(Int, acupointIcon) C(Int, bgDes)
CONFIG_TABLE(AcupointConfig, AcupointCfgItem)

#define HeroAcupointConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, professionIcon) C(Int, classType) \
    C(Int, className) C(Ints, acupointList) C(Ints, cost) C(Int, bgDes)
CONFIG_TABLE(HeroAcupointConfig, HeroAcupointCfgItem)

#define LvupBigGameConfig_COLUMNS(C) C(Int, id) C(Int, costState) C(Text, stateNode) C(Int, nodeNumber)
CONFIG_TABLE(LvupBigGameConfig, LvupBigGameCfgItem)

#define LvupHugeGameConfig_COLUMNS(C) C(Int, id) C(Int, max) C(Int, ballANumber) C(Int, ballBNumber) C(Int, time) \
    C(Int, number) C(Int, atkTime) C(Ints, atk) C(Int, lighting)
CONFIG_TABLE(LvupHugeGameConfig, LvupHugeGameCfgItem)

#define LvupHugeBallConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, gas) C(Ints, speed) C(Int, resID)
CONFIG_TABLE(LvupHugeBallConfig, LvupHugeBallCfgItem)
