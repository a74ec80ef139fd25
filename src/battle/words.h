#pragma once
#include <cmath>
#include <numbers>

#include "battle/limits.h"
#include "config/config_table.h"
#include "foundation/utils.h"

// The words in which all that lasts a moment is told: ways on the ground, chances, timers, and what rows say. Whom an area finds
// stands in strike.h.

constexpr Vec3 Up{0, 1, 0}, Forward{0, 0, 1};
constexpr float Radian = std::numbers::pi_v<float> / 180;

/// The way on the ground from one place to another, of length 1; nothing where they are one.
inline Vec3 toward(Vec3 from, Vec3 to) { return normalise({to.x - from.x, 0, to.z - from.z}); }
/// Directions on the ground by their angle from +x toward +z, in radians; and back.
inline Vec3 directionAt(float angle) { return {std::cos(angle), 0, std::sin(angle)}; }
inline float angleOf(Vec3 direction) { return std::atan2(direction.z, direction.x); }
/// Calls `act` with `count` directions, or with as many as the game bears, `step` degrees apart, the first at an angle in radians.
template <class Act>
void spread(float first, float step, int32_t count, Act act) {
    for (int32_t i = 0, all = bearable(count); i < all; ++i) act(directionAt(first + step * Radian * static_cast<float>(i)));
}
/// The same around a middle one; and the degrees between them that fill an angle from edge to edge.
template <class Act>
void fan(Vec3 middle, float step, int32_t count, Act act) {
    spread(angleOf(middle) - step * Radian * static_cast<float>(bearable(count) - 1) / 2, step, count, act);
}
inline float gapOf(float angle, int32_t count) { return count > 1 ? angle / static_cast<float>(count - 1) : 0; }
/// The degrees between `count` directions around a full turn; some kinds take whole ones and leave a wider gap at the end.
inline float stepOf(int32_t count) { return count > 0 ? 360 / static_cast<float>(count) : 0; }
inline float wholeStepOf(int32_t count) { return static_cast<float>(count > 0 ? 360 / count : 0); }
inline Vec3 somewhere() { return directionAt(Utils::Range(360) * Radian); }

/// One of a list by chance, which is not empty.
template <class List>
auto oneOf(List&& list) {
    return list.begin() + Utils::Random(0, static_cast<int32_t>(list.size()) - 1);
}
/// A chance in percent, of a whole number from 0 to 100: 100 always comes, 0 once in 101.
inline bool rolls(int32_t percent) { return Utils::Random(0, 100) <= percent; }

/// Counts down; true where it runs out, and begins again then with nothing carried over.
inline bool due(float& timer, float dt, float again) {
    if ((timer -= dt) > 0) return false;
    timer = again;
    return true;
}
/// Counts down once; true from the step on that finds nothing left.
inline bool waited(float& timer, float dt) {
    if (timer <= 0) return true;
    timer -= dt;
    return false;
}
/// Counts from 0 or more down; true in the step in which it ends, once, and below 0 from then on.
inline bool ends(float& timer, float dt) {
    if (timer < 0 || (timer -= dt) > 0) return false;
    timer = -1;
    return true;
}

/// `mult` times `whole`, without its fraction.
inline int32_t part(float mult, int64_t whole) { return toInt(mult * static_cast<float>(whole)); }
/// A number and that part of it more.
inline int32_t raised(int32_t whole, float mult) { return toInt(int64_t{whole} + part(mult, whole)); }
/// A row for as long as the call lasts, empty without one.
template <class Table>
auto rowOf(int32_t id) {
    return Table::GetInstance().GetConfigItem(id);
}
/// The number at a place of a row's list, 0 beyond it: no row, no buff and no effect has that id.
inline int32_t idAt(const column::Ints& list, int32_t i) {
    return list && static_cast<size_t>(i) < list->size() ? (*list)[size_t(i)] : 0;
}
inline float valueAt(const column::Floats& list, int32_t i) {
    return list && static_cast<size_t>(i) < list->size() ? (*list)[size_t(i)] : 0;
}
inline int32_t sizeOf(const auto& list) { return list ? static_cast<int32_t>(list->size()) : 0; }
