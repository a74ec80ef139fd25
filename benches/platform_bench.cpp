// Each figure stands beside its baseline: the same work done by hand.
#include <benchmark/benchmark.h>

#include "foundation/listeners.h"
#include "platform/class_table.h"
#include "platform/loop.h"
#include "platform/routine.h"
#include "platform/scripts/script.h"

namespace {
constexpr int Many = 10'000;

// ------------------------------------------------------------------ a frame

struct Counter : Component {
    int count = 0;
    void update() override { ++count; }
};
struct PlainCounter {
    int count = 0;
    virtual ~PlainCounter() = default;
    virtual void update() { ++count; }
};
struct OtherCounter : PlainCounter {  // so that the compiler cannot know which update is called
    void update() override { --count; }
};

void Platform_Updates(benchmark::State& state) {
    Loop loop;
    for (int i = 0; i < Many; ++i) SceneObject::create().add<Counter>();
    loop.frame(0);
    for (auto _ : state) loop.frame(0);
}
void Platform_Updates_VirtualCalls(benchmark::State& state) {
    std::vector<std::unique_ptr<PlainCounter>> all;
    for (int i = 0; i < Many; ++i) all.push_back(std::make_unique<PlainCounter>());
    all.push_back(std::make_unique<OtherCounter>());
    for (auto _ : state)
        for (const auto& counter : all) counter->update();
}

struct Sleepyhead : Component {
    Routine sleep() { co_yield Seconds(1e9f); }
};
void Platform_SleepingRoutines(benchmark::State& state) {  // below 0.3 ms
    Loop loop;
    auto& host = SceneObject::create().add<Sleepyhead>();
    for (int i = 0; i < Many; ++i) startRoutine(host, host.sleep());
    for (auto _ : state) loop.frame(0.02f);
}

// ------------------------------------------------------------------ events

constexpr int ListenerCount = 10;
void Platform_Event(benchmark::State& state) {
    std::vector<std::unique_ptr<PlainCounter>> counters;
    std::vector<std::unique_ptr<Object>> receivers;
    Listeners<const Args&> listeners;
    for (int i = 0; i < ListenerCount; ++i) {
        counters.push_back(std::make_unique<PlainCounter>());
        receivers.push_back(std::make_unique<Object>());
        listeners.add(receivers.back().get(), [counter = counters.back().get()](const Args&) { ++counter->count; });
    }
    const Args args;
    for (auto _ : state) listeners.call(args);
}
void Platform_Event_Functions(benchmark::State& state) {
    std::vector<std::unique_ptr<PlainCounter>> counters;
    std::vector<std::function<void(const Args&)>> functions;
    for (int i = 0; i < ListenerCount; ++i) {
        counters.push_back(std::make_unique<PlainCounter>());
        functions.emplace_back([counter = counters.back().get()](const Args&) { ++counter->count; });
    }
    const Args args;
    for (auto _ : state)
        for (const auto& function : functions) function(args);
}

// ------------------------------------------------------------------ scripts

struct Purse : Object {
    int32_t coins = 1;
    int32_t Add(int32_t more) { return coins += more; }
};
Define<Purse> purse("BenchPurse", {{"coins", &Purse::coins}, {"Add", &Purse::Add}});

/// A thousand steps a turn, so that entering the engine does not count.
void runScript(benchmark::State& state, Script& script, const char* step) {
    const Value loop = script.run(std::string("local p = ... return function() for i = 1, 1000 do ") + step + " end end",
                                  "bench", {std::make_shared<Purse>()})[0];
    for (auto _ : state) callFunction(loop.as<ScriptValue>(), {});
    state.SetItemsProcessed(state.iterations() * 1000);
}
void Platform_ScriptCall(benchmark::State& state) {
    Script script;
    runScript(state, script, "p:Add(1)");
}
void Platform_ScriptRead(benchmark::State& state) {
    Script script;
    runScript(state, script, "local c = p.coins");
}
void Platform_ScriptWrite(benchmark::State& state) {
    Script script;
    runScript(state, script, "p.coins = i");
}

/// The same object by hand: the same checks of its kind and life, members found by comparing names.
struct ByHand {
    static Purse& self(lua_State* L) {
        const auto* proxy = static_cast<const Proxy*>(lua_touserdata(L, 1));
        if (!proxy || lua_rawlen(L, 1) != sizeof(Proxy) || proxy->type != &classOf<Purse>()) luaL_error(L, "purse expected");
        Object* object = proxy->object.get();
        if (!object) luaL_error(L, "the purse is gone");
        return static_cast<Purse&>(*object);
    }
    static int32_t number(lua_State* L, int i) {
        int isWhole = 0;
        const lua_Integer number = lua_type(L, i) == LUA_TNUMBER ? lua_tointegerx(L, i, &isWhole) : 0;
        if (!isWhole || number != static_cast<int32_t>(number)) luaL_error(L, "32-bit integer expected");
        return static_cast<int32_t>(number);
    }
    static int add(lua_State* L) {
        Purse& purse = self(L);
        lua_pushinteger(L, purse.Add(number(L, 2)));
        return 1;
    }
    static int read(lua_State* L) {
        const char* name = lua_tostring(L, 2);
        if (std::strcmp(name, "coins") == 0) {
            lua_pushinteger(L, self(L).coins);
            return 1;
        }
        if (std::strcmp(name, "Add") == 0) {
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
void runByHand(benchmark::State& state, const char* step) {
    Script script;
    lua_State* L = script.state();
    pushObject(L, std::make_shared<Purse>().get(), classOf<Purse>());  // so that its metatable is there
    lua_getmetatable(L, -1);  // a real one, though scripts cannot see it
    lua_pushcfunction(L, ByHand::read);
    lua_setfield(L, -2, "__index");
    lua_pushcfunction(L, ByHand::write);
    lua_setfield(L, -2, "__newindex");
    lua_settop(L, 0);
    runScript(state, script, step);
}
void Platform_ScriptCall_ByHand(benchmark::State& state) { runByHand(state, "p:Add(1)"); }
void Platform_ScriptRead_ByHand(benchmark::State& state) { runByHand(state, "local c = p.coins"); }
void Platform_ScriptWrite_ByHand(benchmark::State& state) { runByHand(state, "p.coins = i"); }

/// 300 classes with ten rows each, beside those of the game.
template <int N>
struct Numbered : Object {
    int32_t a = 0, b = 0, c = 0, d = 0, e = 0;
    int32_t f(int32_t x) { return x; }
};
template <int N>
void defineNumbered() {
    using T = Numbered<N>;
    static const std::string name = "Bench.Class" + std::to_string(N);
    static Define<T> type(name.c_str(), {{"a", &T::a}, {"b", &T::b}, {"c", &T::c}, {"d", &T::d}, {"e", &T::e},
                                         {"f", &T::f}, {"g", &T::f}, {"h", &T::f}, {"i", &T::f}, {"j", &T::f}});
}
void Platform_OpenClasses(benchmark::State& state) {  // below 10 ms for 3,000 rows
    [[maybe_unused]] static const bool defined = [] {
        []<int... N>(std::integer_sequence<int, N...>) { (defineNumbered<N>(), ...); }(std::make_integer_sequence<int, 300>());
        return true;
    }();
    for (auto _ : state) Script script;
}

BENCHMARK(Platform_Updates)->Unit(benchmark::kMicrosecond);
BENCHMARK(Platform_Updates_VirtualCalls)->Unit(benchmark::kMicrosecond);
BENCHMARK(Platform_SleepingRoutines)->Unit(benchmark::kMicrosecond);
BENCHMARK(Platform_Event);
BENCHMARK(Platform_Event_Functions);
BENCHMARK(Platform_ScriptCall)->Unit(benchmark::kMicrosecond);
BENCHMARK(Platform_ScriptCall_ByHand)->Unit(benchmark::kMicrosecond);
BENCHMARK(Platform_ScriptRead)->Unit(benchmark::kMicrosecond);
BENCHMARK(Platform_ScriptRead_ByHand)->Unit(benchmark::kMicrosecond);
BENCHMARK(Platform_ScriptWrite)->Unit(benchmark::kMicrosecond);
BENCHMARK(Platform_ScriptWrite_ByHand)->Unit(benchmark::kMicrosecond);
BENCHMARK(Platform_OpenClasses)->Unit(benchmark::kMillisecond);
}  // namespace
