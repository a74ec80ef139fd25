#pragma once
#include "battle/core/directions.h"
#include "foundation/utils.h"

inline Vec3 randomDirection() { return directionFromAngle(Utils::Range(360) * RadiansPerDegree); }


/// One of a list by chance, which is not empty.
template <class List>
auto randomElement(List&& list) {
    return list.begin() + Utils::Random(0, static_cast<int32_t>(list.size()) - 1);
}
/// A chance in percent, of a whole number from 0 to 100: 100 always comes, 0 once in 101.
inline bool rollPercent(int32_t percent) { return Utils::Random(0, 100) <= percent; }

