/*
 * Declares the tables of the town, in which conditions, rewards and the functions of NPCs are
 * `Objects` columns. Dialogues take two tables: `TalkConfig` has just the list `talkGroup`, and
 * `TalkDetailConfig` has the spines and skins of the left and right side. `Name` and `NameLocal`
 * start with a capital, unlike the other columns, and the suffix `_c` of the condition columns is
 * part of their names.
 */
#pragma once
#include "config/config_table.h"

// The town: buildings, NPCs and their dialogues, tasks and missions; also tutorials (guides) and pets (heads).

#define CityExpConfig_COLUMNS(C) C(Int, id) C(Int, exp)
// Has the same two columns as `ExpConfig`, but from a list of its own, so a change to one table
// leaves the other as it is.
CONFIG_TABLE(CityExpConfig, CityExpCfgItem)

#define CityBuildingConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Objects, unlockCondition_c) C(Int, painting) \
    C(Int, icon) C(Int, effect) C(Ints, subEffect) C(Text, prefix) C(Int, unlockIcon) C(Int, desc) C(Int, vaguemask)
CONFIG_TABLE(CityBuildingConfig, CityBuildingCfgItem)

#define NpcConfig_COLUMNS(C) C(Int, id) C(Int, name) C(Int, npcStatus) C(Int, npcTalk) C(Int, icon) C(Int, painting) \
    C(Objects, listFunction) C(Objects, listChat)
CONFIG_TABLE(NpcConfig, NpcCfgItem)

#define NpcTaskConfig_COLUMNS(C) C(Int, id) C(Int, title) C(Objects, finishCondition_c) C(Objects, reward) \
    C(Int, getDesc) C(Int, finishDesc) C(Int, unfinishDesc)
CONFIG_TABLE(NpcTaskConfig, NpcTaskCfgItem)

#define TaskConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, title) C(Int, desc) C(Int, sort)
CONFIG_TABLE(TaskConfig, TaskCfgItem)

#define MissionConfig_COLUMNS(C) C(Int, id) C(Int, spineId) C(Int, title) C(Int, desc) C(Int, heroNumber) \
    C(Int, seekTime)
CONFIG_TABLE(MissionConfig, MissionCfgItem)

#define TalkConfig_COLUMNS(C) C(Int, id) C(Ints, talkGroup)
CONFIG_TABLE(TalkConfig, TalkCfgItem)

#define TalkDetailConfig_COLUMNS(C) C(Int, id) C(Int, Name) C(Int, NameLocal) C(Int, leftSpine) C(Text, leftSkin) \
    C(Int, rightSpine) C(Text, rightSkin) C(Ints, beforeAnimate) C(Ints, afterAnimate) C(Int, talkDes)
CONFIG_TABLE(TalkDetailConfig, TalkDetailCfgItem)

#define GuideConfig_COLUMNS(C) C(Int, id)
CONFIG_TABLE(GuideConfig, GuideCfgItem)

#define HeadConfig_COLUMNS(C) C(Int, id) C(Int, resId)
CONFIG_TABLE(HeadConfig, HeadCfgItem)
