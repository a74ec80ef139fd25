/*
 * Describes buffs in one table, whose switches such as `loop`, `replace` and `isDebuff` are
 * `Bool`, while `time`, `interval` and both property values are `Float`.
 */
#pragma once
#include "config/config_table.h"

#define BuffConfig_COLUMNS(C) C(Int, id) C(Text, name) C(Int, skill) C(Int, type) C(Bool, loop) C(Int, effectId) \
    C(Float, time) C(Float, interval) C(Float, speed) C(Float, multspeed) C(Bool, canLogic) C(Int, attacktype) \
    C(Float, propertyvalue) C(Float, propertyvalue2) C(Bool, replace) C(Int, times) C(Bool, drugeffect) \
    C(Bool, isDebuff) C(Int, buffIcon)
CONFIG_TABLE(BuffConfig, BuffCfgItem)
