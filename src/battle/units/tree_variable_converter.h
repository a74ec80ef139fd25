#pragma once
#include "battle/ai/tree.h"
#include "battle/units/logic_unit.h"
#include "platform/class_binding.h"

/// A script's value in a tree: true or false, a number, a place or a unit.
template <>
struct Conv<SharedVariable::Data> {
    static bool fits(lua_State* L, int i) {
        return Conv<bool>::fits(L, i) || Conv<float>::fits(L, i) || Conv<Vec3>::fits(L, i) || Conv<LogicUnit*>::fits(L, i);
    }
    static SharedVariable::Data get(lua_State* L, int i) {
        if (lua_isboolean(L, i)) return Conv<bool>::get(L, i);
        if (lua_type(L, i) == LUA_TNUMBER) return Conv<float>::get(L, i);
        if (Conv<LogicUnit*>::fits(L, i)) return PooledRef<LogicUnit>(Conv<LogicUnit*>::get(L, i));
        return Conv<Vec3>::get(L, i);
    }
    static void push(lua_State* L, const SharedVariable::Data& value) {
        std::visit([L](const auto& one) { Conv<std::decay_t<decltype(one)>>::push(L, one); }, value);
    }
};
