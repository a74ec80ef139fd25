#pragma once
#include <cmath>
#include <numbers>

#include "platform/math.h"

constexpr Vec3 Up{0, 1, 0}, Forward{0, 0, 1}, Right{1, 0, 0};
constexpr float RadiansPerDegree = std::numbers::pi_v<float> / 180;

/// Returns the direction on the ground from one position to another, of length 1; zero if both are equal.
inline Vec3 directionTo(Vec3 from, Vec3 to) { return normalise({to.x - from.x, 0, to.z - from.z}); }
/// Converts between a direction on the ground and its angle in radians, measured from +x toward +z.
inline Vec3 directionFromAngle(float angle) { return {std::cos(angle), 0, std::sin(angle)}; }
inline float angleOf(Vec3 direction) { return std::atan2(direction.z, direction.x); }
/// Turns a direction on the ground by this angle, from +x toward +z.
inline Vec3 turned(Vec3 direction, float degrees) { return directionFromAngle(angleOf(direction) + degrees * RadiansPerDegree); }
/// Calls `callable` with `count` directions, `angleStep` degrees apart, from `first` on.
template <class Callable>
void forEachDirection(Vec3 first, float angleStep, int32_t count, Callable callable) {
    for (int32_t i = 0; i < count; ++i) callable(turned(first, angleStep * static_cast<float>(i)));
}
/// Calls `callable` with `count` directions, `angleStep` degrees apart, centered on the direction `center`.
template <class Callable>
void forEachInFan(Vec3 center, float angleStep, int32_t count, Callable callable) {
    forEachDirection(turned(center, -angleStep * static_cast<float>(count - 1) / 2), angleStep, count, callable);
}
/// Returns the degrees between `count` directions that fill `angle` degrees from edge to edge.
inline float fanStep(float angle, int32_t count) { return count > 1 ? angle / static_cast<float>(count - 1) : 0; }
/// Returns the degrees between `count` directions around a full circle. `wholeDegreeStep` rounds down, which
/// leaves a wider gap at the end.
inline float fullCircleStep(int32_t count) { return count > 0 ? 360 / static_cast<float>(count) : 0; }
inline float wholeDegreeStep(int32_t count) { return static_cast<float>(count > 0 ? 360 / count : 0); }
