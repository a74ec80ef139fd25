#include "platform/scripts/script.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "platform/log.h"
#include "platform/scripts/lua_internal.h"

/// Keeps a value of the script engine from being collected.
struct ScriptValue::RegistryRef {
    std::weak_ptr<lua_State*> engine;  // expires when the engine is closed
    int reference;
    const void* identity;

    ~RegistryRef() {
        if (const auto alive = engine.lock()) luaL_unref(*alive, LUA_REGISTRYINDEX, reference);
    }
    lua_State* push() const {
        const auto alive = engine.lock();
        if (!alive) throw ScriptError("the script engine was closed");
        lua_rawgeti(*alive, LUA_REGISTRYINDEX, reference);
        return *alive;
    }
};

bool operator==(const ScriptValue& a, const ScriptValue& b) {
    if (!a.registryRef() || !b.registryRef()) return a.registryRef() == b.registryRef();
    return a.registryRef()->identity == b.registryRef()->identity;
}

namespace {
struct {
    std::string owner, member, child;
} lastMissing;  // see noteMissingMember() and noteMissingChild()

const char engineKey = 0;  // registry: an EngineHandle

/// Tells script values whether their engine is still open.
struct EngineHandle {
    std::shared_ptr<lua_State*> state;
};

std::shared_ptr<lua_State*>& engineOf(lua_State* L) {
    lua_rawgetp(L, LUA_REGISTRYINDEX, &engineKey);
    auto* handle = static_cast<EngineHandle*>(lua_touserdata(L, -1));
    lua_pop(L, 1);
    return handle->state;
}

/// Removes the error on top of the stack and returns its message in one line. Never calls `tostring`, because a script's
/// metamethod could fail again; an error that is no string gives its type.
std::string popError(lua_State* L) {
    const char* text = lua_tostring(L, -1);
    std::string message = text ? text : fmt::format("an error that is a {}", luaL_typename(L, -1));
    lua_pop(L, 1);
    for (const char* kind : {"method", "field"})
        if (message.ends_with(fmt::format("attempt to call a nil value ({} '{}')", kind, lastMissing.member)))
            message += ": " + lastMissing.owner + " has none of this name";
    if (message.ends_with("attempt to index a nil value") && !lastMissing.child.empty())
        message += "; the last child that was not found is \"" + lastMissing.child + "\"";
    std::erase(message, '\t');
    std::ranges::replace(message, '\n', ' ');
    return message;
}

/// Restores the height of the stack at the end of the scope.
struct StackGuard {
    lua_State* L;
    int top = lua_gettop(L);
    ~StackGuard() { lua_settop(L, top); }
};

void reserveStack(lua_State* L, int values) {
    if (!lua_checkstack(L, values + 8)) throw ScriptError("too many arguments or nested calls");
}

std::string callers;  // see noteCallers()

/// The message handler of outermost calls: notes which lines led to the error. The message names only one, often in a helper.
int noteCallers(lua_State* L) {
    const char* const message = lua_tostring(L, 1);
    callers.clear();
    lua_Debug at;
    for (int level = 1, left = 5; left > 0 && lua_getstack(L, level, &at); ++level) {
        lua_getinfo(L, "Sl", &at);
        if (at.currentline < 0 || !std::strstr(at.short_src, ".lua")) continue;  // C++ code, or what it runs to load a script
        const std::string line = fmt::format("{}:{}", at.short_src, at.currentline);
        if (message && std::strstr(message, (line + ":").c_str())) continue;
        callers += (callers.empty() ? "; called from " : ", ") + line;
        --left;
    }
    return 1;
}

/// Calls the function below its `count` arguments on top of the stack. All scripts run through this. Throws a ScriptError.
void runProtected(lua_State* L, int count, int results) {
    // Lua limits nested calls only within one coroutine, and each event that a script raises begins anew. So this limits the
    // stack, of which the system provides 8 MB.
    constexpr uintptr_t MaxStackUse = 4 << 20;
    static uintptr_t outermost = 0;
    const auto here = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
    outermost = std::max(outermost, here);
    if (outermost - here > MaxStackUse) throw ScriptError("nested too deeply");
    forgetMoves();
    lua_Debug caller;
    if (lua_getstack(L, 0, &caller)) {  // a script waits for this call: the outermost call adds the callers to the error
        if (lua_pcall(L, count, results, 0) != LUA_OK) throw ScriptError(popError(L));
        return;
    }
    const int handler = lua_gettop(L) - count;
    lua_pushcfunction(L, noteCallers);
    lua_insert(L, handler);
    const int status = lua_pcall(L, count, results, handler);
    lua_remove(L, handler);
    if (status != LUA_OK) throw ScriptError(popError(L) + std::exchange(callers, {}));
}

/// Calls the function on top of the stack and returns all its results.
Args call(lua_State* L, const Args& arguments) {
    const int top = lua_gettop(L), count = static_cast<int>(arguments.size());
    reserveStack(L, count);
    for (const Value& argument : arguments) pushValue(L, argument);
    runProtected(L, count, LUA_MULTRET);
    Args results;
    for (int i = top; i <= lua_gettop(L); ++i) results.push_back(readValue(L, i));
    return results;
}

int print(lua_State* L) {
    std::string line;
    for (int i = 1, count = lua_gettop(L); i <= count; ++i) {
        size_t size = 0;
        const char* text = luaL_tolstring(L, i, &size);
        if (i > 1) line += '\t';
        line.append(text, size);
        lua_pop(L, 1);
    }
    logInfo(line);
    line += '\n';
    std::fwrite(line.data(), 1, line.size(), stdout);
    std::fflush(stdout);
    return 0;
}

/// The global function `IsNull`: true for nil and destroyed objects.
int isNull(lua_State* L) {
    const Proxy* proxy = toProxy(L, 1);
    lua_pushboolean(L, lua_isnoneornil(L, 1) || (proxy && !proxy->object));
    return 1;
}

/// Replaces Lua's `load`. Calls the original, its upvalue, but accepts only text: binary chunks can corrupt memory.
int load(lua_State* L) {
    lua_settop(L, std::max(lua_gettop(L), 3));  // keeps a fourth argument, which counts even if it is nil
    lua_pushstring(L, "t");
    lua_replace(L, 3);
    lua_pushvalue(L, lua_upvalueindex(1));
    lua_insert(L, 1);
    lua_call(L, lua_gettop(L) - 1, LUA_MULTRET);
    return lua_gettop(L);
}

/// Replaces Lua's `setmetatable`. Calls the original, its upvalue, but refuses finalisers: they would run in the middle of C++
/// functions, whenever one of these creates a value for a script.
int setMetatable(lua_State* L) {
    if (lua_istable(L, 2)) {
        lua_pushliteral(L, "__gc");
        if (lua_rawget(L, 2) != LUA_TNIL) return luaL_error(L, "scripts cannot have finalisers (__gc)");
        lua_pop(L, 1);
    }
    lua_pushvalue(L, lua_upvalueindex(1));
    lua_insert(L, 1);
    lua_call(L, lua_gettop(L) - 1, 1);
    return 1;
}

/// The searcher that `require` uses. Upvalue: the engine's Loader.
int findModule(lua_State* L) {
    const auto& loader = *static_cast<const ScriptEngine::Loader*>(lua_touserdata(L, lua_upvalueindex(1)));
    std::string failure;
    try {
        const std::string name = luaL_checkstring(L, 1);
        if (const auto module = loader ? loader(name) : std::nullopt) {
            if (luaL_loadbufferx(L, module->source.data(), module->source.size(), ("@" + module->file).c_str(), "t") ==
                LUA_OK) {
                lua_pushstring(L, module->file.c_str());
                return 2;
            }
            failure = popError(L);
        } else {
            lua_pushfstring(L, "no script of this name");
            return 1;
        }
    } catch (const std::exception& error) {
        failure = error.what();
    }
    lua_pushlstring(L, failure.data(), failure.size());
    return lua_error(L);
}

void openLibraries(lua_State* L) {
    for (const auto& [name, open] : std::initializer_list<std::pair<const char*, lua_CFunction>>{
             {LUA_GNAME, luaopen_base},
             {LUA_LOADLIBNAME, luaopen_package},
             {LUA_COLIBNAME, luaopen_coroutine},
             {LUA_TABLIBNAME, luaopen_table},
             {LUA_STRLIBNAME, luaopen_string},
             {LUA_MATHLIBNAME, luaopen_math},
             {LUA_UTF8LIBNAME, luaopen_utf8},
             {LUA_OSLIBNAME, luaopen_os},
             {LUA_DBLIBNAME, luaopen_debug}}) {
        luaL_requiref(L, name, open, 1);
        lua_pop(L, 1);
    }
    // No direct access to files, processes and native code: classes with a binding offer what scripts need of them.
    luaL_dostring(L,
                  "os = {time = os.time, date = os.date, clock = os.clock, difftime = os.difftime}\n"
                  "debug = {traceback = debug.traceback, getinfo = debug.getinfo}\n"
                  "dofile, loadfile, package.loadlib, package.searchpath = nil\n"
                  "package.cpath, package.path = '', ''\n"
                  "package.searchers = {package.searchers[1]}\n"
                  "package.loaded.os, package.loaded.debug = os, debug");
    lua_register(L, "print", print);
    for (const auto& [name, replacement] : {std::pair{"load", &load}, {"setmetatable", &setMetatable}}) {
        lua_getglobal(L, name);
        lua_pushcclosure(L, replacement, 1);
        lua_setglobal(L, name);
    }
    lua_register(L, "IsNull", isNull);
}
}  // namespace

