#pragma once
#include <optional>
#include <string>

#include "platform/scene/object.h"
#include "platform/value.h"

namespace Lua {
/// Helpers for scripts, and for C++ code that calls script functions.
struct LuaUtil : Object {
    static inline std::string luaExt = ".xxx";  ///< extension of the script files

    /// Calls func(t, {args}), or func(args...) if `t` is null.
    static void callFuncForVoid(const ScriptValue& func, const ScriptValue& t, std::optional<Args> args = {});
    /// Calls func(t, {args}) and returns the first result if it is a table. If both `t` and `args` are missing, calls func()
    /// and returns null.
    static ScriptValue callFuncForTable(const ScriptValue& func, const ScriptValue& t, std::optional<Args> args);
    static ScriptValue CreateLuaTable();
    /// The account name of the last sign-in, kept across restarts. Stored with the secrets, because the name alone is
    /// enough to sign in.
    static std::string KeptAccount();
    static void KeepAccount(const std::string& account);
    static Vec3 GetMousePos();  ///< in the world, from the view of the main camera
};
}  // namespace Lua
