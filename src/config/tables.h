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

// Includes every table, for code that loads, checks or registers all of them. Other code includes only the headers in
// tables/ whose rows it reads.

/// The list of all tables by name, in loading order.
struct ConfigRes {
    static OrderedMap<std::string, ConfigBase*>& configRes();
    static void CreateConfigRes();  ///< fills the list; a second call changes nothing
};
