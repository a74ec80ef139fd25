#pragma once
#include <lua.hpp>

#include <exception>
#include <functional>
#include <string>

#include "platform/class_table.h"

// Shared by the files that make up the script engine; nobody else needs it.

/// Prepares a state so that values, objects and lists can cross into it.
void initScriptState(lua_State* L);
/// Makes lists, vectors and object proxies possible.
void openValues(lua_State* L);
/// Makes every class and enumeration with a table reachable under its name.
void openClasses(lua_State* L);
/// The same for every message of the schemas that defineMessages() named.
void openMessages(lua_State* L);
bool isMessage(lua_State* L, int i);
/// Scripts never see the metatable on top of the stack: what stands in there trusts its caller.
void hideMetatable(lua_State* L);

/// Fields and properties by name, for tables that several things share.
bool isField(const Member& member);
void writeField(lua_State* L, int i, const Member& member, const Class& type, Object& object);
void pushField(lua_State* L, const Member& member, const Class& type, Object& object);

/// An engine that only holds values: nothing ever runs in it.
lua_State* fieldEngine();
/// Lists and maps become tables, everything else is pushed as it is.
void pushTree(lua_State* L, const Value& value);
/// Runs `act` with `value` on top of the stack: of its own engine for a script's table, else of the one above. What goes
/// wrong in it throws a FormatError.
void useValue(const Value& value, const std::function<void(lua_State* L)>& act);

/// Where a call's arguments begin on the stack, for error lines that count them.
enum FirstArgument { NoArguments = 0, OfFunction = 1, OfMethod = 2 };

/// C++ errors become script errors here and nowhere else, raised after the catch block has ended.
template <class Act>
int shielded(lua_State* L, const char* owner, const char* member, FirstArgument first, Act act) {
    std::string message;
    try {
        return act();
    } catch (const ScriptArgumentError& error) {
        const int number = first == NoArguments ? 0 : error.index - first + 1;
        message = number > 0 ? "argument " + std::to_string(number) + ": " + error.what() : error.what();
    } catch (const std::exception& error) {
        message = error.what();
    }
    luaL_where(L, 1);
    lua_pushfstring(L, "%s.%s: %s", owner, member, message.c_str());
    lua_concat(L, 2);
    return lua_error(L);
}
