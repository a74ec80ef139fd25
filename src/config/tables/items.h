/*
 * Spreads items and equipment over separate tables. Columns such as `setsId` and `suitId` are
 * plain `Int` values, so the declarations themselves tie no table to another. The one `Text`
 * column is `meterial` of `EnhanceConfig`, unlike the `Objects` column of the same name in
 * `AlchemyConfig`.
 */
#pragma once
#include "config/config_table.h"

// Items, and the attributes, enhancement and sets of equipment.

#define ItemConfig_COLUMNS(C) C(Int, id) C(Int, title) C(Int, type) C(Int, numMax) C(Int, iconSprite) C(Int, desc) \
    C(Int, typeName) C(Int, quality) C(Int, equipSlot) C(Int, attributeType)
// All ten columns are `Int`, so `title`, `desc` and `typeName` hold numbers, not text.
CONFIG_TABLE(ItemConfig, ItemCfgItem)

#define EquipmentAttConfig_COLUMNS(C) C(Int, id) C(Int, skillid) C(Int, professionClass) C(Ints, attrRed) \
    C(Int, setsId) C(Int, professionIcon) C(Int, gif) C(Int, attrGreen) C(Int, attrBlue) C(Int, attrPurple) \
    C(Int, attrOrange)
CONFIG_TABLE(EquipmentAttConfig, EquipmentAttCfgItem)

#define EnhanceConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, level) C(Int, atk) C(Int, hp) C(Int, qi) \
    C(Text, meterial)
CONFIG_TABLE(EnhanceConfig, EnhanceCfgItem)

#define SetsConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Ints, attrSets) C(Int, gif) C(Ints, equips)
CONFIG_TABLE(SetsConfig, SetsCfgItem)

#define AttrColourConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, type) C(Int, skillLink) C(Int, suitId)
CONFIG_TABLE(AttrColourConfig, AttrColourCfgItem)
