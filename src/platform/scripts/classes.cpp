// C++ classes and objects in scripts. Every class is a global table with its functions; every object is represented by
// one userdata, its proxy.
#include <algorithm>

#include "platform/class_registry.h"
#include "platform/scripts/lua_internal.h"
#include "platform/scripts/script.h"

namespace {
const char objectTag = 0;
const char proxiesKey = 0;  // registry: a weak table from `Ref::id` to proxy

const Member& memberAt(lua_State* L, int i) { return *static_cast<const Member*>(lua_touserdata(L, i)); }
void pushMember(lua_State* L, const Member& member) { lua_pushlightuserdata(L, const_cast<Member*>(&member)); }

bool isFunction(const Member& member) { return member.kind == Member::Method || member.kind == Member::StaticMethod; }
bool isStaticField(const Member& member) {
    return member.kind == Member::StaticField || member.kind == Member::StaticGetter;
}
bool isInstanceMember(const Member& member) { return member.kind == Member::Method || isField(member); }
bool isConstructor(const Member& member) { return std::string_view(member.name) == "new"; }

template <class Action>
int translateExceptions(lua_State* L, const Member& member, Action action) {
    const FirstArgument first = member.kind == Member::Method         ? OfMethod
                                : member.kind == Member::StaticMethod ? OfFunction
                                                                      : NoArguments;
    return translateExceptions(L, member.owner->name.c_str(), member.name, first, action);
}

// ------------------------------------------------------------------ calls, reads and writes

int callMember(lua_State* L) {  // upvalue: the Member
    const Member& member = memberAt(L, lua_upvalueindex(1));
    return translateExceptions(L, member, [&] { return member.call(L, member); });
}

/// Rates how badly an overload fits the number of arguments. Overloads with more parameters are better than those with
/// fewer: a missing argument gives a clear error, a surplus one would be ignored.
int argumentCountDistance(const Member& member, int count) {
    return member.argumentCount >= count ? member.argumentCount - count : 1000 + count - member.argumentCount;
}

int callOverloaded(lua_State* L) {  // upvalues: the number of overloads, then their Members
    const auto count = static_cast<int>(lua_tointeger(L, lua_upvalueindex(1)));
    const int given = lua_gettop(L);
    const Member* member = &memberAt(L, lua_upvalueindex(2));
    for (int i = 2; i <= count + 1; ++i) {
        const Member& other = memberAt(L, lua_upvalueindex(i));
        const bool fits = other.fits(L, other);
        if (fits || argumentCountDistance(other, given) <= argumentCountDistance(*member, given)) member = &other;
        if (fits) break;  // if none fits, the most similar one raises the error
    }
    return translateExceptions(L, *member, [&] { return member->call(L, *member); });
}

Object& checkObject(const Proxy& proxy) {
    if (Object* object = proxy.object.get()) return *object;
    throw NullReference("the " + proxy.type->name + " was destroyed");
}

/// Returns the address of a field of the object at stack index 1. The object has the right class, because only its own
/// metatable calls the functions that use this.
void* fieldPointer(lua_State* L, const Member& member) {
    return reinterpret_cast<char*>(&checkObject(*static_cast<Proxy*>(lua_touserdata(L, 1)))) + member.offset;
}

int readMember(lua_State* L) {  // __index; upvalue: the table of the class's members
    lua_pushvalue(L, 2);
    if (const int kind = lua_rawget(L, lua_upvalueindex(1)); kind != LUA_TLIGHTUSERDATA) {
        if (kind == LUA_TNIL && lua_type(L, 2) == LUA_TSTRING) noteMissingMember(toProxy(L, 1)->type->name, lua_tostring(L, 2));
        return 1;
    }
    const Member& member = memberAt(L, -1);
    return translateExceptions(L, member, [&] {
        if (member.kind == Member::Getter) {
            lua_settop(L, 1);
            return member.call(L, member);
        }
        member.type->push(L, fieldPointer(L, member), 1);
        return 1;
    });
}

const Member& setterOf(const Member& member) {
    if (!member.setter) throw InvalidOperation("can only be read");
    return *member.setter;
}

int writeMember(lua_State* L) {  // __newindex; upvalue: the table of the class's members
    lua_pushvalue(L, 2);
    if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TLIGHTUSERDATA) return raiseUnknownField(L, toProxy(L, 1)->type->name.c_str());
    const Member& member = memberAt(L, -1);
    return translateExceptions(L, member, [&] {
        if (member.kind == Member::Getter) {
            lua_settop(L, 3);
            lua_remove(L, 2);
            return setterOf(member).call(L, *member.setter);
        }
        member.type->write(L, 3, fieldPointer(L, member));
        return 0;
    });
}

