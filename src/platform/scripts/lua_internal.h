#pragma once
#include <lua.hpp>

#include <exception>
#include <functional>
#include <string>

#include "platform/class_binding.h"

// Shared by the files that make up the script engine; nobody else needs it.

/// Prepares a state so that values, objects and lists can cross into it.
void initScriptState(lua_State* L);
/// The parts of the above, each from the file that knows such things.
void openObjects(lua_State* L);
void openCollections(lua_State* L);
void openVectors(lua_State* L);
/// Makes every class and enumeration with a table reachable under its name.
void openClasses(lua_State* L);
/// The same for every message of the schemas that defineMessages() named.
void openMessages(lua_State* L);

/// Our userdata are told apart by their size and by a tag, an address that only one file knows.
template <class T>
T* toUserdata(lua_State* L, int i, const void* tag) {
    auto* found = static_cast<T*>(lua_touserdata(L, i));
    return found && lua_rawlen(L, i) == sizeof(T) && found->tag == tag ? found : nullptr;
}
/// Makes one; its metatable lies in the registry under its tag.
template <class T>
void pushUserdata(lua_State* L, T value) {
    const void* const tag = value.tag;
    new (lua_newuserdatauv(L, sizeof(T), 0)) T(std::move(value));
    lua_rawgetp(L, LUA_REGISTRYINDEX, tag);
    lua_setmetatable(L, -2);
}
/// As __gc. Finalisers that scripts write may still reach the thing afterwards: it is none of ours then.
template <class T>
int freeUserdata(lua_State* L) {
    *static_cast<T*>(lua_touserdata(L, 1)) = T{};
    lua_pushnil(L);
    lua_setmetatable(L, 1);
    return 0;
}
/// Scripts never see the metatable on top of the stack: what stands in there trusts its caller.
void hideMetatable(lua_State* L);

// Null when something else stands there.
const char* messageNameAt(lua_State* L, int i);
const VectorType* vectorTypeAt(lua_State* L, int i);
const CollectionType* collectionTypeAt(lua_State* L, int i);
/// A list or a map as a value that outlives its owner.
Value readCollection(lua_State* L, int i);
void pushSharedCollection(lua_State* L, const SharedCollection& thing);

/// Fields and properties by name, for tables that several things share.
bool isField(const Member& member);
void writeField(lua_State* L, int i, const Member& member, const Class& type, Object& object);
void pushField(lua_State* L, const Member& member, const Class& type, Object& object);

/// An engine that only holds values: nothing ever runs in it.
lua_State* fieldState();
/// Lists and maps become tables, everything else is pushed as it is.
void pushDeep(lua_State* L, const Value& value);
/// Runs `act` with `value` on top of the stack: of its own engine for a script's table, else of the one above. What goes
/// wrong in it throws a FormatError.
void withValueOnStack(const Value& value, const std::function<void(lua_State* L)>& act);

/// Stands in every function that follows tables within tables: a script can write one that holds itself.
class DepthGuard {
   public:
    explicit DepthGuard(lua_State* L) {
        if (sDepth == Limit || !lua_checkstack(L, 16)) throw FormatError("nested too deeply");
        ++sDepth;
    }
    ~DepthGuard() { --sDepth; }
    DepthGuard(const DepthGuard&) = delete;
    DepthGuard& operator=(const DepthGuard&) = delete;

   private:
    static constexpr int Limit = 100;
    static inline int sDepth = 0;
};

/// Where a call's arguments begin on the stack, for error lines that count them.
enum FirstArgument { NoArguments = 0, OfFunction = 1, OfMethod = 2 };

/// Pushes the text of an error with the script's line, and the class and member that were used.
void pushError(lua_State* L, const char* owner, const char* member, FirstArgument first, const std::exception& error);

/// As __newindex of a thing that has no such field: raises the error for the name at 2.
int raiseUnknownField(lua_State* L, const char* owner);

/// C++ errors become script errors here and nowhere else, raised after the catch block has ended.
template <class Act>
int translateExceptions(lua_State* L, const char* owner, const char* member, FirstArgument first, Act act) {
    try {
        return act();
    } catch (const std::exception& error) {
        pushError(L, owner, member, first, error);
    }
    return lua_error(L);
}
