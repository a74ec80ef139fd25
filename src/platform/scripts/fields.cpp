// Sets fields and properties by name, from a script's table or from JSON. JSON is converted to such a table once.
#include <fmt/format.h>

#include <algorithm>

#include "platform/scripts/lua_internal.h"

bool isField(const Member& member) { return member.kind == Member::Field || member.kind == Member::Getter; }

/// Calls the getter or setter of a property through Lua. A setter gets the value at `i`; a getter has `i` 0.
static void callProperty(lua_State* L, const Member& accessor, const Class& type, Object& object, int i, int results) {
    lua_pushcfunction(L, [](lua_State* call) {
        const Member& function = *static_cast<const Member*>(lua_touserdata(call, 1));
        lua_remove(call, 1);
        return translateExceptions(call, function.owner->name.c_str(), function.name, NoArguments,
                                   [&] { return function.call(call, function); });
    });
    lua_pushlightuserdata(L, const_cast<Member*>(&accessor));
    pushObject(L, &object, type);
    if (i) lua_pushvalue(L, i);
    if (lua_pcall(L, i ? 3 : 2, results, 0) == LUA_OK) return;
    const std::string message = lua_tostring(L, -1);
    lua_pop(L, 1);
    throw FormatError(message);
}

void writeField(lua_State* L, int i, const Member& member, const Class& type, Object& object) {
    if (member.setter) return callProperty(L, *member.setter, type, object, lua_absindex(L, i), 0);
    if (member.kind != Member::Field) throw FormatError(type.name + "." + member.name + " can only be read");
    try {
        member.type->write(L, i, reinterpret_cast<char*>(&object) + member.offset);
    } catch (const std::exception& error) {
        throw FormatError(type.name + "." + member.name + ": " + error.what());
    }
}

void pushField(lua_State* L, const Member& member, const Class& type, Object& object) {
    if (member.kind == Member::Field)
        member.type->push(L, reinterpret_cast<char*>(&object) + member.offset, 0);
    else
        callProperty(L, member, type, object, 0, 1);
}

static const Member& fieldOf(const Class& type, const char* name) {
    const Member* member = type.find(name);
    if (!member || !isField(*member)) throw FormatError(type.name + " has no field " + name);
    return *member;
}

void writeFields(lua_State* L, int i, const Class& type, Object& object) {
    const DepthGuard level(L);
    i = lua_absindex(L, i);
    for (lua_pushnil(L); lua_next(L, i); lua_pop(L, 1)) {
        if (lua_type(L, -2) != LUA_TSTRING) throw FormatError(type.name + ": fields are set by name");
        writeField(L, -1, fieldOf(type, lua_tostring(L, -2)), type, object);
    }
}

// ------------------------------------------------------------------ from JSON

lua_State* fieldState() {
    static lua_State* const L = [] {
        lua_State* state = luaL_newstate();
        initScriptState(state);
        return state;
    }();
    return L;
}

void pushDeep(lua_State* L, const Value& value) {
    const DepthGuard level(L);
    if (const auto* list = std::get_if<Value::List>(&value.data)) {
        lua_createtable(L, static_cast<int>((*list)->size()), 0);
        lua_Integer at = 0;
        for (const Value& item : **list) {
            pushDeep(L, item);
            lua_rawseti(L, -2, ++at);
        }
    } else if (const auto* map = std::get_if<Value::Map>(&value.data)) {
        lua_newtable(L);
        for (const auto& [name, item] : **map) {
            pushDeep(L, item);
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
    for (const auto& [name, value] : **map) fieldOf(type, name.c_str());
    lua_State* L = fieldState();
    const int top = lua_gettop(L);
    pushDeep(L, fields);
    ScriptValue prepared = Converter<ScriptValue>::get(L, -1);
    lua_settop(L, top);
    return prepared;
}

// ------------------------------------------------------------------ references in templates

static const std::vector<SceneObject*>* sTemplateRoots = nullptr;  // while applyFields() sets the fields of a template

bool isTemplatePath(lua_State* L, int i) { return sTemplateRoots && lua_type(L, i) == LUA_TSTRING && L == fieldState(); }

/// The path begins with the name of a root if there are several.
SceneObject& objectInTemplate(std::string_view path) {
    const auto& roots = *sTemplateRoots;
    const Transform* found = roots.size() == 1 ? roots.front()->transform().find(path) : nullptr;
    const size_t slash = std::min(path.find('/'), path.size());
    for (const SceneObject* root : roots)
        if (!found && root->name == path.substr(0, slash))
            found = root->transform().find(path.substr(std::min(slash + 1, path.size())));
    if (!found) throw FormatError(fmt::format("there is no object at \"{}\"", path));
    return found->object();
}

void applyFields(const ScriptValue& fields, const Class& type, Object& object, const std::vector<SceneObject*>* roots) {
    if (!fields) return;
    struct RootsScope {  // setters can instantiate other templates
        const std::vector<SceneObject*>* outer;
        ~RootsScope() { sTemplateRoots = outer; }
    } const scope{std::exchange(sTemplateRoots, roots)};
    withValueOnStack(fields, [&](lua_State* L) { writeFields(L, -1, type, object); });
}