int readStatic(lua_State* L) {  // __index of a class; upvalues: the table of its static fields, its name
    lua_pushvalue(L, 2);
    if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TLIGHTUSERDATA) {
        if (lua_type(L, 2) == LUA_TSTRING) noteMissingMember(lua_tostring(L, lua_upvalueindex(2)), lua_tostring(L, 2));
        return 1;
    }
    const Member& member = memberAt(L, -1);
    lua_settop(L, 0);
    return translateExceptions(L, member, [&] {
        if (member.kind == Member::StaticGetter) return member.call(L, member);
        member.type->push(L, member.pointer, 0);
        return 1;
    });
}

int writeStatic(lua_State* L) {  // __newindex of a class; upvalues: as above
    lua_pushvalue(L, 2);
    if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TLIGHTUSERDATA)
        return raiseUnknownField(L, lua_tostring(L, lua_upvalueindex(2)));
    const Member& member = memberAt(L, -1);
    return translateExceptions(L, member, [&] {
        if (member.kind == Member::StaticGetter) {
            lua_settop(L, 3);
            lua_replace(L, 1);
            lua_settop(L, 1);
            return setterOf(member).call(L, *member.setter);
        }
        member.type->write(L, 3, member.pointer);
        return 0;
    });
}

// ------------------------------------------------------------------ new objects

/// Creates an object of a class without a bound constructor. A table argument sets its fields. Upvalue: the Class.
int makeObject(lua_State* L) {
    const auto& type = *static_cast<const Class*>(lua_touserdata(L, lua_upvalueindex(1)));
    return translateExceptions(L, type.name.c_str(), "new", OfMethod, [&] {
        if (!type.make) throw InvalidOperation("scripts cannot create objects of this class");
        const std::shared_ptr<Object> object = toRecord(type.make());
        if (lua_istable(L, 2))
            writeFields(L, 2, type, *object);
        else if (!lua_isnoneornil(L, 2))
            throwArgumentError(L, 2, "table of fields");
        pushObject(L, object.get(), type, object);
        return 1;
    });
}

int callConstructor(lua_State* L) {  // upvalues: as for callOverloaded()
    lua_remove(L, 1);                // the class's table
    return callOverloaded(L);
}

int describe(lua_State* L) {
    const Proxy& proxy = *toProxy(L, 1);
    const Object* object = proxy.object.get();
    const auto* sceneObject = dynamic_cast<const SceneObject*>(object);
    std::string text = proxy.type->name;
    if (!object) text += " (destroyed)";
    if (sceneObject) text += " \"" + sceneObject->name + "\"";
    lua_pushlstring(L, text.data(), text.size());
    return 1;
}

// ------------------------------------------------------------------ tables of classes and metatables of objects

/// Pushes all overloads that `wanted` accepts as one function.
template <class Wanted>
void pushOverloads(lua_State* L, const Class& type, Wanted wanted, lua_CFunction call) {
    const auto count = std::count_if(type.members.begin(), type.members.end(), wanted);
    lua_pushinteger(L, count);
    for (const Member& member : type.members)
        if (wanted(member)) pushMember(L, member);
    lua_pushcclosure(L, call, static_cast<int>(count) + 1);
}

/// Adds the wanted members of a class and its bases to the table on top of the stack: functions as Lua functions,
/// fields as pointers to their Member.
void setMembers(lua_State* L, const Class& type, bool (*wanted)(const Member&)) {
    if (type.base) setMembers(L, *type.base, wanted);
    for (const Member& member : type.members) {
        if (!wanted(member) || isConstructor(member)) continue;
        const auto sameName = [&](const Member& other) {
            return wanted(other) && std::string_view(other.name) == member.name;
        };
        if (isFunction(member) && std::count_if(type.members.begin(), type.members.end(), sameName) > 1) {
            pushOverloads(L, type, sameName, callOverloaded);
        } else {
            pushMember(L, member);
            if (isFunction(member)) lua_pushcclosure(L, callMember, 1);
        }
        lua_setfield(L, -2, member.name);
    }
}

/// Pushes the metatable for objects of a class, and creates it at the first call.
void pushMetatable(lua_State* L, const Class& type) {
    if (lua_rawgetp(L, LUA_REGISTRYINDEX, &type) == LUA_TTABLE) return;
    lua_pop(L, 1);
    lua_newtable(L);
    const luaL_Reg functions[] = {{"__tostring", describe}, {"__gc", freeUserdata<Proxy>}, {nullptr, nullptr}};
    luaL_setfuncs(L, functions, 0);
    lua_newtable(L);
    setMembers(L, type, isInstanceMember);
    lua_pushvalue(L, -1);
    lua_pushcclosure(L, readMember, 1);
    lua_setfield(L, -3, "__index");
    lua_pushcclosure(L, writeMember, 1);
    lua_setfield(L, -2, "__newindex");
    hideMetatable(L);
    lua_pushvalue(L, -1);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &type);
}

