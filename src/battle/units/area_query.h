#pragma once
#include <array>
#include <optional>

#include "battle/effects/effect_mgr.h"
#include "battle/units/logic_unit.h"
#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/random.h"
#include "battle/core/saturating_math.h"
#include "battle/core/table_rows.h"
#include "platform/scene/collision.h"

// Area queries: find the units in a circle, a sector, a line or a rectangle.

/// Returns the collision mask of the units that `camp` attacks.
inline int32_t targetMask(EUnitType camp) { return camp == EUnitType::Monster ? GameConsts::heroMask : GameConsts::monsterMask; }

namespace area {
constexpr size_t MaxHits = 200;
template <class Callable>
int forEachUnit(std::span<const Hit> hits, Callable callable) {
    for (const Hit& hit : hits)
        if (auto* unit = static_cast<LogicUnit*>(hit.collider->owner)) callable(*unit);
    return static_cast<int>(hits.size());
}
}  // namespace area

/// Calls `callable` for every unit that touches a circle on the ground, oldest first, at most `maxHits` of them. Returns their
/// number.
template <class Callable>
int forEachInCircle(Vec3 pos, float radius, int32_t mask, size_t maxHits, Callable callable) {
    std::array<Hit, area::MaxHits> hits;
    const int count = sphereCast(pos, radius, Up, 0.5f, mask, std::span(hits).first(maxHits));
    return area::forEachUnit(std::span(hits).first(size_t(count)), callable);
}
/// Like `forEachInCircle`, but only for units in a sector of `angle` degrees. Still returns the number of units in the circle.
template <class Callable>
int forEachInSector(Vec3 pos, float radius, Vec3 facing, float angle, int32_t mask, size_t maxHits, Callable callable) {
    return forEachInCircle(pos, radius, mask, maxHits, [&](LogicUnit& unit) {
        if (angleBetween(unit.transform().position() - pos, facing) <= angle / 2) callable(unit);
    });
}
/// Like `forEachInCircle`, but for a sphere that moves from one point to another.
template <class Callable>
int forEachAlongLine(Vec3 from, Vec3 to, float radius, int32_t mask, size_t maxHits, Callable callable) {
    std::array<Hit, area::MaxHits> hits;
    const int count = sphereCast(from, radius, normalise(to - from), length(to - from), mask, std::span(hits).first(maxHits));
    return area::forEachUnit(std::span(hits).first(size_t(count)), callable);
}
/// Returns the first obstacle in a direction, if any. The ray is 0.5 m above the ground, where all units are wide enough to be
/// hit.
inline std::optional<Hit> rayCastGround(Vec3 from, Vec3 direction, float length, int32_t mask) {
    Hit hit;
    if (rayCast({from.x, 0.5f, from.z}, direction, length, mask, {&hit, 1}) == 0) return {};
    return hit;
}
/// The units in an area, for choosing one. The choosing functions return null if there is none.
struct UnitsInArea {
    std::array<LogicUnit*, area::MaxHits> units;
    int32_t count = 0;
    LogicUnit* first() const { return count > 0 ? units[0] : nullptr; }
    LogicUnit* nearest(Vec3 pos) const {
        const auto list = std::span(units).first(size_t(count));
        const auto found = std::ranges::min_element(list, {}, [pos](const LogicUnit* unit) { return length(unit->Pos() - pos); });
        return found == list.end() ? nullptr : *found;
    }
    LogicUnit* random() const { return count > 0 ? *randomElement(std::span(units).first(size_t(count))) : nullptr; }
    /// Keeps only the units for which the predicate is true.
    template <class Predicate>
    UnitsInArea& filter(Predicate predicate) {
        const auto list = std::span(units).first(size_t(count));
        count -= static_cast<int32_t>(std::ranges::remove_if(list, [&](LogicUnit* unit) { return !predicate(*unit); }).size());
        return *this;
    }
};
inline UnitsInArea unitsInCircle(Vec3 pos, float radius, int32_t mask) {
    UnitsInArea result;
    forEachInCircle(pos, radius, mask, area::MaxHits, [&](LogicUnit& unit) { result.units[size_t(result.count++)] = &unit; });
    return result;
}
/// Like `forEachInCircle`, but for a rectangle of width `w` whose length `h` lies along `direction`.
template <class Callable>
int forEachInRectangle(Vec3 center, Vec3 direction, float w, float h, int32_t mask, size_t maxHits, Callable callable) {
    std::array<Hit, area::MaxHits> hits;
    const Vec3 half{w / 2, 1.5f, h / 2};
    const int count = overlapBox(center + Up * 0.5f, half, Quat::lookRotation(direction), mask, std::span(hits).first(maxHits));
    return area::forEachUnit(std::span(hits).first(size_t(count)), callable);
}
