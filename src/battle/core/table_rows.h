#pragma once
#include <string>

#include "config/config_table.h"
#include "platform/log.h"

/// What a table asks for and is not there is said in one line, and the battle goes on without it.
inline void logMissing(const std::string& what, int32_t number) {
    logErrorThrottled("there is no " + what + " " + std::to_string(number));
}

/// A row that somebody asks for by its number; 0 and less ask for none.
template <class Table>
auto findRowOrLog(int32_t id) {
    const auto row = Table::GetInstance().GetConfigItem(id);
    if (!row && id > 0) logMissing(Table::GetInstance().fileName(), id);
    return row;
}

/// A row for as long as the call lasts, empty without one.
template <class Table>
auto findRow(int32_t id) {
    return Table::GetInstance().GetConfigItem(id);
}
/// The number at a place of a row's list, 0 beyond it: no row, no buff and no effect has that id.
inline int32_t idAt(const column::Ints& list, int32_t i) {
    return list && static_cast<size_t>(i) < list->size() ? (*list)[size_t(i)] : 0;
}
inline float valueAt(const column::Floats& list, int32_t i) {
    return list && static_cast<size_t>(i) < list->size() ? (*list)[size_t(i)] : 0;
}
inline int32_t sizeOf(const auto& list) { return list ? static_cast<int32_t>(list->size()) : 0; }
