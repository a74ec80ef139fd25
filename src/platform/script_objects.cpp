// How C++ objects, lists and small vectors look from a script.
#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "platform/class_registry.h"
#include "platform/class_table.h"
#include "platform/log.h"
#include "platform/script_engine.h"

SceneObject* (*resolveReference)(std::string_view path) = nullptr;

void hideMetatable(lua_State* L) {
    lua_pushboolean(L, false);
    lua_setfield(L, -2, "__metatable");
}

namespace {
const char objectTag = 0, collectionTag = 0, floatsTag = 0;  // their addresses tell our userdata apart
const char proxiesKey = 0;                                    // registry: handle id -> proxy, weak

struct CollectionProxy {
    const void* tag;
    const Collection* type;
    void* all;
    std::shared_ptr<void> keep;
    Ref<Object> owner;  // of a list that lies in an object which is not shared
    bool owned;
};
struct FloatsValue {
    const void* tag;
    const FloatsType* type;
    float v[4];
};

template <class T>
T* userdata(lua_State* L, int i, const void* tag) {
    auto* found = static_cast<T*>(lua_touserdata(L, i));
    return found && lua_rawlen(L, i) == sizeof(T) && found->tag == tag ? found : nullptr;
}

template <class Act>
int shielded(lua_State* L, const Member& member, Act act) {
    const FirstArgument first = member.kind == Member::Method         ? OfMethod
                                : member.kind == Member::StaticMethod ? OfFunction
                                                                      : NoArguments;
    return shielded(L, member.owner->name.c_str(), member.name, first, act);
}

const Member& memberAt(lua_State* L, int i) { return *static_cast<const Member*>(lua_touserdata(L, i)); }

int callMember(lua_State* L) {
    const Member& member = memberAt(L, lua_upvalueindex(1));
    return shielded(L, member, [&] { return member.call(L, member); });
}

int callOverloaded(lua_State* L) {  // upvalues: how many, then the rows
    const auto count = static_cast<int>(lua_tointeger(L, lua_upvalueindex(1)));
    for (int i = 2; i <= count + 1; ++i) {
        const Member& member = memberAt(L, lua_upvalueindex(i));
        if (member.fits(L, member) || i == count + 1)
            return shielded(L, member, [&] { return member.call(L, member); });
    }
    return 0;
}

void* fieldOf(lua_State* L, const Member& member) {
    return reinterpret_cast<char*>(&readObject(L, 1, *member.owner)) + member.offset;
}

int readMember(lua_State* L) {
    if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TLIGHTUSERDATA) return 1;
    const Member& member = memberAt(L, -1);
    return shielded(L, member, [&] {
        if (member.kind == Member::Getter) {
            lua_settop(L, 1);
            return member.call(L, member);
        }
        member.type->push(L, fieldOf(L, member), 1);
        return 1;
    });
}

int refuseWrite(lua_State* L, const char* owner, const char* name) {
    return luaL_error(L, "%s.%s: there is no such field to write", owner, name ? name : "?");
}

int writeMember(lua_State* L) {
    lua_pushvalue(L, 2);
    if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TLIGHTUSERDATA) {
        const Proxy* proxy = toProxy(L, 1);
        return refuseWrite(L, proxy ? proxy->type->name.c_str() : "object", lua_tostring(L, 2));
    }
    const Member& member = memberAt(L, -1);
    return shielded(L, member, [&] {
        if (member.kind == Member::Getter) {
            if (!member.setter) throw InvalidOperation("can only be read");
            lua_settop(L, 3);
            lua_remove(L, 2);
            return member.setter->call(L, *member.setter);
        }
        member.type->read(L, 3, fieldOf(L, member));
        return 0;
    });
}

int readStatic(lua_State* L) {
    if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TLIGHTUSERDATA) return 1;
    const Member& member = memberAt(L, -1);
    lua_settop(L, 0);
    return shielded(L, member, [&] {
        if (member.kind == Member::StaticGetter) return member.call(L, member);
        member.type->push(L, member.place, 0);
        return 1;
    });
}

int writeStatic(lua_State* L) {
    lua_pushvalue(L, 2);
    if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TLIGHTUSERDATA)
        return refuseWrite(L, lua_tostring(L, lua_upvalueindex(2)), lua_tostring(L, 2));
    const Member& member = memberAt(L, -1);
    return shielded(L, member, [&] {
        if (member.kind == Member::StaticGetter) {
            if (!member.setter) throw InvalidOperation("can only be read");
            lua_replace(L, 1);
            lua_copy(L, 3, 1);
            lua_settop(L, 1);
            return member.setter->call(L, *member.setter);
        }
        member.type->read(L, 3, member.place);
        return 0;
    });
}

