#pragma once
#include <algorithm>
#include <memory>
#include <string>

#include "platform/log.h"
#include "platform/math.h"

// What a battle bears. Nobody could tell more apart, and they would stop the game.

constexpr int32_t MaxCount = 200;
constexpr size_t MaxAlive = 2000;  // bullets, or monsters

/// So many of something as may come at once, whoever asks for how many.
inline int32_t clampCount(int32_t count) { return std::clamp(count, 0, MaxCount); }
/// The row of a skill, with as many shots as that.
template <class Row>
std::shared_ptr<Row> clampCount(const std::shared_ptr<Row>& row) {
    if (row->times == clampCount(row->times)) return row;
    logErrorThrottled("skill " + std::to_string(row->id) + " asks for " + std::to_string(row->times) + " at once");
    const auto other = std::make_shared<Row>(*row);
    other->times = clampCount(row->times);
    return other;
}

/// Whether a map could be there. Nobody gets further, however fast a row makes him.
inline bool isInsideWorld(Vec3 pos) { return length(pos) < 10000; }
