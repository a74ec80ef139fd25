#pragma once
#include "battle/core/directions.h"
#include "foundation/utils.h"

inline Vec3 randomDirection() { return directionFromAngle(Utils::Range(360) * RadiansPerDegree); }
/// Returns an iterator to a random element of a list, which must not be empty.
template <class List>
auto randomElement(List&& list) {
    return list.begin() + Utils::Random(0, static_cast<int32_t>(list.size()) - 1);
}
/// Returns true with a probability of about `percent`. Draws a whole number from 0 to 100, so 100 always succeeds, and
/// 0 still does once in 101 times.
inline bool rollPercent(int32_t percent) { return Utils::Random(0, 100) <= percent; }