int makeObject(lua_State* L) {  // upvalue: the class; also called for classes without a "new" row
    const auto& type = *static_cast<const Class*>(lua_touserdata(L, lua_upvalueindex(1)));
    return shielded(L, type.name.c_str(), "new", OfFunction, [&] {
        if (!type.make) throw InvalidOperation("scripts cannot make one");
        std::shared_ptr<Object> made = type.make();
        if (lua_istable(L, 2)) readFields(L, 2, type, *made);
        pushObject(L, made.get(), type, made);
        return 1;
    });
}

int describe(lua_State* L) {
    const Proxy* proxy = toProxy(L, 1);
    Object* object = proxy ? proxy->object.get() : nullptr;
    if (!object) return lua_pushfstring(L, "%s (gone)", proxy ? proxy->type->name.c_str() : "object"), 1;
    const auto* sceneObject = dynamic_cast<SceneObject*>(object);
    lua_pushfstring(L, sceneObject ? "%s \"%s\"" : "%s", proxy->type->name.c_str(),
                    sceneObject ? sceneObject->name.c_str() : "");
    return 1;
}

/// Puts a class's rows and its bases' into the table on top of the stack: functions ready to call, fields as their row.
void pushMembers(lua_State* L, const Class& type, bool statics) {
    if (type.base) pushMembers(L, *type.base, statics);
    const auto wanted = [&](const Member& member) {
        const bool isStatic = member.kind == Member::StaticField || member.kind == Member::StaticMethod ||
                              member.kind == Member::StaticGetter;
        return isStatic == statics && std::string_view(member.name) != "new";
    };
    const auto pushRow = [L](const Member& member) { lua_pushlightuserdata(L, const_cast<Member*>(&member)); };
    for (size_t i = 0; i < type.members.size(); ++i) {
        const Member& member = type.members[i];
        if (!wanted(member)) continue;
        const auto sameName = [&](const Member& other) {
            return wanted(other) && std::string_view(other.name) == member.name;
        };
        const auto rows = std::count_if(type.members.begin(), type.members.end(), sameName);
        if (rows > 1) {
            lua_pushinteger(L, rows);
            for (const Member& other : type.members)
                if (sameName(other)) pushRow(other);
            lua_pushcclosure(L, callOverloaded, static_cast<int>(rows) + 1);
        } else {
            pushRow(member);
            if (member.kind == Member::Method || member.kind == Member::StaticMethod)
                lua_pushcclosure(L, callMember, 1);
        }
        lua_setfield(L, -2, member.name);
    }
}

/// Leaves the table under a dotted name on the stack, made where it is missing.
void pushNamedTable(lua_State* L, std::string_view path) {
    lua_pushglobaltable(L);
    while (!path.empty()) {
        const size_t dot = std::min(path.find('.'), path.size());
        lua_pushlstring(L, path.data(), dot);
        lua_pushvalue(L, -1);
        if (lua_rawget(L, -3) != LUA_TTABLE) {
            lua_pop(L, 1);
            lua_newtable(L);
            lua_pushvalue(L, -2);
            lua_pushvalue(L, -2);
            lua_rawset(L, -5);
        }
        lua_replace(L, -3);
        lua_pop(L, 1);
        path.remove_prefix(std::min(dot + 1, path.size()));
    }
}

/// Leaves the metatable of a class's objects on the stack, made when it is first needed.
void pushMetatable(lua_State* L, const Class& type) {
    if (lua_rawgetp(L, LUA_REGISTRYINDEX, &type) == LUA_TTABLE) return;
    lua_pop(L, 1);
    lua_newtable(L);
    lua_newtable(L);
    pushMembers(L, type, false);
    lua_pushvalue(L, -1);
    lua_pushcclosure(L, readMember, 1);
    lua_setfield(L, -3, "__index");
    lua_pushcclosure(L, writeMember, 1);
    lua_setfield(L, -2, "__newindex");
    lua_pushcfunction(L, describe);
    lua_setfield(L, -2, "__tostring");
    lua_pushcfunction(L, [](lua_State* closing) {
        static_cast<Proxy*>(lua_touserdata(closing, 1))->~Proxy();
        return 0;
    });
    lua_setfield(L, -2, "__gc");
    hideMetatable(L);
    lua_pushvalue(L, -1);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &type);
}

