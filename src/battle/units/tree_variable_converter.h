#pragma once
#include "battle/ai/tree.h"
#include "battle/units/logic_unit.h"
#include "platform/class_binding.h"

/// Converts the variables of behaviour trees for scripts: booleans, numbers, positions and units.
template <>
struct Converter<SharedVariable::Data> {
    static bool fits(lua_State* L, int i) {
        return Converter<bool>::fits(L, i) || Converter<float>::fits(L, i) || Converter<Vec3>::fits(L, i) ||
               Converter<LogicUnit*>::fits(L, i);
    }
    static SharedVariable::Data get(lua_State* L, int i) {
        if (lua_isboolean(L, i)) return Converter<bool>::get(L, i);
        if (lua_type(L, i) == LUA_TNUMBER) return Converter<float>::get(L, i);
        if (Converter<LogicUnit*>::fits(L, i)) return PooledRef<LogicUnit>(Converter<LogicUnit*>::get(L, i));
        return Converter<Vec3>::get(L, i);
    }
    static void push(lua_State* L, const SharedVariable::Data& value) {
        std::visit([L](const auto& content) { Converter<std::decay_t<decltype(content)>>::push(L, content); }, value);
    }
};
