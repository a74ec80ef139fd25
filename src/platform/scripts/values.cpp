// Conversions of `Value`s to scripts and back, and error messages for scripts.
#include <fmt/format.h>

#include <utility>

#include "platform/scripts/lua_internal.h"
#include "platform/scripts/script.h"

// Carries values between the Lua stack and the program's `Value`, and words the errors that
// scripts get to see. Pushing picks the conversion by the type that the `Value` holds; reading
// goes by the Lua type and then by the kind of userdata. `readValue` hands a table over as a
// `ScriptValue`, while `toNativeValue` copies it with everything inside.
void hideMetatable(lua_State* L) {
    // With this field set, `getmetatable` in a script returns false instead of the metatable,
    // which must be on top of the stack here.
    lua_pushboolean(L, false);
    lua_setfield(L, -2, "__metatable");
}

/// Pushes file and line of the innermost script function. Skips functions without lines, such as `pcall`.
static void pushScriptLine(lua_State* L) {
    lua_Debug caller;
    // Level 0 is the running C++ function itself. If no level has a line, the loop stops past the
    // end of the stack and `luaL_where` pushes an empty string.
    int level = 1;
    while (lua_getstack(L, level, &caller) && lua_getinfo(L, "l", &caller) && caller.currentline < 0) ++level;
    luaL_where(L, level);
}

void pushError(lua_State* L, const char* owner, const char* member, FirstArgument first, const std::exception& error) {
    std::string message = error.what();
    if (const auto* argument = dynamic_cast<const ScriptArgumentError*>(&error)) {
        // Turns a stack index into the number that the script's author counts: the index `first`
        // is argument 1. For a method, 0 is the object before the first argument, which is wrong
        // when the script wrote a dot for the colon.
        const int number = first == NoArguments ? 0 : argument->index - first + 1;
        if (number > 0) message = fmt::format("argument {}: {}", number, message);
        if (first == OfMethod && number == 0) message += "; a method is called with a colon";
    }
    // Position and message are joined to one string, which stays on the stack. Raising it is left
    // to the caller.
    pushScriptLine(L);
    lua_pushfstring(L, "%s.%s: %s", owner, member, message.c_str());
    lua_concat(L, 2);
}

int raiseUnknownField(lua_State* L, const char* owner) {
    return luaL_error(L, "%s.%s: there is no such field to write", owner, luaL_tolstring(L, 2, nullptr));
}

std::string typeNameAt(lua_State* L, int i) {
    if (const Proxy* proxy = toProxy(L, i)) return proxy->type->name;
    if (const CollectionType* type = collectionTypeAt(L, i)) return type->isMap ? "map" : "list";
    if (const VectorType* type = vectorTypeAt(L, i)) return type->name;
    const char* const message = messageNameAt(L, i);
    return message ? message : luaL_typename(L, i);
}

int64_t readEnum(lua_State* L, int i, const EnumType& type) {
    // An integer within 32 bits is accepted even if no member has this value. A larger one falls
    // through to the argument error.
    if (Converter<int64_t>::fits(L, i))
        if (const auto number = Converter<int64_t>::get(L, i); std::in_range<int32_t>(number)) return number;
    if (lua_type(L, i) != LUA_TSTRING) throwArgumentError(L, i, type.name);
    if (const auto value = type.valueOf(lua_tostring(L, i))) return *value;
    throw FormatError(fmt::format("{} has no member \"{}\"", type.name, lua_tostring(L, i)));
}

void pushValue(lua_State* L, const Value& value) {
    std::visit(
        [L](const auto& v) {
            using T = std::decay_t<decltype(v)>;
            if constexpr (std::is_same_v<T, std::monostate>)
                lua_pushnil(L);
            else if constexpr (std::is_same_v<T, EnumValue>)
                lua_pushinteger(L, v.value);
            else if constexpr (std::is_same_v<T, SharedCollection>)
                pushSharedCollection(L, v);
            else if constexpr (std::is_same_v<T, std::shared_ptr<google::protobuf::Message>>)
                pushMessage(L, v);
            else
                Converter<T>::push(L, v);
        },
        value.data);
}

Value readValue(lua_State* L, int i) {
    switch (lua_type(L, i)) {
        case LUA_TBOOLEAN: return bool(lua_toboolean(L, i));
        // Lua keeps the two kinds of numbers apart: 3 becomes an int64_t, 3.0 a double.
        case LUA_TNUMBER:
            if (lua_isinteger(L, i)) return int64_t{lua_tointeger(L, i)};
            return double{lua_tonumber(L, i)};
        case LUA_TSTRING: return Converter<std::string>::get(L, i);
        case LUA_TTABLE:
        case LUA_TFUNCTION: return Converter<ScriptValue>::get(L, i);
        case LUA_TUSERDATA: break;
        default: return {};
    }
    if (const Proxy* proxy = toProxy(L, i)) {
        if (proxy->shared) return proxy->shared;
        return proxy->object;
    }
    if (collectionTypeAt(L, i)) return readCollection(L, i);
    // Of the vector types only this one has a conversion here; the others end in the CastError
    // below.
    if (vectorTypeAt(L, i) == &vector3Type) return Converter<Vec3>::get(L, i);
    if (messageNameAt(L, i)) return readMessage(L, i);
    throw CastError("a " + typeNameAt(L, i) + " cannot be passed from scripts to the program");
}

/// Reads a table and the tables in it: as a map if it has string keys, otherwise as a list.
static Value readDeep(lua_State* L, int i) {
    if (!lua_istable(L, i)) return readValue(L, i);
    // Visited tables are not remembered, so a table that contains itself comes back to this guard
    // again and again.
    const DepthGuard level(L);
    // The pushes below would shift a relative index such as the -1 from `toNativeValue`.
    i = lua_absindex(L, i);
    const auto list = std::make_shared<Args>();
    const auto map = std::make_shared<ValueMap>();
    for (lua_Integer at = 1, size = static_cast<lua_Integer>(lua_rawlen(L, i)); at <= size; ++at) {
        lua_rawgeti(L, i, at);
        list->push_back(readDeep(L, -1));
        lua_pop(L, 1);
    }
    // The key's type is checked first because `lua_tostring` would change a number key in place
    // and confuse `lua_next`. `{5, 6, x = 7}` becomes a map with x alone; an empty table becomes
    // an empty list.
    for (lua_pushnil(L); lua_next(L, i); lua_pop(L, 1))
        if (lua_type(L, -2) == LUA_TSTRING) (*map)[lua_tostring(L, -2)] = readDeep(L, -1);
    if (map->empty()) return list;
    return map;
}

Value toNativeValue(const Value& value) {
    Value result;
    withValueOnStack(value, [&result](lua_State* L) { result = readDeep(L, -1); });
    return result;
}

// None or nil gives an empty list; a value that `forEachItem` cannot walk through is an argument
// error.
Args readArgs(lua_State* L, int i) {
    Args items;
    if (!lua_isnoneornil(L, i) && !forEachItem(L, i, [&] { items.push_back(readValue(L, -1)); }))
        throwArgumentError(L, i, "list of arguments");
    return items;
}