void openClass(lua_State* L, const Class& type) {
    pushNamedTable(L, type.name);  // what scripts write: functions stand in it, static fields behind it
    pushMembers(L, type, false);
    pushMembers(L, type, true);
    lua_newtable(L);
    lua_newtable(L);
    for (lua_pushnil(L); lua_next(L, -4);) {
        if (lua_type(L, -1) != LUA_TLIGHTUSERDATA) {
            lua_pop(L, 1);
            continue;
        }
        const Member& member = memberAt(L, -1);
        lua_pushvalue(L, -2);
        lua_pushnil(L);
        lua_rawset(L, -7);
        if (member.kind == Member::StaticField || member.kind == Member::StaticGetter)
            lua_setfield(L, -3, member.name);
        else
            lua_pop(L, 1);
    }
    lua_pushvalue(L, -1);
    lua_pushcclosure(L, readStatic, 1);
    lua_setfield(L, -3, "__index");
    lua_pushstring(L, type.name.c_str());
    lua_pushcclosure(L, writeStatic, 2);
    lua_setfield(L, -2, "__newindex");

    const auto isMaker = [](const Member& member) { return std::string_view(member.name) == "new"; };
    const auto makers = std::count_if(type.members.begin(), type.members.end(), isMaker);
    if (makers) {
        lua_pushinteger(L, makers);
        for (const Member& member : type.members)
            if (isMaker(member)) lua_pushlightuserdata(L, const_cast<Member*>(&member));
        lua_pushcclosure(L, callOverloaded, static_cast<int>(makers) + 1);
        lua_pushcclosure(
            L,
            [](lua_State* call) {  // drop the class table, which comes first
                lua_pushvalue(call, lua_upvalueindex(1));
                lua_replace(call, 1);
                lua_call(call, lua_gettop(call) - 1, 1);
                return 1;
            },
            1);
    } else {
        lua_pushlightuserdata(L, const_cast<Class*>(&type));
        lua_pushcclosure(L, makeObject, 1);
    }
    lua_setfield(L, -2, "__call");
    lua_setmetatable(L, -2);
    lua_pop(L, 1);
}

// ------------------------------------------------------------------ lists and maps

std::unordered_map<std::type_index, const Collection*>& collections() {
    static std::unordered_map<std::type_index, const Collection*> known;
    return known;
}

CollectionProxy& livingCollection(lua_State* L, int i) {
    auto* proxy = userdata<CollectionProxy>(L, i, &collectionTag);
    if (!proxy) refuse(L, i, "list or map");
    if (proxy->owned && !proxy->owner) throw NullReference("the object that held it is gone");
    return *proxy;
}

template <int (*act)(lua_State*, const Collection&, void*)>
int onCollection(lua_State* L) {
    return shielded(L, "list", lua_tostring(L, lua_upvalueindex(1)), OfMethod, [&] {
        CollectionProxy& proxy = livingCollection(L, 1);
        return act(L, *proxy.type, proxy.all);
    });
}

[[noreturn]] void refuseCollection(const char* what) { throw InvalidOperation(what); }

int addItem(lua_State* L, const Collection& type, void* all) {
    if (type.isMap)
        type.set(L, all, 2, 3);
    else
        type.add(L, all, 2);
    return 0;
}
int removeItem(lua_State* L, const Collection& type, void* all) {
    lua_pushboolean(L, type.remove(L, all, 2));
    return 1;
}
int removeItemAt(lua_State* L, const Collection& type, void* all) {
    if (type.isMap) refuseCollection("a map has no positions");
    type.removeAt(all, checkIndex(L, 2, type.count(all)));
    return 0;
}
int containsItem(lua_State* L, const Collection& type, void* all) {
    lua_pushboolean(L, type.contains(L, all, 2));
    return 1;
}
int clearItems(lua_State*, const Collection& type, void* all) {
    type.clear(all);
    return 0;
}

constexpr std::pair<const char*, lua_CFunction> collectionMethods[] = {
    {"Add", onCollection<addItem>},           {"Remove", onCollection<removeItem>},
    {"RemoveAt", onCollection<removeItemAt>}, {"Contains", onCollection<containsItem>},
    {"ContainsKey", onCollection<containsItem>}, {"Clear", onCollection<clearItems>}};

