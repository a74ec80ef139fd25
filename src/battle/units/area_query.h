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

// Whom an area finds.

/// Whom a shot of this side hits.
inline int32_t targetMask(EUnitType camp) { return camp == EUnitType::Monster ? GameConsts::heroMask : GameConsts::monsterMask; }

namespace area {
constexpr size_t MaxHits = 200;
template <class Act>
int forEachUnit(std::span<const Hit> hits, Act act) {
    for (const Hit& hit : hits)
        if (auto* unit = static_cast<LogicUnit*>(hit.collider->owner)) act(*unit);
    return static_cast<int>(hits.size());
}
}  // namespace area

/// Calls `act` with every unit that a circle on the ground touches, the oldest first, but no more than `room`; gives their
/// number.
template <class Act>
int forEachInCircle(Vec3 pos, float radius, int32_t mask, size_t room, Act act) {
    std::array<Hit, area::MaxHits> hits;
    const int count = sphereCast(pos, radius, Up, 0.5f, mask, std::span(hits).first(room));
    return area::forEachUnit(std::span(hits).first(size_t(count)), act);
}
/// Only those in a part of the circle, `angle` degrees wide.
template <class Act>
int forEachInSector(Vec3 pos, float radius, Vec3 facing, float angle, int32_t mask, size_t room, Act act) {
    return forEachInCircle(pos, radius, mask, room, [&](LogicUnit& unit) {
        if (angleBetween(unit.transform().position() - pos, facing) <= angle / 2) act(unit);
    });
}
/// The same for a ball that rolls along a line.
template <class Act>
int forEachAlongLine(Vec3 from, Vec3 to, float radius, int32_t mask, size_t room, Act act) {
    std::array<Hit, area::MaxHits> hits;
    const int count = sphereCast(from, radius, normalise(to - from), length(to - from), mask, std::span(hits).first(room));
    return area::forEachUnit(std::span(hits).first(size_t(count)), act);
}
/// The first thing in the way on the ground. It is looked for half a metre above it, where everybody has some width.
inline std::optional<Hit> rayCastGround(Vec3 from, Vec3 direction, float length, int32_t mask) {
    Hit hit;
    if (rayCast({from.x, 0.5f, from.z}, direction, length, mask, {&hit, 1}) == 0) return {};
    return hit;
}
/// All of them, for a choice. Nobody is null.
struct UnitsInArea {
    std::array<LogicUnit*, area::MaxHits> units;
    int32_t count = 0;
    LogicUnit* first() const { return count > 0 ? units[0] : nullptr; }
    LogicUnit* nearest(Vec3 pos) const {
        const auto all = std::span(units).first(size_t(count));
        const auto found = std::ranges::min_element(all, {}, [pos](const LogicUnit* unit) { return length(unit->Pos() - pos); });
        return found == all.end() ? nullptr : *found;
    }
    LogicUnit* random() const { return count > 0 ? *randomElement(std::span(units).first(size_t(count))) : nullptr; }
    /// Only those who fit.
    template <class Fits>
    UnitsInArea& filter(Fits fits) {
        const auto all = std::span(units).first(size_t(count));
        count -= static_cast<int32_t>(std::ranges::remove_if(all, [&](LogicUnit* unit) { return !fits(*unit); }).size());
        return *this;
    }
};
inline UnitsInArea unitsInCircle(Vec3 pos, float radius, int32_t mask) {
    UnitsInArea found;
    forEachInCircle(pos, radius, mask, area::MaxHits, [&](LogicUnit& unit) { found.units[size_t(found.count++)] = &unit; });
    return found;
}
/// `forEachInCircle` for a rectangle that is `w` wide and reaches `h` along `direction`.
template <class Act>
int forEachInRectangle(Vec3 center, Vec3 direction, float w, float h, int32_t mask, size_t room, Act act) {
    std::array<Hit, area::MaxHits> hits;
    const int count = overlapBox(center + Up * 0.5f, {w / 2, 1.5f, h / 2}, Quat::lookRotation(direction), mask, std::span(hits).first(room));
    return area::forEachUnit(std::span(hits).first(size_t(count)), act);
}
