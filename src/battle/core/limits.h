#pragma once
#include "platform/math.h"

constexpr size_t MaxAlive = 2000;  ///< bullets or monsters that exist at once

/// Whether a position is less than 10 km from the origin. Units cannot move further, however fast a table row makes them.
inline bool isInsideWorld(Vec3 pos) { return length(pos) < 10000; }