void noteMissingMember(const std::string& owner, const char* name) {
    lastMissing.owner = owner;
    lastMissing.member = name;
}
void noteMissingChild(std::string_view name) { lastMissing.child = name; }

void initScriptState(lua_State* L) {
    lua_newtable(L);  // metatable: destroys the EngineHandle with the state
    lua_pushcfunction(L, [](lua_State* closing) {
        static_cast<EngineHandle*>(lua_touserdata(closing, 1))->~EngineHandle();
        return 0;
    });
    lua_setfield(L, -2, "__gc");
    new (lua_newuserdatauv(L, sizeof(EngineHandle), 0)) EngineHandle{std::make_shared<lua_State*>(L)};
    lua_insert(L, -2);
    lua_setmetatable(L, -2);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &engineKey);
    openObjects(L);
    openCollections(L);
    openVectors(L);
}

ScriptEngine::ScriptEngine(Loader loader) : mState(luaL_newstate()), mLoader(std::move(loader)) {
    initScriptState(mState);
    openLibraries(mState);
    openMessages(mState);
    openClasses(mState);
    lua_getglobal(mState, "package");
    lua_getfield(mState, -1, "searchers");
    lua_pushlightuserdata(mState, &mLoader);
    lua_pushcclosure(mState, findModule, 1);
    lua_rawseti(mState, -2, 2);
    lua_settop(mState, 0);
}

