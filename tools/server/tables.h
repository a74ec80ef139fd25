#pragma once
#include <string>

#include "config/tables.h"
#include "server/account.pb.h"

namespace server {

/// The game's tables and server.json. The server has its own copy, because in tests the client runs in the same program and
/// reloads its tables.
struct Tables {
    explicit Tables(const std::string& folder);

    ItemConfig items;
    EquipmentAttConfig equipment;
    EnhanceConfig enhancements;
    SetsConfig sets;
    HeadConfig heads;
    CityExpConfig playerLevels;
    CityBuildingConfig buildings;
    HeroConfig heroes;
    levelExpConfig levels;
    LevelNameConfig tiers;
    AcupointConfig acupoints;
    HeroAcupointConfig heroAcupoints;
    DrugConfig pills;
    DrugHoleCountConfig holeCounts;
    DrugHoleEffectConfig holeEffects;
    DrugBuffConfig pillBuffs;
    AlchemyConfig recipes;
    FurnaceConfig furnaces;
    FurnaceLvConfig furnaceLevels;
    SeedConfig seeds;
    FarmConfig plots;
    SpringConfig springs;
    RelicConfig relics;
    RelicLvConfig relicLevels;
    RelicStepConfig relicSteps;
    NormalConfig draws;
    UpConfig upItems;
    StepConfig steps;
    ShopConfig shop;
    StoreConfig stores;
    PowerConfig powers;
    TaskConfig tasks;
    NewPlayerTaskConfig sevenTasks;
    SignConfig signs;
    GuideConfig guides;
    MissionConfig missions;
    NpcConfig npcs;
    NpcTaskConfig npcTasks;
    MapConfig maps;
    MapPropConfig props;
    SkillConfig skills;
    Offers offers;
};

}  // namespace server
