#pragma once

struct lua_State;

/// Prepares a state so that values, objects and lists can cross into it.
void initScriptState(lua_State* L);
/// Makes every class and enumeration with a table reachable under its name.
void openClasses(lua_State* L);
