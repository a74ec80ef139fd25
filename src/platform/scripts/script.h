#pragma once
#include <functional>
#include <optional>
#include <string>

#include "platform/value.h"

struct lua_State;

/// Runs Lua scripts. They load modules through one loader, and can use every class with a binding, but no files or
/// processes. Errors are thrown as ScriptErrors, which name the file and line of the script. Main thread only.
class ScriptEngine {
   public:
    struct Module {
        std::string source;
        std::string file;  ///< for error messages: "logic/main.lua"
    };
    /// Returns the module that a script requires, or nothing if there is none of this name.
    using Loader = std::function<std::optional<Module>(const std::string& name)>;

    explicit ScriptEngine(Loader loader = {});
    ~ScriptEngine();
    ScriptEngine(const ScriptEngine&) = delete;
    ScriptEngine& operator=(const ScriptEngine&) = delete;

    /// Runs a script and returns its results. The script finds `arguments` in `...`.
    Args run(const std::string& source, const std::string& file, const Args& arguments = {});
    /// Called with each script error that C++ code has caught. The code that called the failed script is still running.
    static inline std::function<void(const std::string& error)> onError;
    /// Returns the global value at a path such as "main.new", or null.
    Value global(std::string_view path);
    ScriptValue newTable();
    /// Runs one step of the garbage collection.
    void collectGarbageStep();
    lua_State* state() const { return mState; }

   private:
    lua_State* mState;
    Loader mLoader;
};

bool isTable(const ScriptValue& value);
bool isFunction(const ScriptValue& value);
/// Calls a script function and returns all its results.
Args callFunction(const ScriptValue& function, const Args& arguments);
/// Calls the function `name` of a table with the table as its only argument. Throws a ScriptError "no such function
/// NAME" if there is none.
void callMethod(const ScriptValue& table, const char* name);
/// Returns a function that runs `function` as a coroutine: each call returns what it yielded, or 0 if that is nothing,
/// and no value after its end.
ScriptValue asCoroutine(const ScriptValue& function);
/// Read and write a field, without metamethods. A missing field or table reads as null; writing needs a table.
Value getField(const ScriptValue& table, const Value& key);
void setField(const ScriptValue& table, const Value& key, const Value& value);
/// Returns the items of a list, or of a sequence from a script.
Args itemsOf(const Value& list);

/// Converts a script's table and the tables in it. One with string keys becomes a map, others become lists.
Value toNativeValue(const Value& value);

/// Remember the last member of a class or child of a component that a script looked up in vain. If the script then
/// fails because of nil, the error message names it.
void noteMissingMember(const std::string& owner, const char* name);
void noteMissingChild(std::string_view name);

/// Throws a ScriptError with file and line if the text is not a valid script.
void checkScript(const std::string& source, const std::string& file);
