#pragma once
#include <algorithm>
#include <memory>
#include <string>

#include "config/config_table.h"
#include "platform/log.h"
#include "platform/math.h"

/// What a table asks for and is not there is said in one line, and the battle goes on without it.
inline void logMissing(const std::string& what, int32_t number) {
    logRepeating("there is no " + what + " " + std::to_string(number));
}

// How many of something a row may ask for at once. Nobody could tell more apart, and they would stop the game.
constexpr int32_t MostAtOnce = 200;
constexpr size_t MostAlive = 2000;  // bullets, or monsters
inline int32_t bearable(int32_t count) { return std::min(count, MostAtOnce); }
/// The row of a skill, with as many shots as that.
template <class Row>
std::shared_ptr<Row> bearable(const std::shared_ptr<Row>& row) {
    if (row->times <= MostAtOnce) return row;
    logRepeating("skill " + std::to_string(row->id) + " asks for " + std::to_string(row->times) + " at once");
    const auto less = std::make_shared<Row>(*row);
    less->times = MostAtOnce;
    return less;
}

/// Whether a map could be there. Nobody gets further, however fast a row makes him.
inline bool isSomewhere(Vec3 pos) { return length(pos) < 10000; }

/// A row that somebody asks for by its number; 0 and less ask for none.
template <class Table>
auto needed(int32_t id) {
    const auto row = Table::GetInstance().GetConfigItem(id);
    if (!row && id > 0) logMissing(Table::GetInstance().fileName(), id);
    return row;
}
