// Vectors, colours and curves in scripts. These small values are copied, never shared.
#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "platform/scripts/lua_internal.h"

namespace {
// Gives scripts small float vectors as userdata, with one metatable for all the types. Each value
// points to its `VectorType`, whose `members` string sets the names of the floats, their order and
// their number. `openVectors` registers the metatable and a global constructor for each type. On
// the way back to C++, `readVectorValue` takes such a userdata, a plain table or, for a colour, a
// text.
const char vectorTag = 0;
struct VectorUserdata {
    const void* tag;
    const VectorType* type;
    // A type with fewer members leaves the rest at 0, and `areEqual` relies on that.
    float v[4];
};
VectorUserdata* toVector(lua_State* L, int i) { return toUserdata<VectorUserdata>(L, i, &vectorTag); }

/// Returns the member of the vector at 1 that the script names at 2, such as "x", or null.
float* floatMember(lua_State* L) {
    VectorUserdata* value = toVector(L, 1);
    const char* name = lua_tostring(L, 2);
    // The name must be exactly one character: `strchr` would also find the terminating zero of an
    // empty name. With the members "xyz", "z" is found at offset 2 and leads to v[2].
    const char* found = value && name && name[0] && !name[1] ? std::strchr(value->type->members, name[0]) : nullptr;
    return found ? &value->v[found - value->type->members] : nullptr;
}

int readFloatMember(lua_State* L) {
    if (const float* member = floatMember(L))
        lua_pushnumber(L, *member);
    else
        lua_pushnil(L);
    return 1;
}
int writeFloatMember(lua_State* L) {
    float* member = floatMember(L);
    // Reading an unknown member gives nil, but writing one is an error that names the type.
    if (!member) return raiseUnknownField(L, toVector(L, 1)->type->name);
    *member = static_cast<float>(luaL_checknumber(L, 3));
    return 0;
}
int areEqual(lua_State* L) {
    const VectorUserdata* a = toVector(L, 1);
    const VectorUserdata* b = toVector(L, 2);
    // Lua also calls this for a vector and a userdata of another kind, for which `toVector` gives
    // null.
    lua_pushboolean(L, a && b && a->type == b->type && std::equal(a->v, a->v + 4, b->v));
    return 1;
}
int describe(lua_State* L) {
    const VectorUserdata* value = toVector(L, 1);
    const auto text = fmt::format("({})", fmt::join(value->v, value->v + std::strlen(value->type->members), ", "));
    lua_pushlstring(L, text.data(), text.size());
    return 1;
}
/// Creates a vector. Missing arguments are 0, those of a colour 1. Upvalue: the VectorType.
int make(lua_State* L) {
    const auto& type = *static_cast<const VectorType*>(lua_touserdata(L, lua_upvalueindex(1)));
    float v[4]{};
    // The comparison serves as the default, 1 for a colour and 0 otherwise. A nil argument counts
    // as missing.
    for (int i = 0; type.members[i]; ++i) v[i] = static_cast<float>(luaL_optnumber(L, i + 1, &type == &colorType));
    pushVector(L, type, v);
    return 1;
}

/// Reads "#RRGGBB" or "#RRGGBBAA".
void readColor(std::string_view text, float* into) {
    uint32_t bits = 0;
    const char* const end = text.data() + text.size();
    const bool hasFormat = text.starts_with('#') && (text.size() == 7 || text.size() == 9);
    // Parsing must reach the end of the text, so "#12345G" is refused although it has the right
    // length.
    if (!hasFormat || std::from_chars(text.data() + 1, end, bits, 16).ptr != end)
        throw FormatError(fmt::format("\"{}\" is not a colour such as \"#24343A\"", text));
    // Without alpha the colour is opaque: 0x24343A becomes 0x24343AFF.
    if (text.size() == 7) bits = bits << 8 | 0xFF;
    // Takes the bytes from the highest down: 0x24343AFF gives 36 / 255, or about 0.14, first and 1
    // last.
    for (size_t at = 0; at < 4; ++at) into[at] = static_cast<float>(bits >> (24 - 8 * at) & 0xFF) / 255;
}
}  // namespace

void openVectors(lua_State* L) {
    lua_newtable(L);
    const luaL_Reg metatable[] = {{"__index", readFloatMember}, {"__newindex", writeFloatMember}, {"__eq", areEqual},
                                  {"__tostring", describe}, {nullptr, nullptr}};
    luaL_setfuncs(L, metatable, 0);
    hideMetatable(L);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &vectorTag);
    for (const VectorType* type : {&vector2Type, &vector3Type, &quatType, &colorType, &rectType}) {
        // Lua holds only the address, which `make` reads on each call, so the type must outlive
        // the state.
        lua_pushlightuserdata(L, const_cast<VectorType*>(type));
        lua_pushcclosure(L, make, 1);
        lua_setglobal(L, type->name);
    }
}

const VectorType* vectorTypeAt(lua_State* L, int i) {
    const VectorUserdata* value = toVector(L, i);
    return value ? value->type : nullptr;
}

void pushVector(lua_State* L, const VectorType& type, const float* from) {
    // The braces zero all four floats; `from` needs to hold only as many as the type has members.
    VectorUserdata value{&vectorTag, &type, {}};
    std::copy_n(from, std::strlen(type.members), value.v);
    pushUserdata(L, value);
}

// A vector must be of this very type, but any table passes: its contents are checked only when it
// is read.
bool fitsVector(lua_State* L, int i, const VectorType& type) {
    const VectorType* found = vectorTypeAt(L, i);
    return found ? found == &type : lua_istable(L, i);
}

void readVectorValue(lua_State* L, int i, const VectorType& type, float* into) {
    if (const VectorUserdata* value = toVector(L, i)) {
        if (value->type != &type) throwArgumentError(L, i, type.name);
        std::copy_n(value->v, std::strlen(type.members), into);
        return;
    }
    if (&type == &colorType && lua_type(L, i) == LUA_TSTRING) return readColor(lua_tostring(L, i), into);
    if (!lua_istable(L, i)) throwArgumentError(L, i, type.name);
    i = lua_absindex(L, i);
    // Each member is looked up by name, then by position. With the members "xy", `{x = 1, 5, 6}`
    // gives 1 and 6.
    for (int at = 0; type.members[at]; ++at) {
        lua_pushlstring(L, &type.members[at], 1);
        if (lua_rawget(L, i) == LUA_TNIL) {
            lua_pop(L, 1);
            lua_rawgeti(L, i, at + 1);
        }
        // A member found in neither way leaves `into` as it was, so the caller must fill in the
        // defaults beforehand.
        if (!lua_isnil(L, -1)) into[at] = Converter<float>::get(L, -1);
        lua_pop(L, 1);
    }
}

Curve Converter<Curve>::get(lua_State* L, int i) {
    if (!lua_istable(L, i)) throwArgumentError(L, i, "curve");
    Curve curve;
    // The x of each vector is the time of a key and y its value. The keys stay in the script's
    // order.
    for (const auto& key : Converter<std::vector<Vec2>>::get(L, i)) curve.keys.push_back({key.x, key.y});
    return curve;
}

void Converter<Curve>::push(lua_State* L, const Curve& v) {
    lua_newtable(L);
    for (size_t at = 0; at < v.keys.size(); ++at) {
        Converter<Vec2>::push(L, {v.keys[at].time, v.keys[at].value});
        lua_rawseti(L, -2, static_cast<lua_Integer>(at) + 1);
    }
}
