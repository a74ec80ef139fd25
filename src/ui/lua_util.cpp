/*
 * Offers helpers to scripts and to the C++ code that calls them. The two call functions share a
 * convention: if there is a table, the script function receives it first and the arguments second,
 * packed in one list. The bindings add overloads that copy C++ containers into script tables by
 * way of `CopiedTable`.
 */
#include "ui/lua_util.h"

#include "platform/class_binding.h"
#include "platform/files/storage.h"
#include "platform/ui/ui.h"
#include "platform/system/device.h"
#include "platform/scene/renderables.h"
#include "platform/scripts/script.h"
#include "ui/lua_machine.h"

namespace Lua {
// Missing arguments become nil, which a script can tell from an empty list.
static Value asList(std::optional<Args> args) {
    return args ? Value(std::make_shared<Args>(std::move(*args))) : Value();
}

// For the arguments 1 and 2 this calls `func(t, {1, 2})` with a table and `func(1, 2)` without
// one.
void LuaUtil::callFuncForVoid(const ScriptValue& func, const ScriptValue& t, std::optional<Args> args) {
    if (t)
        callFunction(func, {t, asList(std::move(args))});
    else
        callFunction(func, args ? *args : Args());
}

// Unlike in `callFuncForVoid`, arguments stay packed without a table: a single 5 gives `func(nil,
// {5})`. With neither table nor arguments, the results are ignored and null is returned.
ScriptValue LuaUtil::callFuncForTable(const ScriptValue& func, const ScriptValue& t, std::optional<Args> args) {
    if (!t && !args) {
        callFunction(func, {});
        return {};
    }
    const Args results = callFunction(func, {t, asList(std::move(args))});
    // Only the first result counts. A `ScriptValue` need not be a table, hence the second check
    // below.
    const auto* table = results.empty() ? nullptr : std::get_if<ScriptValue>(&results[0].data);
    return table && isTable(*table) ? *table : ScriptValue();
}

ScriptValue LuaUtil::CreateLuaTable() { return LuaMachine::GetInstance().engine().newTable(); }

std::string LuaUtil::KeptAccount() { return protectedSettings().text("account"); }

void LuaUtil::KeepAccount(const std::string& account) {
    // An unchanged value causes no write to storage.
    if (account == KeptAccount()) return;
    protectedSettings().set("account", account);
    protectedSettings().save();
}

Vec3 LuaUtil::GetMousePos() {
    const Camera* camera = Camera::main();
    if (!camera) throw NullReference("no camera is active");
    return camera->screenToWorld({device().pointerX, device().pointerY, 0});
}
}  // namespace Lua

/// An argument type: a C++ list or map that a script passes, copied into a new Lua table.
struct CopiedTable {
    ScriptValue table;
};
template <>
struct Converter<CopiedTable> {
    // Accepts only userdata, so a plain Lua table does not match the overloads that take a
    // `CopiedTable`.
    static bool fits(lua_State* L, int i) { return lua_isuserdata(L, i); }
    static CopiedTable get(lua_State* L, int i) {
        pushAsTable(L, i);
        // The new table is on top of the stack. It must be referenced before the pop, which
        // restores the stack for the arguments still to be read.
        CopiedTable copy{Converter<ScriptValue>::get(L, -1)};
        lua_pop(L, 1);
        return copy;
    }
};

// The two `CreateLuaTable` entries are told apart by their arguments: none gives an empty table, a
// container gives a copy.
static ClassBinding<Lua::LuaUtil> luaUtil("Lua.LuaUtil", {
    {"luaExt", &Lua::LuaUtil::luaExt},
    {"collectMem", +[] {}},  // no effect, kept for scripts: `LuaMachine` collects garbage
    {"callFuncForTable", &Lua::LuaUtil::callFuncForTable},
    {"CreateLuaTable", &Lua::LuaUtil::CreateLuaTable},
    {"CreateLuaTable", +[](CopiedTable copy) { return copy.table; }},
    {"toLuaTable", +[](CopiedTable copy) { return copy.table; }},
    {"KeptAccount", &Lua::LuaUtil::KeptAccount},
    {"KeepAccount", &Lua::LuaUtil::KeepAccount},
    {"GetMousePos", &Lua::LuaUtil::GetMousePos},
    {"CreateTreeNote", +[](bool hasChild) { return makeRecord<ui::TreeNode>(hasChild, ""); }},
    {"CreateTreeNote", +[](bool hasChild, std::string url) { return makeRecord<ui::TreeNode>(hasChild, url); }},
});