int readItem(lua_State* L) {  // upvalue: the methods
    if (lua_type(L, 2) == LUA_TSTRING) {
        const std::string_view name = lua_tostring(L, 2);
        if (name == "Count" || name == "Length")
            return shielded(L, "list", "Count", OfMethod, [&] {
                const CollectionProxy& proxy = livingCollection(L, 1);
                lua_pushinteger(L, static_cast<lua_Integer>(proxy.type->count(proxy.all)));
                return 1;
            });
        lua_pushvalue(L, 2);
        if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TNIL) return 1;
        lua_pop(L, 1);
    }
    return shielded(L, "list", "[]", OfMethod, [&] {
        const CollectionProxy& proxy = livingCollection(L, 1);
        if (!proxy.type->find(L, proxy.all, 2)) lua_pushnil(L);
        return 1;
    });
}

int writeItem(lua_State* L) {
    return shielded(L, "list", "[]", OfMethod, [&] {
        const CollectionProxy& proxy = livingCollection(L, 1);
        proxy.type->set(L, proxy.all, 2, 3);
        return 0;
    });
}

int nextItem(lua_State* L) {  // upvalues: the collection, the next position
    const auto position = static_cast<size_t>(lua_tointeger(L, lua_upvalueindex(2)));
    lua_pushinteger(L, static_cast<lua_Integer>(position) + 1);
    lua_replace(L, lua_upvalueindex(2));
    lua_settop(L, 0);
    lua_pushvalue(L, lua_upvalueindex(1));
    return shielded(L, "list", "pairs", OfMethod, [&] {
        const CollectionProxy& proxy = livingCollection(L, 1);
        if (position >= proxy.type->count(proxy.all)) return lua_pushnil(L), 1;
        if (!proxy.type->isMap) lua_pushinteger(L, static_cast<lua_Integer>(position));
        proxy.type->pushAt(L, proxy.all, position);
        return 2;
    });
}

void openCollections(lua_State* L) {
    lua_newtable(L);
    lua_newtable(L);
    for (const auto& [name, function] : collectionMethods) {
        lua_pushstring(L, name);
        lua_pushcclosure(L, function, 1);
        lua_setfield(L, -2, name);
    }
    lua_pushcclosure(L, readItem, 1);
    lua_setfield(L, -2, "__index");
    lua_pushcfunction(L, writeItem);
    lua_setfield(L, -2, "__newindex");
    lua_pushcfunction(L, [](lua_State* call) {
        lua_settop(call, 1);
        lua_pushinteger(call, 0);
        lua_pushcclosure(call, nextItem, 2);
        return 1;
    });
    lua_setfield(L, -2, "__pairs");
    lua_pushcfunction(L, [](lua_State* call) {
        return shielded(call, "list", "#", OfMethod, [&] {
            const CollectionProxy& proxy = livingCollection(call, 1);
            lua_pushinteger(call, static_cast<lua_Integer>(proxy.type->count(proxy.all)));
            return 1;
        });
    });
    lua_setfield(L, -2, "__len");
    lua_pushcfunction(L, [](lua_State* call) {
        const auto* a = userdata<CollectionProxy>(call, 1, &collectionTag);
        const auto* b = userdata<CollectionProxy>(call, 2, &collectionTag);
        lua_pushboolean(call, a && b && a->all == b->all);
        return 1;
    });
    lua_setfield(L, -2, "__eq");
    lua_pushcfunction(L, [](lua_State* call) {
        static_cast<CollectionProxy*>(lua_touserdata(call, 1))->~CollectionProxy();
        return 0;
    });
    lua_setfield(L, -2, "__gc");
    hideMetatable(L);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &collectionTag);
}

// ------------------------------------------------------------------ vectors and colours

FloatsValue* toFloats(lua_State* L, int i) { return userdata<FloatsValue>(L, i, &floatsTag); }

float* letterOf(lua_State* L) {
    FloatsValue* value = toFloats(L, 1);
    const char* name = lua_tostring(L, 2);
    const char* found = value && name && name[0] && !name[1] ? std::strchr(value->type->members, name[0]) : nullptr;
    return found ? &value->v[found - value->type->members] : nullptr;
}