/// Pushes the table with a dotted name, and creates those that are missing. Uses raw access, because a table on the
/// path can be a class, whose metatable refuses unknown fields.
void pushNamedTable(lua_State* L, std::string_view path) {
    lua_pushglobaltable(L);
    while (!path.empty()) {
        const std::string_view name = path.substr(0, path.find('.'));
        path.remove_prefix(std::min(name.size() + 1, path.size()));
        lua_pushlstring(L, name.data(), name.size());
        if (lua_rawget(L, -2) != LUA_TTABLE) {
            lua_pop(L, 1);
            lua_newtable(L);
            lua_pushlstring(L, name.data(), name.size());
            lua_pushvalue(L, -2);
            lua_rawset(L, -4);
        }
        lua_remove(L, -2);
    }
}

/// Creates the table of a class. It contains the functions; its metatable handles static fields and constructors.
void openClass(lua_State* L, const Class& type) {
    pushNamedTable(L, type.name);
    setMembers(L, type, isFunction);
    lua_newtable(L);
    lua_newtable(L);
    setMembers(L, type, isStaticField);
    lua_pushvalue(L, -1);
    lua_pushstring(L, type.name.c_str());
    lua_pushcclosure(L, readStatic, 2);
    lua_setfield(L, -3, "__index");
    lua_pushstring(L, type.name.c_str());
    lua_pushcclosure(L, writeStatic, 2);
    lua_setfield(L, -2, "__newindex");
    if (std::ranges::any_of(type.members, isConstructor)) {
        pushOverloads(L, type, isConstructor, callConstructor);
    } else {
        lua_pushlightuserdata(L, const_cast<Class*>(&type));
        lua_pushcclosure(L, makeObject, 1);
    }
    lua_setfield(L, -2, "__call");
    hideMetatable(L);
    lua_setmetatable(L, -2);
    lua_pop(L, 1);
}

void openEnum(lua_State* L, const EnumType& type) {
    pushNamedTable(L, type.name);
    for (const auto& [name, value] : type.members) {
        lua_pushinteger(L, value);
        lua_setfield(L, -2, name);
    }
    lua_pop(L, 1);
}
}  // namespace

void openClasses(lua_State* L) {
    for (const Class* type : allClasses()) openClass(L, *type);
    for (const EnumType* type : allEnums()) openEnum(L, *type);
}

void openObjects(lua_State* L) {
    lua_newtable(L);
    lua_newtable(L);
    lua_pushstring(L, "v");
    lua_setfield(L, -2, "__mode");
    lua_setmetatable(L, -2);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &proxiesKey);
}

Proxy* toProxy(lua_State* L, int i) { return toUserdata<Proxy>(L, i, &objectTag); }

void pushObject(lua_State* L, Object* object, const Class& declared, std::shared_ptr<Object> shared) {
    if (!object) return lua_pushnil(L);
    const Ref<Object> ref(object);
    lua_rawgetp(L, LUA_REGISTRYINDEX, &proxiesKey);
    if (lua_rawgeti(L, -1, static_cast<lua_Integer>(ref.id())) == LUA_TUSERDATA) {
        if (shared) static_cast<Proxy*>(lua_touserdata(L, -1))->shared = std::move(shared);
        lua_remove(L, -2);
        return;
    }
    lua_pop(L, 1);
    const Class* type = dynamicClassOf(*object);
    if (!type) type = &declared;
    new (lua_newuserdatauv(L, sizeof(Proxy), 0)) Proxy{&objectTag, type, ref, std::move(shared)};
    pushMetatable(L, *type);
    lua_setmetatable(L, -2);
    lua_pushvalue(L, -1);
    lua_rawseti(L, -3, static_cast<lua_Integer>(ref.id()));
    lua_remove(L, -2);
}

Object& readObject(lua_State* L, int i, const Class& wanted) {
    const Proxy* proxy = toProxy(L, i);
    if (!proxy || !proxy->type->is(wanted)) throwArgumentError(L, i, wanted.name.c_str());
    return checkObject(*proxy);
}

bool fitsObject(lua_State* L, int i, const Class& wanted) {
    const Proxy* proxy = toProxy(L, i);
    return proxy && proxy->type->is(wanted);
}

static ClassBinding<Object> object("Object", {});
