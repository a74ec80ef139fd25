#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "platform/value.h"

struct lua_State;

/// The script engine: runs text chunks, finds modules through one loader and reaches every class with a table. Errors
/// come out as ScriptError and name the module's file as its author knows it. Main thread only.
class ScriptEngine {
   public:
    struct Module {
        std::string source;
        std::string file;  ///< for error messages: "logic/main.lua"
    };
    /// Finds a module by the name that `require` was given; nothing means "not mine".
    using Loader = std::function<std::optional<Module>(const std::string& name)>;

    explicit ScriptEngine(Loader loader = {});
    ~ScriptEngine();
    ScriptEngine(const ScriptEngine&) = delete;
    ScriptEngine& operator=(const ScriptEngine&) = delete;

    /// Runs a chunk, which finds `arguments` in `...`, and gives its results.
    Args run(const std::string& source, const std::string& file, const Args& arguments = {});
    /// Hears of each error that no script caught. The call that failed has ended by then, but not what called it.
    static inline std::function<void(const std::string& error)> onError;
    /// What a dotted path names from the global table on, "main.new"; null without it.
    Value global(std::string_view path);
    ScriptValue newTable();
    /// Frees some of what the scripts dropped.
    void collectGarbageStep();
    lua_State* state() const { return mState; }

   private:
    lua_State* mState;
    Loader mLoader;
};

bool isTable(const ScriptValue& value);
bool isFunction(const ScriptValue& value);
/// Calls a script function and gives all its results.
Args callFunction(const ScriptValue& function, const Args& arguments);
/// Calls the function of this name in `table` with the table as the only argument; without one it throws "no such
/// function " and the name.
void callMethod(const ScriptValue& table, const char* name);
/// A function whose calls run `function` as a coroutine: each gives what it yielded, at least a 0, and nothing once it
/// has ended.
ScriptValue asCoroutine(const ScriptValue& function);
Value getField(const ScriptValue& table, const Value& key);
void setField(const ScriptValue& table, const Value& key, const Value& value);
/// The items of a sequence that a script wrote, or of a list that it was given.
Args itemsOf(const Value& list);

/// A script's own tables as lists and maps of the program, as deep as they go.
Value toNativeValue(const Value& value);

/// Remembers what a script looked for and did not find, for the error that may follow from it: a member of a class, or a
/// child of a component.
void noteMissingMember(const std::string& owner, const char* name);
void noteMissingChild(std::string_view name);

/// Throws a ScriptError that names file and line where a text is no script.
void checkScript(const std::string& source, const std::string& file);
