/*
 * Gives heroes, monsters and pets a table each instead of one shared set of columns. `modelId`,
 * `radius` and `dieAudio` recur in all three, so a change meant for every unit has to be made
 * three times. Monsters and pets have a list `skills`, whereas a hero has the single columns
 * `defaultSkill` and `dashSkill`.
 */
#pragma once
#include "config/config_table.h"

// Heroes, monsters and pets, and the experience that each level in a battle takes.

#define MonsterConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, modelId) C(Bool, boss) C(Bool, elite) C(Bool, pot) \
    C(Ints, skills) C(Float, warnDis) C(Float, radius) C(Int, dieAudio) C(Int, hitaudio) C(Int, hiteffect) \
    C(Bool, dizzy) C(Int, maxNum) C(Int, ai) C(Ints, propid) C(Ints, propratio) C(Int, atk) C(Long, hp) C(Int, speed) \
    C(Int, borntype) C(Float, moveDis) C(Bool, flightunit)
// `hp` is a `Long` while `atk` is an `Int`; reading `hp` into a narrower integer can cut off a
// large value. `boss`, `elite` and `pot` are separate switches, so the types allow more than one
// to be set.
CONFIG_TABLE(MonsterConfig, MonsterCfgItem)

#define HeroConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, schtype) C(Int, modelId) C(Int, logic) \
    C(Int, bornEffect) C(Int, defaultSkill) C(Int, skillDelay) C(Float, radius) C(Int, dieAudio) C(Int, iconSprite) \
    C(Int, professionIcon) C(Int, silhouette) C(Int, spine) C(Int, successaudio) C(Int, hitaudio) C(Int, hiteffect) \
    C(Int, dashSkill) C(Ints, skillradio) C(Ints, positiveskillradio) C(Ints, schpositiveskillradio)
CONFIG_TABLE(HeroConfig, HeroCfgItem)

#define PetConfig_COLUMNS(C) C(Int, id) C(Int, modelId) C(Int, logic) C(Ints, skills) C(Float, radius) \
    C(Int, dieAudio) C(Int, hitaudio) C(Int, ai)
CONFIG_TABLE(PetConfig, PetCfgItem)

#define ExpConfig_COLUMNS(C) C(Int, id) C(Int, exp)
CONFIG_TABLE(ExpConfig, ExpCfgItem)
