/*
 * Measures the frame loop, events and the script binding, mostly next to a simpler baseline that
 * does comparable work. The functions prepare their objects first and pass secondsPerCall a lambda
 * with the part to be timed, so what the lambda refers to has to outlive that call. The script
 * benchmarks time loops of 1,000 steps and divide the result, which keeps the cost of entering the
 * engine small. The table at the end hands the functions to the runner.
 */
#include "benchmark.h"
#include "foundation/listeners.h"
#include "platform/class_binding.h"
#include "platform/coroutine.h"
#include "platform/loop.h"
#include "platform/scripts/script.h"

namespace {
constexpr int Count = 10'000;

// ------------------------------------------------------------------ frame loop

struct Counter : Component {
    int count = 0;
    void update() override { ++count; }
};
struct PlainCounter {
    int count = 0;
    virtual ~PlainCounter() = default;
    virtual void update() { ++count; }
};
struct OtherCounter : PlainCounter {  // a second class, so that the compiler cannot devirtualise the calls
    void update() override { --count; }
};

double updates() {
    Loop loop;
    for (int i = 0; i < Count; ++i) SceneObject::create().add<Counter>();
    // One frame passes before the measurement, so that work done only for new components is not
    // timed.
    loop.runFrame(0);
    return secondsPerCall([&] { loop.runFrame(0); });
}
double virtualCalls() {
    std::vector<std::unique_ptr<PlainCounter>> all;
    for (int i = 0; i < Count; ++i) all.push_back(std::make_unique<PlainCounter>());
    // The extra object adds one call to 10,000, which does not matter for the result.
    all.push_back(std::make_unique<OtherCounter>());
    return secondsPerCall([&] {
        for (const auto& counter : all) counter->update();
    });
}

struct WaitingHost : Component {
    // At 0.02 s per frame this wait would take 50 billion frames, so no coroutine wakes during the
    // measurement and only the waiting is timed.
    Coroutine sleep() { co_yield Seconds(1e9f); }
};
double waitingCoroutines() {
    Loop loop;
    auto& host = SceneObject::create().add<WaitingHost>();
    for (int i = 0; i < Count; ++i) startCoroutine(host, host.sleep());
    return secondsPerCall([&] { loop.runFrame(0.02f); });
}

// ------------------------------------------------------------------ events

constexpr int ListenerCount = 10;
double event() {
    std::vector<std::unique_ptr<PlainCounter>> counters;
    // The receivers are kept here because the listeners are registered with plain pointers to
    // them.
    std::vector<std::unique_ptr<Object>> receivers;
    Listeners<const Args&> listeners;
    for (int i = 0; i < ListenerCount; ++i) {
        counters.push_back(std::make_unique<PlainCounter>());
        receivers.push_back(std::make_unique<Object>());
        // The captured pointer stays valid while the vector grows, because each counter has its
        // own allocation.
        listeners.add(receivers.back().get(), [counter = counters.back().get()](const Args&) { ++counter->count; });
    }
    const Args args;
    return secondsPerCall([&] { listeners.call(args); });
}
double functions() {
    std::vector<std::unique_ptr<PlainCounter>> counters;
    std::vector<std::function<void(const Args&)>> functions;
    for (int i = 0; i < ListenerCount; ++i) {
        counters.push_back(std::make_unique<PlainCounter>());
        functions.emplace_back([counter = counters.back().get()](const Args&) { ++counter->count; });
    }
    const Args args;
    return secondsPerCall([&] {
        for (const auto& function : functions) function(args);
    });
}

// ------------------------------------------------------------------ scripts

struct TestObject : Object {
    int32_t coins = 1;
    int32_t Add(int32_t more) { return coins += more; }
};
ClassBinding<TestObject> testObject("BenchObject", {{"coins", &TestObject::coins}, {"Add", &TestObject::Add}});

/// Returns the time of one step. Runs 1,000 steps in each call, so that entering the script engine does not count.
double secondsPerStep(ScriptEngine& script, const char* step) {
    // The chunk takes the object as its argument and returns a function that keeps it as the
    // upvalue `p`. A step may use `p` and the loop variable `i`, as "p.coins = i" does.
    const Value loop = script.run(std::string("local p = ... return function() for i = 1, 1000 do ") + step + " end end",
                                  "bench", {std::make_shared<TestObject>()})[0];
    // A call that takes 50 µs is thus reported as 50 ns. The cost of the Lua loop itself remains
    // in the result, for the baseline as well.
    return secondsPerCall([&] { callFunction(loop.as<ScriptValue>(), {}); }) / 1000;
}
double script(const char* step) {
    ScriptEngine script;
    return secondsPerStep(script, step);
}

/// Returns the time of a call that adds one item to a list of `size` items.
double addItem(size_t size) {
    Loop loop;
    ScriptEngine script;
    const auto list = makeRecord<std::vector<int32_t>>();
    const Value add = script.run("local list = ... return function() list:Add(1) end", "bench", {list})[0];
    return secondsPerCall([&] {
        // Without this reset the list would grow by 1,000 items in each call and `size` would lose
        // its meaning. Its cost is part of the result: for 5,000 items, five are written per item
        // added.
        list->assign(size, 0);
        for (int i = 0; i < 1000; ++i) callFunction(add.as<ScriptValue>(), {});
        loop.runFrame(0);
    }) / 1000;
}

/// Baseline: a binding of TestObject with the Lua API alone. It checks type and lifetime as ClassBinding does, and
/// finds members by comparing names.
struct HandWrittenBinding {
    // luaL_error does not return, so each check may rely on the ones before it. The length check
    // also rejects light userdata, for which lua_touserdata gives a pointer but lua_rawlen gives
    // 0. The cast at the end is valid because the type was compared.
    static TestObject& self(lua_State* L) {
        const auto* proxy = static_cast<const Proxy*>(lua_touserdata(L, 1));
        if (!proxy || lua_rawlen(L, 1) != sizeof(Proxy) || proxy->type != &classOf<TestObject>())
            luaL_error(L, "object expected");
        Object* object = proxy->object.get();
        if (!object) luaL_error(L, "the object is destroyed");
        return static_cast<TestObject&>(*object);
    }
    // The type is checked first because lua_tointegerx would also convert strings. 2.0 is
    // accepted, 2.5 has no integer value, and 3,000,000,000 changes in the cast to 32 bits and is
    // refused.
    static int32_t number(lua_State* L, int i) {
        int isWhole = 0;
        const lua_Integer number = lua_type(L, i) == LUA_TNUMBER ? lua_tointegerx(L, i, &isWhole) : 0;
        if (!isWhole || number != static_cast<int32_t>(number)) luaL_error(L, "32-bit integer expected");
        return static_cast<int32_t>(number);
    }
    static int add(lua_State* L) {
        lua_pushinteger(L, self(L).Add(number(L, 2)));
        return 1;
    }
    // Lua calls this with the object at index 1 and the key at index 2. Returning 0 results makes
    // an unknown name read as nil.
    static int read(lua_State* L) {
        const char* name = lua_tostring(L, 2);
        if (std::strcmp(name, "coins") == 0) {
            lua_pushinteger(L, self(L).coins);
            return 1;
        }
        if (std::strcmp(name, "Add") == 0) {
            // "p:Add(1)" therefore costs two calls from Lua into C: this lookup, then `add` with
            // the object and the number.
            lua_pushcfunction(L, add);
            return 1;
        }
        return 0;
    }
    static int write(lua_State* L) {
        if (std::strcmp(lua_tostring(L, 2), "coins") != 0) return luaL_error(L, "no such field");
        self(L).coins = number(L, 3);
        return 0;
    }
};
double handWritten(const char* step) {
    ScriptEngine script;
    lua_State* L = script.state();
    // The object itself may go at the end of this statement, as only the metatable of its class is
    // needed.
    pushObject(L, std::make_shared<TestObject>().get(), classOf<TestObject>());  // creates the metatable
    lua_getmetatable(L, -1);  // the real metatable, which scripts cannot see
    // Replacing both handlers in the shared metatable makes the object that secondsPerStep passes
    // to the same engine use them. After each push the metatable is at index -2.
    lua_pushcfunction(L, HandWrittenBinding::read);
    lua_setfield(L, -2, "__index");
    lua_pushcfunction(L, HandWrittenBinding::write);
    lua_setfield(L, -2, "__newindex");
    lua_settop(L, 0);
    return secondsPerStep(script, step);
}

/// 300 classes with ten members each, in addition to those of the game.
template <int N>
struct NumberedClass : Object {
    // Five fields, and one method bound under five names, make the ten members.
    int32_t a = 0, b = 0, c = 0, d = 0, e = 0;
    int32_t f(int32_t x) { return x; }
};
template <int N>
void defineNumbered() {
    using T = NumberedClass<N>;
    // Static and declared before the binding, so that the characters behind c_str() live at least
    // as long as `type`.
    static const std::string name = "Bench.Class" + std::to_string(N);
    static ClassBinding<T> type(name.c_str(), {{"a", &T::a}, {"b", &T::b}, {"c", &T::c}, {"d", &T::d}, {"e", &T::e},
                                         {"f", &T::f}, {"g", &T::f}, {"h", &T::f}, {"i", &T::f}, {"j", &T::f}});
}
double createScriptEngine() {
    // Defines the classes once, on the first call rather than at program start, so benchmarks that
    // ran earlier had no such classes. They must exist before the engine is created.
    [[maybe_unused]] static const bool defined = [] {
        []<int... N>(std::integer_sequence<int, N...>) { (defineNumbered<N>(), ...); }(std::make_integer_sequence<int, 300>());
        return true;
    }();
    return secondsPerCall([] { ScriptEngine script; });
}

// An empty function as the baseline makes the runner leave out the baseline and the ratio.
const BenchmarkGroup rows({
    {"loop frame, updating 10,000 components", updates, "virtual calls", virtualCalls},
    {"loop frame, 10,000 waiting coroutines", waitingCoroutines, "", {}, ms(0.3)},
    {"event, calling ten listeners", event, "plain functions", functions},
    {"script, method call", [] { return script("p:Add(1)"); },
     "hand-written binding", [] { return handWritten("p:Add(1)"); }},
    {"script, field read", [] { return script("local c = p.coins"); },
     "hand-written binding", [] { return handWritten("local c = p.coins"); }},
    {"script, field write", [] { return script("p.coins = i"); },
     "hand-written binding", [] { return handWritten("p.coins = i"); }},
    {"script, adding to a list of 5,000 items", [] { return addItem(5000); }, "to a short list", [] { return addItem(0); }},
    {"script, creating an engine with 300 classes of ten members", createScriptEngine, "", {}, ms(10)},
});
}  // namespace
