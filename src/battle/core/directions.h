#pragma once
#include <cmath>
#include <numbers>

#include "battle/core/limits.h"

constexpr Vec3 Up{0, 1, 0}, Forward{0, 0, 1};
constexpr float RadiansPerDegree = std::numbers::pi_v<float> / 180;

/// The way on the ground from one place to another, of length 1; nothing where they are one.
inline Vec3 directionTo(Vec3 from, Vec3 to) { return normalise({to.x - from.x, 0, to.z - from.z}); }
/// Directions on the ground by their angle from +x toward +z, in radians; and back.
inline Vec3 directionFromAngle(float angle) { return {std::cos(angle), 0, std::sin(angle)}; }
inline float angleOf(Vec3 direction) { return std::atan2(direction.z, direction.x); }
/// Calls `act` with `count` directions, or with as many as the game bears, `step` degrees apart, the first at an angle in radians.
template <class Act>
void forEachDirection(float first, float step, int32_t count, Act act) {
    for (int32_t i = 0, all = clampCount(count); i < all; ++i) act(directionFromAngle(first + step * RadiansPerDegree * static_cast<float>(i)));
}
/// The same around a middle one; and the degrees between them that fill an angle from edge to edge.
template <class Act>
void forEachInFan(Vec3 middle, float step, int32_t count, Act act) {
    forEachDirection(angleOf(middle) - step * RadiansPerDegree * static_cast<float>(clampCount(count) - 1) / 2, step, count, act);
}
inline float fanStep(float angle, int32_t count) { return count > 1 ? angle / static_cast<float>(count - 1) : 0; }
/// The degrees between `count` directions around a full turn; some kinds take whole ones and leave a wider gap at the end.
inline float fullCircleStep(int32_t count) { return count > 0 ? 360 / static_cast<float>(count) : 0; }
inline float wholeDegreeStep(int32_t count) { return static_cast<float>(count > 0 ? 360 / count : 0); }
