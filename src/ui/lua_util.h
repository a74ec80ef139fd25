#pragma once
#include <optional>
#include <string>

#include "platform/scene/object.h"
#include "platform/value.h"

namespace Lua {
/// What scripts find handy, and how code calls their functions.
struct LuaUtil : Object {
    static inline std::string luaExt = ".xxx";  ///< how the scripts' files end

    /// With a table: calls func(t, args), the arguments as one list. Without one each is an argument of its own.
    static void callFuncForVoid(const ScriptValue& func, const ScriptValue& t, std::optional<Args> args = {});
    /// Calls func(t, args), where each may be missing, and gives its first result if that is a table.
    static ScriptValue callFuncForTable(const ScriptValue& func, const ScriptValue& t, std::optional<Args> args);
    static ScriptValue CreateLuaTable();
    /// Whom the player signed in as last, also after a restart. As who knows the name is that player, it lies with the secrets.
    static std::string KeptAccount();
    static void KeepAccount(const std::string& account);
    static Vec3 GetMousePos();  ///< where the pointer is in the world, as the main camera sees it
};
}  // namespace Lua
