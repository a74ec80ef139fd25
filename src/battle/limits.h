#pragma once
#include <algorithm>
#include <memory>
#include <string>

#include "platform/log.h"
#include "platform/math.h"

// What a battle bears. Nobody could tell more apart, and they would stop the game.

constexpr int32_t MostAtOnce = 200;
constexpr size_t MostAlive = 2000;  // bullets, or monsters

/// So many of something as may come at once, whoever asks for how many.
inline int32_t bearable(int32_t count) { return std::clamp(count, 0, MostAtOnce); }
/// The row of a skill, with as many shots as that.
template <class Row>
std::shared_ptr<Row> bearable(const std::shared_ptr<Row>& row) {
    if (row->times == bearable(row->times)) return row;
    logRepeating("skill " + std::to_string(row->id) + " asks for " + std::to_string(row->times) + " at once");
    const auto other = std::make_shared<Row>(*row);
    other->times = bearable(row->times);
    return other;
}

/// Whether a map could be there. Nobody gets further, however fast a row makes him.
inline bool isSomewhere(Vec3 pos) { return length(pos) < 10000; }