void openFloats(lua_State* L) {
    lua_newtable(L);
    lua_pushcfunction(L, [](lua_State* call) {
        if (const float* letter = letterOf(call))
            lua_pushnumber(call, *letter);
        else
            lua_pushnil(call);
        return 1;
    });
    lua_setfield(L, -2, "__index");
    lua_pushcfunction(L, [](lua_State* call) {
        float* letter = letterOf(call);
        if (!letter) return luaL_error(call, "a vector has no member %s", lua_tostring(call, 2));
        *letter = static_cast<float>(luaL_checknumber(call, 3));
        return 0;
    });
    lua_setfield(L, -2, "__newindex");
    lua_pushcfunction(L, [](lua_State* call) {
        const FloatsValue* a = toFloats(call, 1);
        const FloatsValue* b = toFloats(call, 2);
        lua_pushboolean(call, a && b && a->type == b->type && std::equal(a->v, a->v + 4, b->v));
        return 1;
    });
    lua_setfield(L, -2, "__eq");
    lua_pushcfunction(L, [](lua_State* call) {
        const FloatsValue* value = toFloats(call, 1);
        const auto text = fmt::format("({})", fmt::join(value->v, value->v + std::strlen(value->type->members), ", "));
        lua_pushlstring(call, text.data(), text.size());
        return 1;
    });
    lua_setfield(L, -2, "__tostring");
    hideMetatable(L);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &floatsTag);
    for (const FloatsType* type : {&vector2Type, &vector3Type, &quatType, &colorType, &rectType}) {
        lua_pushlightuserdata(L, const_cast<FloatsType*>(type));
        lua_pushcclosure(
            L,
            [](lua_State* call) {
                const auto& made = *static_cast<const FloatsType*>(lua_touserdata(call, lua_upvalueindex(1)));
                float v[4]{};
                for (size_t i = 0; i < std::strlen(made.members); ++i)
                    v[i] = static_cast<float>(luaL_optnumber(call, static_cast<int>(i) + 1, &made == &colorType));
                pushFloats(call, made, v);
                return 1;
            },
            1);
        lua_setglobal(L, type->name);
    }
}
}  // namespace

ScriptArgumentError::ScriptArgumentError(lua_State* L, int i, const char* expected)
    : CastError(fmt::format("{} expected, got {}", expected,
                            toProxy(L, i) ? toProxy(L, i)->type->name.c_str() : luaL_typename(L, i))),
      index(i) {}

int64_t readEnum(lua_State* L, int i, const EnumType& type) {
    if (lua_isinteger(L, i) && std::in_range<int32_t>(lua_tointeger(L, i))) return lua_tointeger(L, i);
    if (lua_type(L, i) == LUA_TSTRING)
        if (const auto value = type.valueOf(lua_tostring(L, i))) return *value;
    refuse(L, i, type.name);
}

size_t checkIndex(lua_State* L, int i, size_t count) {
    const auto index = Conv<int64_t>::get(L, i);
    if (index < 0 || static_cast<size_t>(index) >= count)
        throw RangeError(fmt::format("index {} is outside of 0 to {}", index, static_cast<int64_t>(count) - 1));
    return static_cast<size_t>(index);
}

Proxy* toProxy(lua_State* L, int i) { return userdata<Proxy>(L, i, &objectTag); }

void pushObject(lua_State* L, Object* object, const Class& declared, std::shared_ptr<Object> kept) {
    if (!object) return lua_pushnil(L);
    const Ref<Object> ref(object);
    lua_rawgetp(L, LUA_REGISTRYINDEX, &proxiesKey);
    if (lua_rawgeti(L, -1, static_cast<lua_Integer>(ref.id())) == LUA_TUSERDATA) {
        if (kept) static_cast<Proxy*>(lua_touserdata(L, -1))->kept = std::move(kept);
        lua_remove(L, -2);
        return;
    }
    lua_pop(L, 1);
    const Class* type = classFor(*object);
    if (!type) type = &declared;
    new (lua_newuserdatauv(L, sizeof(Proxy), 0)) Proxy{&objectTag, type, ref, std::move(kept)};
    pushMetatable(L, *type);
    lua_setmetatable(L, -2);
    lua_pushvalue(L, -1);
    lua_rawseti(L, -3, static_cast<lua_Integer>(ref.id()));
    lua_remove(L, -2);
}

Object& readObject(lua_State* L, int i, const Class& wanted) {
    const Proxy* proxy = toProxy(L, i);
    if (!proxy || !proxy->type->is(wanted)) refuse(L, i, wanted.name.c_str());
    Object* object = proxy->object.get();
    if (!object) throw NullReference("the " + proxy->type->name + " is gone");
    return *object;
}