ScriptEngine::~ScriptEngine() {
    engineOf(mState).reset();  // script values that outlive the engine notice it
    lua_close(mState);
}

void checkScript(const std::string& source, const std::string& file) {
    const std::unique_ptr<lua_State, decltype(&lua_close)> state(luaL_newstate(), &lua_close);
    if (luaL_loadbufferx(state.get(), source.data(), source.size(), ("@" + file).c_str(), "t") != LUA_OK)
        throw ScriptError(popError(state.get()));
}

Args ScriptEngine::run(const std::string& source, const std::string& file, const Args& arguments) {
    lua_State* L = mState;
    const StackGuard guard{L};
    if (luaL_loadbufferx(L, source.data(), source.size(), ("@" + file).c_str(), "t") != LUA_OK)
        throw ScriptError(popError(L));
    return call(L, arguments);
}

Value ScriptEngine::global(std::string_view path) {
    const StackGuard guard{mState};
    lua_pushcfunction(mState, [](lua_State* call) {  // a protected call, because metatables of classes call functions
        std::string_view rest = lua_tostring(call, 1);
        lua_pushglobaltable(call);
        while (!rest.empty()) {
            if (!lua_istable(call, -1)) return 0;
            const size_t dot = std::min(rest.find('.'), rest.size());
            lua_pushlstring(call, rest.data(), dot);
            lua_gettable(call, -2);
            rest.remove_prefix(std::min(dot + 1, rest.size()));
        }
        return 1;
    });
    lua_pushlstring(mState, path.data(), path.size());
    runProtected(mState, 1, 1);
    return readValue(mState, -1);
}

