#pragma once
#include <string>

#include "config/config_table.h"
#include "platform/log.h"

/// Logs that a table row or another resource is missing. The battle continues without it.
inline void logMissing(const std::string& name, int32_t id) {
    logErrorThrottled("there is no " + name + " " + std::to_string(id));
}

/// Returns the row with this id, or null. Logs a missing row, except for ids of 0 and below, which mean "none".
template <class Table>
auto findRowOrLog(int32_t id) {
    const auto row = Table::GetInstance().GetConfigItem(id);
    if (!row && id > 0) logMissing(Table::GetInstance().fileName(), id);
    return row;
}

/// Returns the row with this id, or null. Does not log.
template <class Table>
auto findRow(int32_t id) {
    return Table::GetInstance().GetConfigItem(id);
}
/// Returns the element at index `i`, or 0 beyond the end of the list. No row, buff or effect has the id 0.
inline int32_t idAt(const column::Ints& list, int32_t i) {
    return list && static_cast<size_t>(i) < list->size() ? (*list)[size_t(i)] : 0;
}
inline float valueAt(const column::Floats& list, int32_t i) {
    return list && static_cast<size_t>(i) < list->size() ? (*list)[size_t(i)] : 0;
}
inline int32_t sizeOf(const auto& list) { return list ? static_cast<int32_t>(list->size()) : 0; }
