/*
 * Declares mostly narrow tables, in which costs and rewards are `Objects` columns, so one row can
 * hold more than a single number. `UpConfig` has just an `id`, so its list calls `C` once; a macro
 * passed as `C` must also work for a single column.
 */
#pragma once
#include "config/config_table.h"

// Purchases, stores, stamina (`PowerConfig`), raffles (`NormalConfig`, `UpConfig`, `StepConfig`), and the rewards for signing
// in and for new players.

#define PayConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, pay) C(Float, payDollar) C(Int, isShouldReport)
// `pay` is an `Int` but `payDollar` a `Float`. A binary floating-point number holds a price such
// as 0.99 only approximately, so do not test it for equality.
CONFIG_TABLE(PayConfig, PayCfgItem)

#define PayActivity3Config_COLUMNS(C) C(Int, id) C(Ints, groupId)
CONFIG_TABLE(PayActivity3Config, PayActivity3CfgItem)

#define PayIconConfig_COLUMNS(C) C(Int, id) C(Int, icon)
CONFIG_TABLE(PayIconConfig, PayIconCfgItem)

#define ShopConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Objects, reward)
CONFIG_TABLE(ShopConfig, ShopCfgItem)

#define StoreConfig_COLUMNS(C) C(Int, id) C(Int, unlock)
CONFIG_TABLE(StoreConfig, StoreCfgItem)

#define PowerConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Objects, cost)
CONFIG_TABLE(PowerConfig, PowerCfgItem)

#define NormalConfig_COLUMNS(C) C(Int, id) C(Objects, costItem) C(Objects, costMoney) C(Objects, costLuck)
CONFIG_TABLE(NormalConfig, NormalCfgItem)

#define UpConfig_COLUMNS(C) C(Int, id)
CONFIG_TABLE(UpConfig, UpCfgItem)

#define StepConfig_COLUMNS(C) C(Int, id) C(Objects, cost)
CONFIG_TABLE(StepConfig, StepCfgItem)

#define SignConfig_COLUMNS(C) C(Int, id) C(Objects, rewards)
CONFIG_TABLE(SignConfig, SignCfgItem)

#define NewPlayerTaskConfig_COLUMNS(C) C(Int, id) C(Int, type) C(Int, desc) C(Objects, reward)
CONFIG_TABLE(NewPlayerTaskConfig, NewPlayerTaskCfgItem)