ScriptValue ScriptEngine::newTable() {
    const StackGuard guard{mState};
    lua_newtable(mState);
    return Converter<ScriptValue>::get(mState, -1);
}

void ScriptEngine::collectGarbageStep() { lua_gc(mState, LUA_GCSTEP, 0); }

ScriptValue Converter<ScriptValue>::get(lua_State* L, int i) {
    if (!fits(L, i)) throwArgumentError(L, i, "table or function");
    return referenceTo(L, i);
}

ScriptValue referenceTo(lua_State* L, int i) {
    if (lua_isnoneornil(L, i)) return {};
    auto registryRef = std::make_shared<ScriptValue::RegistryRef>();
    registryRef->engine = engineOf(L);
    registryRef->identity = lua_topointer(L, i);
    lua_pushvalue(L, i);
    registryRef->reference = luaL_ref(L, LUA_REGISTRYINDEX);
    return ScriptValue(std::move(registryRef));
}

void Converter<ScriptValue>::push(lua_State* L, const ScriptValue& v) {
    if (!v) return lua_pushnil(L);
    lua_State* const from = v.registryRef()->push();
    if (from == L) return;
    // Coroutines of one engine have different states, but the same registry.
    if (lua_topointer(from, LUA_REGISTRYINDEX) != lua_topointer(L, LUA_REGISTRYINDEX)) {
        lua_pop(from, 1);
        throw ScriptError("the value belongs to another script engine");
    }
    lua_xmove(from, L, 1);
}

static int luaTypeOf(const ScriptValue& value) {
    if (!value) return LUA_TNIL;
    lua_State* L = value.registryRef()->push();
    const int type = lua_type(L, -1);
    lua_pop(L, 1);
    return type;
}
bool isTable(const ScriptValue& value) { return luaTypeOf(value) == LUA_TTABLE; }
bool isFunction(const ScriptValue& value) { return luaTypeOf(value) == LUA_TFUNCTION; }

void callScript(const ScriptValue& function, int count, const std::function<void(lua_State*)>& pushArguments,
                const std::function<void(lua_State*)>& readResult) {
    if (!function) throw ScriptError("no function to call");
    const auto engine = function.registryRef()->engine.lock();
    if (!engine) throw ScriptError("the script engine was closed");
    lua_State* L = *engine;
    const StackGuard guard{L};
    reserveStack(L, count);
    function.registryRef()->push();
    pushArguments(L);
    runProtected(L, count, readResult ? 1 : 0);
    if (readResult) readResult(L);
}

Args callFunction(const ScriptValue& function, const Args& arguments) {
    if (!function) throw ScriptError("no function to call");
    lua_State* L = function.registryRef()->push();
    const StackGuard guard{L, lua_gettop(L) - 1};
    return call(L, arguments);
}

