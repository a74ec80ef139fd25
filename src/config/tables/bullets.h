/*
 * Describes bullets in one table; `radius`, `time` and `speed` each have a second column with the
 * suffix 2, and `angle` is an `Int` although `anglespeed` is a `Float`.
 */
#pragma once
#include "config/config_table.h"

#define BulletConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, skill) C(Int, startpos) C(Int, hitbuff) \
    C(Int, ownerbuff) C(Int, hurtType) C(Float, damagemult) C(Float, delay) C(Float, anglespeed) C(Float, w) \
    C(Float, h) C(Float, radius) C(Float, radius2) C(Int, angle) C(Float, time) C(Float, time2) C(Float, speed) \
    C(Float, speed2) C(Ints, audioId) C(Int, modelId) C(Int, effectId) C(Int, triggerbullet) C(Float, interval) \
    C(Int, hiteffect) C(Int, pierce)
CONFIG_TABLE(BulletConfig, BulletCfgItem)
