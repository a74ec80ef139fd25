#pragma once
#include <algorithm>
#include <memory>
#include <string>

#include "platform/log.h"
#include "platform/loop.h"
#include "platform/math.h"

// Limits against numbers in tables and scripts that would freeze the game.

constexpr int32_t MaxCount = 200;  ///< bullets of a volley, casts of a skill and the like, created at once
constexpr size_t MaxAlive = 2000;  ///< bullets or monsters that exist at once

/// Limits a number of objects that are created at once to 0 .. `MaxCount`.
inline int32_t clampCount(int32_t count) { return std::clamp(count, 0, MaxCount); }
/// Returns the row of a skill with `times` within these limits. Logs and copies a row that is beyond them.
template <class Row>
std::shared_ptr<Row> withClampedTimes(const std::shared_ptr<Row>& row) {
    if (row->times == clampCount(row->times)) return row;
    logErrorThrottled("skill " + std::to_string(row->id) + ": `times` is " + std::to_string(row->times) + ", the maximum is " +
                      std::to_string(MaxCount));
    const auto copy = makeRecord<Row>(*row);
    copy->times = clampCount(row->times);
    return copy;
}

/// Whether a position is less than 10 km from the origin. Units cannot move further, however fast a table row makes them.
inline bool isInsideWorld(Vec3 pos) { return length(pos) < 10000; }
