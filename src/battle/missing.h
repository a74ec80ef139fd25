#pragma once
#include <string>

#include "config/config_table.h"
#include "platform/log.h"

/// What a table asks for and is not there is said in one line, and the battle goes on without it.
inline void logMissing(const std::string& what, int32_t number) {
    logRepeating("there is no " + what + " " + std::to_string(number));
}

/// A row that somebody asks for by its number; 0 and less ask for none.
template <class Table>
auto needed(int32_t id) {
    const auto row = Table::GetInstance().GetConfigItem(id);
    if (!row && id > 0) logMissing(Table::GetInstance().fileName(), id);
    return row;
}
