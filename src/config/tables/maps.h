/*
 * Describes a dungeon by one wide row of `MapConfig`, with separate tables for events, poison
 * zones and props. `MapConfig` has the `Ints` columns `events` and `poisonouses`, so one map can
 * list several of each. Similar names differ in type: `reward1` of `MapConfig` is `Objects`, but
 * `rewards1` of `MapEventConfig` is `Ints`, next to a `rewards` that is `Objects`.
 */
#pragma once
#include "config/config_table.h"

// Dungeons: waves of monsters, events, pickups and poison zones.

#define MapConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, audio) C(Int, bossaudio) C(Int, bossBGM) C(Int, modelId) \
    C(Ints, poisonouses) C(Ints, events) C(Floats, eventtime) C(Ints, eventkill) C(Floats, detectinterval) \
    C(Ints, perBornCount) C(Float, w) C(Float, h) C(Int, bosseffect) C(Ints, killcount) C(Ints, existmonsters) \
    C(Ints, normalcount) C(Text, normalmonsters) C(Ints, elitistcount) C(Ints, elitistpercount) \
    C(Text, elitistmonsters) C(Ints, bosscount) C(Ints, bosspercount) C(Text, bossmonsters) C(Int, iconSprite) \
    C(Int, bossIconSprite1) C(Int, bossIconSprite2) C(Int, bossIconSprite3) C(Int, deadIcon1) C(Int, deadIcon2) \
    C(Int, deadIcon3) C(Int, cost) C(Objects, reward1) C(Objects, reward2) C(Objects, reward3) C(Ints, potcount) \
    C(Int, potid) C(Int, rewardGet) C(Int, bossnum)
// The counts of normal, elitist and boss monsters are `Ints`, whereas `normalmonsters`,
// `elitistmonsters` and `bossmonsters` are `Text` and do not arrive as lists of numbers. Rewards,
// boss sprites and dead icons are three numbered columns each, so a fourth one needs a new column
// and not just more data.
CONFIG_TABLE(MapConfig, MapCfgItem)

#define MapEventConfig_COLUMNS(C) C(Int, id) C(Text, name) C(Text, progressdesc) C(Bool, showEvent) C(Bool, showTask) \
    C(Int, type) C(Int, monsterid) C(Int, skillid) C(Float, time) C(Float, delay) C(Floats, targets) \
    C(Objects, rewards) C(Ints, rewards1) C(Floats, propertyvalues) C(Float, radius) C(Int, count) \
    C(Float, anglespeed) C(Int, effect) C(Int, subevent)
CONFIG_TABLE(MapEventConfig, MapEventCfgItem)

#define MapPoisonousConfig_COLUMNS(C) C(Int, id) C(Ints, times) C(Floats, radiuses) C(Float, interval) \
    C(Float, hurtRadio)
CONFIG_TABLE(MapPoisonousConfig, MapPoisonousCfgItem)

#define MapPropConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, poolType) C(Int, preLoadNum) C(Int, modelId) \
    C(Int, minNum) C(Int, expNum) C(Int, buffId) C(Int, effectId) C(Objects, skills) C(Int, sectprob) \
    C(Float, radius) C(Int, itemId) C(Float, pickedRange) C(Int, skillid) C(Ints, value) C(Float, time)
CONFIG_TABLE(MapPropConfig, MapPropCfgItem)