void callMethod(const ScriptValue& table, const char* name) {
    if (!table) throw NullReference("no script object");
    lua_State* L = table.registryRef()->push();
    const StackGuard guard{L, lua_gettop(L) - 1};
    lua_pushcfunction(L, [](lua_State* call) {  // the look-up is protected, too, because it can run a script
        lua_pushvalue(call, 2);
        if (lua_gettable(call, 1) != LUA_TFUNCTION) return luaL_error(call, "no such function %s", lua_tostring(call, 2));
        lua_replace(call, 2);
        lua_insert(call, 1);
        lua_call(call, 1, 0);
        return 0;
    });
    lua_insert(L, -2);
    lua_pushstring(L, name);
    runProtected(L, 2, 0);
}

/// The function that asCoroutine() returns. Upvalue: the thread, with the function on its stack until it starts.
static int resumeCoroutine(lua_State* L) {
    lua_State* thread = lua_tothread(L, lua_upvalueindex(1));
    if (lua_status(thread) != LUA_YIELD && lua_gettop(thread) == 0) return 0;
    int count = 0;
    const int status = lua_resume(thread, L, 0, &count);
    if (status == LUA_OK) return lua_settop(thread, 0), 0;
    if (status != LUA_YIELD) {
        lua_xmove(thread, L, 1);
        lua_settop(thread, 0);
        return lua_error(L);
    }
    if (count == 0) return lua_pushinteger(L, 0), 1;
    luaL_checkstack(L, count, "a coroutine yielded too many values");
    lua_xmove(thread, L, count);
    return count;
}

ScriptValue asCoroutine(const ScriptValue& function) {
    if (!isFunction(function)) throw ScriptError("no function to call");
    lua_State* L = function.registryRef()->push();
    const StackGuard guard{L, lua_gettop(L) - 1};
    lua_State* thread = lua_newthread(L);
    lua_pushvalue(L, -2);
    lua_xmove(L, thread, 1);
    lua_pushcclosure(L, resumeCoroutine, 1);
    return Converter<ScriptValue>::get(L, -1);
}

void withValueOnStack(const Value& value, const std::function<void(lua_State*)>& action) {
    lua_State* L = fieldState();
    if (const auto* script = std::get_if<ScriptValue>(&value.data)) {
        const auto engine = script->registryRef()->engine.lock();
        if (!engine) throw ScriptError("the script engine was closed");
        L = *engine;
    }
    const StackGuard guard{L};
    reserveStack(L, 2);
    lua_pushcfunction(L, [](lua_State* call) {
        std::string message;
        try {
            pushDeep(call, *static_cast<const Value*>(lua_touserdata(call, 2)));
            (*static_cast<const std::function<void(lua_State*)>*>(lua_touserdata(call, 1)))(call);
            return 0;
        } catch (const std::exception& error) {
            message = error.what();
        }
        lua_pushlstring(call, message.data(), message.size());
        return lua_error(call);
    });
    lua_pushlightuserdata(L, const_cast<std::function<void(lua_State*)>*>(&action));
    lua_pushlightuserdata(L, const_cast<Value*>(&value));
    if (lua_pcall(L, 2, 0, 0) != LUA_OK) throw FormatError(popError(L));
}

Value getField(const ScriptValue& table, const Value& key) {
    if (!table) return {};
    lua_State* L = table.registryRef()->push();
    const StackGuard guard{L, lua_gettop(L) - 1};
    if (!lua_istable(L, -1)) return {};
    pushValue(L, key);
    lua_rawget(L, -2);
    return readValue(L, -1);
}

void setField(const ScriptValue& table, const Value& key, const Value& value) {
    if (!table) throw NullReference("no script table");
    lua_State* L = table.registryRef()->push();
    const StackGuard guard{L, lua_gettop(L) - 1};
    if (!lua_istable(L, -1)) throw ArgumentError(std::string("table expected, got ") + luaL_typename(L, -1));
    pushValue(L, key);
    pushValue(L, value);
    lua_rawset(L, -3);
}

Args itemsOf(const Value& list) {
    if (const auto* native = std::get_if<Value::List>(&list.data)) return **native;
    Args items;
    withValueOnStack(list, [&](lua_State* L) { items = readArgs(L, -1); });
    return items;
}