bool fitsObject(lua_State* L, int i, const Class& wanted) {
    const Proxy* proxy = toProxy(L, i);
    return proxy && proxy->type->is(wanted);
}

bool isField(const Member& member) { return member.kind == Member::Field || member.kind == Member::Getter; }

/// Calls a property's function as a script would: with its object, and with the value at `i` when it takes one.
static void callProperty(lua_State* L, const Member& function, const Class& type, Object& object, int i, int results) {
    lua_pushcfunction(L, [](lua_State* call) {
        const Member& called = memberAt(call, 1);
        lua_remove(call, 1);
        return shielded(call, called, [&] { return called.call(call, called); });
    });
    lua_pushlightuserdata(L, const_cast<Member*>(&function));
    pushObject(L, &object, type);
    if (i) lua_pushvalue(L, i);
    if (lua_pcall(L, i ? 3 : 2, results, 0) == LUA_OK) return;
    const std::string message = lua_tostring(L, -1);
    lua_pop(L, 1);
    throw FormatError(message);
}

void writeField(lua_State* L, int i, const Member& member, const Class& type, Object& object) {
    if (member.kind == Member::Field)
        return member.type->read(L, i, reinterpret_cast<char*>(&object) + member.offset);
    if (!member.setter) throw FormatError(type.name + "." + member.name + " can only be read");
    callProperty(L, *member.setter, type, object, lua_absindex(L, i), 0);
}

void pushField(lua_State* L, const Member& member, const Class& type, Object& object) {
    if (member.kind == Member::Field)
        member.type->push(L, reinterpret_cast<char*>(&object) + member.offset, 0);
    else
        callProperty(L, member, type, object, 0, 1);
}

void readFields(lua_State* L, int i, const Class& type, Object& object) {
    i = lua_absindex(L, i);
    for (lua_pushnil(L); lua_next(L, i); lua_pop(L, 1)) {
        if (lua_type(L, -2) != LUA_TSTRING) throw FormatError(type.name + " wants fields by name");
        const char* name = lua_tostring(L, -2);
        const Member* member = type.find(name);
        if (!member || !isField(*member)) throw FormatError(type.name + " has no field " + name);
        writeField(L, -1, *member, type, object);
    }
}

// ------------------------------------------------------------------ fields from JSON

lua_State* fieldEngine() {
    static lua_State* const L = [] {
        lua_State* made = luaL_newstate();
        initScriptState(made);
        openValues(made);
        return made;
    }();
    return L;
}

void pushTree(lua_State* L, const Value& value) {
    luaL_checkstack(L, 8, "nested too deeply");
    if (const auto* list = std::get_if<Value::List>(&value.data)) {
        lua_createtable(L, static_cast<int>((*list)->size()), 0);
        lua_Integer at = 0;
        for (const Value& item : **list) {
            pushTree(L, item);
            lua_rawseti(L, -2, ++at);
        }
    } else if (const auto* map = std::get_if<Value::Map>(&value.data)) {
        lua_newtable(L);
        for (const auto& [name, item] : **map) {
            pushTree(L, item);
            lua_setfield(L, -2, name.c_str());
        }
    } else {
        pushValue(L, value);
    }
}

ScriptValue prepareFields(const Class& type, const Value& fields) {
    if (fields.isNull()) return {};
    const auto* map = std::get_if<Value::Map>(&fields.data);
    if (!map) throw FormatError("the fields of " + type.name + " are a map");
    for (const auto& [name, value] : **map) {
        const Member* member = type.find(name);
        if (!member || !isField(*member)) throw FormatError(type.name + " has no field " + name);
    }
    lua_State* L = fieldEngine();
    pushTree(L, fields);
    ScriptValue prepared = Conv<ScriptValue>::get(L, -1);
    lua_pop(L, 1);
    return prepared;
}

void applyFields(const ScriptValue& fields, const Class& type, Object& object) {
    if (fields) useValue(fields, [&](lua_State* L) { readFields(L, -1, type, object); });
}

