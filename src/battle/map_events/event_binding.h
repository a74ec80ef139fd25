#pragma once
#include <map>

#include "battle/core/type_binding.h"
#include "battle/map_events/map_event.h"
#include "battle/map_events/types.h"

/// A column of MapEventConfig that an event type needs: one value above 0, or `count` such values at the start of a list.
struct RequiredColumn {
    const char* name;
    size_t count = 1;
};
/// The columns that each event type needs. The content builder checks the rows with them.
inline std::map<int32_t, std::vector<RequiredColumn>>& requiredEventColumns() {
    static std::map<int32_t, std::vector<RequiredColumn>> all;
    return all;
}

/// A `TypeBinding` that also names the columns that the type needs:
///     EventBinding<MapMonsterEvent> monster({EMapEventType::Monster}, "Game.MapMonsterEvent", {{"monsterid"}}, {...});
template <class T, class Parent = MapEvent>
struct EventBinding : TypeBinding<T, Parent> {
    EventBinding(std::initializer_list<EMapEventType> types, const char* name, std::vector<RequiredColumn> columns,
                 std::vector<Member> rows = {})
        : TypeBinding<T, Parent>(types, name, std::move(rows)) {
        for (const EMapEventType type : types) requiredEventColumns()[static_cast<int32_t>(type)] = columns;
    }
};
