#pragma once
#include <lua.hpp>

#include <exception>
#include <functional>

#include "platform/class_binding.h"

// Internals of the script engine. Besides its own files, only `platform/ui` includes this, to set fields of UI elements.

/// Prepares a Lua state so that values, objects and collections can be pushed to it.
void initScriptState(lua_State* L);
/// Create the metatables of objects, collections and vectors, as parts of the above.
void openObjects(lua_State* L);
void openCollections(lua_State* L);
void openVectors(lua_State* L);
/// Creates the script tables of all classes and enumerations with a binding.
void openClasses(lua_State* L);
/// Creates the script tables of all messages in the registered schema files.
void openMessages(lua_State* L);

/// Returns the userdata at `i` if it is a T, otherwise null. Each type has its size and a tag, the address of a
/// variable that only the type's own file knows.
template <class T>
T* toUserdata(lua_State* L, int i, const void* tag) {
    auto* found = static_cast<T*>(lua_touserdata(L, i));
    return found && lua_rawlen(L, i) == sizeof(T) && found->tag == tag ? found : nullptr;
}
/// Pushes a new userdata. Its metatable is in the registry under its tag.
template <class T>
void pushUserdata(lua_State* L, T value) {
    const void* const tag = value.tag;
    new (lua_newuserdatauv(L, sizeof(T), 0)) T(std::move(value));
    lua_rawgetp(L, LUA_REGISTRYINDEX, tag);
    lua_setmetatable(L, -2);
}
/// The __gc function of userdata. Scripts can still get the userdata, for example from a table with weak keys, so it becomes a
/// value without a type.
template <class T>
int freeUserdata(lua_State* L) {
    auto* value = static_cast<T*>(lua_touserdata(L, 1));
    lua_pushnil(L);
    lua_setmetatable(L, 1);
    *value = T{};
    return 0;
}
/// Hides the metatable on top of the stack from scripts: its functions trust their arguments.
void hideMetatable(lua_State* L);

/// Returns a reference to a value of any type, for `withValueOnStack`. All other functions expect a table or a function.
ScriptValue referenceTo(lua_State* L, int i);

// These return null if there is another value at `i`.
const char* messageNameAt(lua_State* L, int i);
const VectorType* vectorTypeAt(lua_State* L, int i);
const CollectionType* collectionTypeAt(lua_State* L, int i);
/// Returns the list or map at `i` as a value that can outlive its owner.
Value readCollection(lua_State* L, int i);
/// Call this before each call of a script, see `isFirstMove`.
void forgetMoves();
void pushSharedCollection(lua_State* L, const SharedCollection& collection);

/// True for fields and properties of an object. The functions below read and write both; they throw a FormatError.
bool isField(const Member& member);
void writeField(lua_State* L, int i, const Member& member, const Class& type, Object& object);
void pushField(lua_State* L, const Member& member, const Class& type, Object& object);

/// A Lua state that only holds values, such as prepared fields. It never runs scripts.
lua_State* fieldState();
/// Pushes lists and maps as tables, at any depth, and other values like `pushValue`.
void pushDeep(lua_State* L, const Value& value);
/// Calls `action` with `value` on top of the stack: in its own engine if it is a script value, otherwise in
/// `fieldState()`. Throws a FormatError if `action` throws.
void withValueOnStack(const Value& value, const std::function<void(lua_State* L)>& action);

/// Limits the depth of recursion. Create one in every function that follows tables inside tables: a script's table can
/// contain itself.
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

/// The stack index of a call's first argument. Error messages use it to number the arguments.
enum FirstArgument { NoArguments = 0, OfFunction = 1, OfMethod = 2 };

/// Pushes an error message that names the script's line, the class and the member.
void pushError(lua_State* L, const char* owner, const char* member, FirstArgument first, const std::exception& error);

/// The __newindex function for unknown fields. Raises an error with the name at stack index 2.
int raiseUnknownField(lua_State* L, const char* owner);

/// Calls `action` and turns its exceptions into script errors. They are raised after the catch block, because lua_error
/// does not return.
template <class Action>
int translateExceptions(lua_State* L, const char* owner, const char* member, FirstArgument first, Action action) {
    try {
        return action();
    } catch (const std::exception& error) {
        pushError(L, owner, member, first, error);
    }
    return lua_error(L);
}