Curve Conv<Curve>::get(lua_State* L, int i) {
    if (!lua_istable(L, i)) refuse(L, i, "curve");
    Curve curve;
    for (const auto& key : Conv<std::vector<Vec2>>::get(L, i)) curve.keys.push_back({key.x, key.y});
    return curve;
}
void Conv<Curve>::push(lua_State* L, const Curve& v) {
    lua_newtable(L);
    for (size_t at = 0; at < v.keys.size(); ++at) {
        Conv<Vec2>::push(L, {v.keys[at].time, v.keys[at].value});
        lua_rawseti(L, -2, static_cast<lua_Integer>(at) + 1);
    }
}

void pushFloats(lua_State* L, const FloatsType& type, const float* from) {
    auto* value = new (lua_newuserdatauv(L, sizeof(FloatsValue), 0)) FloatsValue{&floatsTag, &type, {}};
    std::copy_n(from, std::strlen(type.members), value->v);
    lua_rawgetp(L, LUA_REGISTRYINDEX, &floatsTag);
    lua_setmetatable(L, -2);
}

bool fitsFloats(lua_State* L, int i, const FloatsType& type) {
    const FloatsValue* value = toFloats(L, i);
    return value ? value->type == &type : lua_istable(L, i);
}

void readFloats(lua_State* L, int i, const FloatsType& type, float* into) {
    const size_t count = std::strlen(type.members);
    if (const FloatsValue* value = toFloats(L, i)) {
        if (value->type != &type) refuse(L, i, type.name);
        std::copy_n(value->v, count, into);
        return;
    }
    if (&type == &colorType && lua_type(L, i) == LUA_TSTRING) {  // "#RRGGBB" or "#RRGGBBAA"
        const std::string_view text = lua_tostring(L, i);
        uint32_t bits = 0;
        const auto [end, error] = std::from_chars(text.data() + std::min<size_t>(1, text.size()),
                                                  text.data() + text.size(), bits, 16);
        if (text.empty() || text[0] != '#' || error != std::errc() || end != text.data() + text.size() ||
            (text.size() != 7 && text.size() != 9))
            throw FormatError("\"" + std::string(text) + "\" is no colour, write \"#24343A\"");
        if (text.size() == 7) bits = bits << 8 | 0xFF;
        for (size_t at = 0; at < 4; ++at) into[at] = static_cast<float>(bits >> (24 - 8 * at) & 0xFF) / 255;
        return;
    }
    if (!lua_istable(L, i)) refuse(L, i, type.name);
    i = lua_absindex(L, i);
    for (size_t at = 0; at < count; ++at) {
        const char letter[] = {type.members[at], 0};
        if (lua_getfield(L, i, letter) == LUA_TNIL) {
            lua_pop(L, 1);
            lua_rawgeti(L, i, static_cast<lua_Integer>(at) + 1);
        }
        if (!lua_isnil(L, -1)) into[at] = Conv<float>::get(L, -1);
        lua_pop(L, 1);
    }
}

void knowCollection(const Collection& type) {
    static auto& all = *new std::vector<std::unique_ptr<Collection>>;
    all.push_back(std::make_unique<Collection>(type));
    collections()[type.type] = all.back().get();
}

void pushCollection(lua_State* L, const Collection& type, void* all, std::shared_ptr<void> keep, int owner) {
    Ref<Object> holder;
    if (owner) {
        const Proxy* proxy = toProxy(L, owner);
        if (proxy && proxy->kept)
            keep = proxy->kept;
        else if (proxy)
            holder = proxy->object;
    }
    const bool owned = bool(holder);
    new (lua_newuserdatauv(L, sizeof(CollectionProxy), 0))
        CollectionProxy{&collectionTag, &type, all, std::move(keep), holder, owned};
    lua_rawgetp(L, LUA_REGISTRYINDEX, &collectionTag);
    lua_setmetatable(L, -2);
}

void* toCollection(lua_State* L, int i, std::type_index type, std::shared_ptr<void>* keep) {
    auto* proxy = userdata<CollectionProxy>(L, i, &collectionTag);
    if (!proxy || proxy->type->type != type || (proxy->owned && !proxy->owner)) return nullptr;
    if (keep && proxy->keep) *keep = std::shared_ptr<void>(proxy->keep, proxy->all);
    return proxy->all;
}

