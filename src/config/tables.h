#pragma once
#include "config/config_table.h"
#include "config/table_columns.h"

// The row and table classes: ItemConfig::GetInstance().GetConfigItem(5)->title.

#define FIELD(Type, name) column::Type name{};
#define TABLE(Table, Row)                                                         \
    struct Row : ConfigItem {                                                     \
        Table##_COLUMNS(FIELD)                                                    \
        static std::span<const Column> allColumns();                              \
        std::span<const Column> columns() const override { return allColumns(); } \
    };                                                                            \
    struct Table : ConfigTable<Table, Row> {                                      \
        std::string fileName() const override { return #Table; }                  \
    };
CONFIG_TABLES(TABLE)
#undef TABLE
#undef FIELD

/// All tables by name, in the order of loading.
struct ConfigRes {
    static OrderedMap<std::string, ConfigBase*>& configRes();
    static void CreateConfigRes();  ///< fills it; a second call changes nothing
};
