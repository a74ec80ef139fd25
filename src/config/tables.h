#pragma once
#include "config/tables/alchemy.h"
#include "config/tables/buffs.h"
#include "config/tables/bullets.h"
#include "config/tables/effects.h"
#include "config/tables/progression.h"
#include "config/tables/items.h"
#include "config/tables/maps.h"
#include "config/tables/relics.h"
#include "config/tables/resources.h"
#include "config/tables/shop.h"
#include "config/tables/skills.h"
#include "config/tables/town.h"
#include "config/tables/units.h"

// All tables, for those who load, check or define them. Everybody else includes the few whose rows he reads.

/// All tables by name, in the order of loading.
struct ConfigRes {
    static OrderedMap<std::string, ConfigBase*>& configRes();
    static void CreateConfigRes();  ///< fills it; a second call changes nothing
};
