/*
 * Describes effects in one table, with `loop` and `particle` as its `Bool` columns.
 */
#pragma once
#include "config/config_table.h"

#define EffectConfig_COLUMNS(C) C(Int, id) C(Bool, loop) C(Bool, particle) C(Int, mountType) C(Int, modelId) \
    C(Int, audio)
CONFIG_TABLE(EffectConfig, EffectCfgItem)