void pushValue(lua_State* L, const Value& value) {
    std::visit(
        [L](const auto& v) {
            using T = std::decay_t<decltype(v)>;
            if constexpr (std::is_same_v<T, std::monostate>)
                lua_pushnil(L);
            else if constexpr (std::is_same_v<T, EnumValue>)
                lua_pushinteger(L, v.value);
            else if constexpr (std::is_same_v<T, Ref<Object>>)
                pushObject(L, v.get(), classOf<Object>());
            else if constexpr (std::is_same_v<T, std::shared_ptr<Object>>)
                pushObject(L, v.get(), classOf<Object>(), v);
            else if constexpr (std::is_same_v<T, SharedThing>) {
                const auto known = collections().find(v.type);
                if (known == collections().end()) throw CastError("scripts know no such list");
                pushCollection(L, *known->second, v.thing.get(), v.thing);
            } else if constexpr (std::is_same_v<T, std::shared_ptr<google::protobuf::Message>>) {
                pushMessage(L, v);
            } else {
                Conv<T>::push(L, v);
            }
        },
        value.data);
}

Value readValue(lua_State* L, int i) {
    switch (lua_type(L, i)) {
        case LUA_TBOOLEAN: return bool(lua_toboolean(L, i));
        case LUA_TNUMBER:
            if (lua_isinteger(L, i)) return int64_t{lua_tointeger(L, i)};
            return double{lua_tonumber(L, i)};
        case LUA_TSTRING: return Conv<std::string>::get(L, i);
        case LUA_TTABLE:
        case LUA_TFUNCTION: return Conv<ScriptValue>::get(L, i);
        case LUA_TUSERDATA: break;
        default: return {};
    }
    if (const Proxy* proxy = toProxy(L, i)) {
        if (proxy->kept) return proxy->kept;
        return proxy->object;
    }
    if (const auto* list = userdata<CollectionProxy>(L, i, &collectionTag)) {
        Value value;
        if (list->type->type == typeid(MessageList))
            value.data = *static_cast<const MessageList*>(list->all);
        else if (list->keep)
            value.data = SharedThing{std::shared_ptr<void>(list->keep, list->all), list->type->type};
        else
            throw InvalidOperation("this list belongs to an object; hand over a list of your own");
        return value;
    }
    if (const FloatsValue* floats = toFloats(L, i); floats && floats->type == &vector3Type)
        return Vec3{floats->v[0], floats->v[1], floats->v[2]};
    if (isMessage(L, i)) {
        Value value;
        value.data = readMessage(L, i);
        return value;
    }
    throw CastError("this value stays in the script engine");
}

bool eachItem(lua_State* L, int i, const std::function<void()>& take) {
    i = lua_absindex(L, i);
    if (userdata<CollectionProxy>(L, i, &collectionTag)) {
        const CollectionProxy& list = livingCollection(L, i);
        if (list.type->isMap) return false;
        for (size_t at = 0; at < list.type->count(list.all); ++at) {
            list.type->pushAt(L, list.all, at);
            take();
            lua_pop(L, 1);
        }
        return true;
    }
    if (!lua_istable(L, i)) return false;
    for (lua_Integer at = 1, count = static_cast<lua_Integer>(lua_rawlen(L, i)); at <= count; ++at) {
        lua_rawgeti(L, i, at);
        take();
        lua_pop(L, 1);
    }
    return true;
}

void pushAsTable(lua_State* L, int i) {
    const CollectionProxy& from = livingCollection(L, i);
    lua_newtable(L);
    for (size_t at = 0; at < from.type->count(from.all); ++at) {
        if (!from.type->isMap) lua_pushinteger(L, static_cast<lua_Integer>(at) + 1);
        from.type->pushAt(L, from.all, at);
        lua_rawset(L, -3);
    }
}

Args readArgs(lua_State* L, int i) {
    Args items;
    if (!lua_isnoneornil(L, i) && !eachItem(L, i, [&] { items.push_back(readValue(L, -1)); }))
        refuse(L, i, "list of arguments");
    return items;
}

void openValues(lua_State* L) {
    lua_newtable(L);
    lua_newtable(L);
    lua_pushstring(L, "v");
    lua_setfield(L, -2, "__mode");
    lua_setmetatable(L, -2);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &proxiesKey);
    openCollections(L);
    openFloats(L);
}

void openClasses(lua_State* L) {
    openValues(L);
    openMessages(L);
    for (const Class* type : allClasses()) openClass(L, *type);
    for (const EnumType* type : allEnums()) {
        pushNamedTable(L, type->name);
        for (const auto& [name, value] : type->members) {
            lua_pushinteger(L, value);
            lua_setfield(L, -2, name);
        }
        lua_pop(L, 1);
    }
    lua_settop(L, 0);
}

static Define<Object> object("Object", {});
