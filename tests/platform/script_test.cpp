#include "platform/scripts/script.h"

#include "game_test.h"
#include "platform/class_binding.h"

namespace {
enum class Mood { Calm = 1, Angry = 4 };
struct Pet : Object {
    static inline int32_t born = 0;
    int32_t age = 0;
    std::string name;
    Mood mood = Mood::Calm;
    std::vector<int32_t> toys;
    OrderedMap<std::string, float> weights;
    Vec3 place;
    std::shared_ptr<Pet> friendly;
    std::function<int32_t(int32_t)> trick;
    int32_t doTrick(int32_t n) const { return trick ? trick(n) : -1; }
    /// Calls the trick in the middle of a loop over plain references, as most C++ code calls scripts.
    std::string playWith(const Pet& other) const {
        std::string line;
        for (const int32_t toy : other.toys) line += std::to_string(toy + doTrick(toy));
        for (const auto& [food, weight] : other.weights) line += food + std::to_string(doTrick(0));
        return line + other.name;
    }
    std::string say(const std::string& word) const { return name + " says " + word; }
    std::string say(float loudness) const { return name + " shouts " + std::to_string(int(loudness)); }
};
EnumBinding<Mood> moods("Zoo.Mood", {{"Calm", 1}, {"Angry", 4}});
ClassBinding<Pet> pets("Zoo.Pet", {
    {"age", &Pet::age},
    {"name", &Pet::name},
    {"mood", &Pet::mood},
    {"toys", &Pet::toys},
    {"weights", &Pet::weights},
    {"place", &Pet::place},
    {"friendly", &Pet::friendly},
    {"trick", &Pet::trick},
    {"born", &Pet::born},
    {"Loudest", property(+[] { return 11; })},
    {"longName", property(+[](Pet& pet) { return "Sir " + pet.name; })},
    {"Measure", +[](const std::string& what) { return std::pair(what, int32_t(what.size())); }},
    {"DoTrick", &Pet::doTrick},
    {"PlayWithFriend", method([](Pet& pet) { return pet.playWith(*pet.friendly); })},
    {"Say", overload<const std::string&>(&Pet::say)},
    {"Say", overload<float>(&Pet::say)},
    {"Feed", +[](const std::string&, int) {}},
    {"Feed", +[](const std::string&) {}},
});
}  // namespace

class ScriptTest : public GameTest {
   protected:
    ScriptEngine script;
    std::string run(const std::string& code, const Args& args = {}) {
        try {
            std::string line;
            for (const Value& value : script.run(code, "test.lua", args)) line += toText(value) + ";";
            return line;
        } catch (const ScriptError& error) {
            return error.what();
        }
    }
};

TEST_F(ScriptTest, AcceptsListsBeforeTheirFirstConversion) {
    EXPECT_EQ(run("local list = ... list:Add(4) return list.Count", {std::make_shared<std::vector<int32_t>>(2)}), "3;");
}

TEST_F(ScriptTest, UsesObjectsThroughTheirBinding) {
    const std::pair<const char*, const char*> cases[] = {
        {"local p = Zoo.Pet() p.age = 3 return p.age, p.name", "3;;"},
        {"local p = Zoo.Pet{name = 'Tom', toys = {5, 6}} return p:Say('hi'), p:Say(7), p.toys.Count, p.toys[1]",
         "Tom says hi;Tom shouts 7;2;6;"},
        {"local p = Zoo.Pet() p.toys:Add(4) p.toys:Add(9) p.toys:Remove(4) return #p.toys, p.toys[0]", "1;9;"},
        {"local p = Zoo.Pet() p.weights:Add('ham', 2.5) p.weights.egg = 1 "
         "local t = '' for k, v in pairs(p.weights) do t = t .. k .. v end return t, p.weights.none",
         "ham2.5egg1.0;;"},
        {"local p = Zoo.Pet() p.mood = 'Angry' return p.mood == Zoo.Mood.Angry", "True;"},
        {"local p = Zoo.Pet() p.place.x = 5 return p.place.x", "0;"},
        {"local p = Zoo.Pet() p.place = {x = 5} return p.place.x", "5;"},
        {"local p = Zoo.Pet() p.trick = function(n) return n * 2 end return p:DoTrick(10 / 2)", "10;"},
        {"local p, q = Zoo.Pet(), Zoo.Pet() p.friendly = q return p.friendly == q, p.friendly == p", "True;False;"},
        {"Zoo.Pet.born = Zoo.Pet.born + 2 return Zoo.Pet.born, Zoo.Pet.Loudest, Zoo.Pet{name = 'Tom'}.longName", "2;11;Sir Tom;"},
        {"local text, size = Zoo.Pet.Measure('four') return text, size", "four;4;"},
        {"local sum = 0 for i, toy in pairs(Zoo.Pet{toys = {1, 2, 3}}.toys) do sum = sum + i * toy end return sum", "8;"},
        {"local p, q = Zoo.Pet{toys = {1, 2}}, Zoo.Pet() q.toys = p.toys q.toys:Add(3) return #p.toys, q.toys.Length", "2;3;"},
        {"local w = Zoo.Pet{weights = {ham = 2}}.weights return w:ContainsKey('ham'), w:Remove('ham'), w.Count", "True;True;0;"},
        {"local p = Zoo.Pet{mood = 'Angry'} return Zoo.Mood.Angry, p.mood, p.friendly, p.trick, p.name", "4;4;;;;"},
        {"local t = {} t[Zoo.Pet()] = 1 local p = Zoo.Pet() t[p] = 2 return t[p]", "2;"},
        {"return Vector3(1, 2, 3) == Vector3(1, 2, 3), tostring(Color(0.5)), Vector3(1).y", "True;(0.5, 1, 1, 1);0;"},
        {"return IsNull(nil), IsNull(Zoo.Pet())", "True;False;"},
        {"return SceneObject('a').transform.localPosition.y, io == nil, os.execute == nil", "0;True;True;"},
        {"return load('return x', 'name', 't', {x = 7})(), (load('\\27Lua'))", "7;;"},
        {"return getmetatable(Zoo.Pet()), getmetatable(Zoo.Pet)", "False;False;"},
        {"return debug.getinfo(1, 'l').currentline", "1;"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(ScriptTest, ErrorsNameLineClassAndMember) {
    const std::pair<const char*, const char*> cases[] = {
        {"Zoo.Pet().age = 'old'", "Zoo.Pet.age: integer expected, got string"},
        {"Zoo.Pet().age = 1.5", "Zoo.Pet.age: integer expected, got number"},
        {"Zoo.Pet().age = 1 << 40", "Zoo.Pet.age: smaller integer expected, got number"},
        {"Zoo.Pet().ages = 1", "Zoo.Pet.ages: there is no such field to write"},
        {"Zoo.Pet.ages = 1", "Zoo.Pet.ages: there is no such field to write"},
        {"Zoo.Pet().longName = 'Tom'", "Zoo.Pet.longName: can only be read"},
        {"Zoo.Pet().mood = 'Sad'", "Zoo.Pet.mood: Zoo.Mood has no member \"Sad\""},
        {"Zoo.Pet().place = SceneObject('a')", "Zoo.Pet.place: Vector3 expected, got SceneObject"},
        {"Zoo.Pet().friendly = SceneObject('a')", "Zoo.Pet.friendly: Zoo.Pet expected, got SceneObject"},
        {"Zoo.Pet{friendly = {age = {}}}", "Zoo.Pet.new: Zoo.Pet.friendly: Zoo.Pet.age: integer expected, got table"},
        {"Zoo.Pet(5)", "Zoo.Pet.new: argument 1: table of fields expected, got number"},
        {"SceneObject({})", "SceneObject.new: argument 1: string expected, got table"},
        {"Component()", "Component.new: scripts cannot create objects of this class"},
        {"SceneObject('a'):SetActive()", "SceneObject.SetActive: argument 1: boolean expected, got no value"},
        {"SceneObject('a').SetActive(true)",
         "SceneObject.SetActive: SceneObject expected, got boolean; a method is called with a colon"},
        {"SceneObject('a'):AddComponent('Tail')", "SceneObject.AddComponent: there is no component \"Tail\""},
        {"SceneObject('a'):AddComponent('Transform')", "SceneObject.AddComponent: there is no component \"Transform\""},
        {"return Zoo.Pet().toys[0]", "list.[]: index 0 of an empty list"},
        {"return Zoo.Pet{toys = {1, 2}}.toys[2]", "list.[]: index 2 is outside of 0 to 1"},
        {"for _ in ipairs(Zoo.Pet{toys = {1}}.toys) do end", "list.[]: index 1 is outside of 0 to 0"},
        {"Zoo.Pet():Say({})", "Zoo.Pet.Say: argument 1: number expected, got table"},
        {"Zoo.Pet.Bark()", "attempt to call a nil value (field 'Bark'): Zoo.Pet has none of this name"},
        {"Zoo.Pet():Bark()", "attempt to call a nil value (method 'Bark'): Zoo.Pet has none of this name"},
        // Reports the overload with two parameters.
        {"Zoo.Pet.Feed('ham', 'much')", "Zoo.Pet.Feed: argument 2: integer expected, got string"},
        {"Zoo.Pet().toys.Add(5)", "list.Add: list or map expected, got number; a method is called with a colon"},
        {"Zoo.Pet().toys:Insert(0, 5)", "attempt to call a nil value (method 'Insert'): a list has none of this name"},
        {"Vector3(1).w = 1", "Vector3.w: there is no such field to write"},
        {"require 'none'", "module 'none' not found: no field package.preload['none'] no script of this name"},
        {"local p = {} p.friendly = p Zoo.Pet(p)", "Zoo.Pet.friendly: nested too deeply"},
    };
    for (const auto& [code, expected] : cases) {
        const std::string error = run(code);
        EXPECT_THAT(error, testing::StartsWith("test.lua:1: ")) << code;
        EXPECT_THAT(error, testing::EndsWith(expected)) << code;
        EXPECT_EQ(error.find('\n'), error.npos) << code;
    }
    EXPECT_EQ(run("error({})"), "an error that is a table; called from test.lua:1");
    EXPECT_THAT(run("local function f() return Zoo.Pet{trick = f}:DoTrick(1) end f()"), testing::HasSubstr("overflow"));
    EXPECT_EQ(run("local x = = 1"), "test.lua:1: unexpected symbol near '='");
}

TEST_F(ScriptTest, ReturnedValuesOutliveTheirObject) {
    const Value list = script.run("return Zoo.Pet{toys = {4, 5}}.toys", "test.lua")[0];
    script.run("collectgarbage()", "test.lua");
    EXPECT_THAT(itemsOf(list), testing::ElementsAre(Value(int64_t{4}), Value(int64_t{5})));
    EXPECT_EQ(run("return (...).Count", {list}), "2;");

    Pet lonely;  // not owned by a shared_ptr, so scripts get a copy of its lists
    lonely.toys = {7};
    const Value copy = script.run("local pet = ... return pet.toys", "test.lua", {&lonely})[0];
    lonely.toys.clear();
    EXPECT_EQ(run("return (...)[0]", {copy}), "7;");
    EXPECT_EQ(run("return select('#', ...)", Args(500, Value(1))), "500;");
}

TEST_F(ScriptTest, ReplacedValuesLiveUntilTheEndOfTheFrame) {
    const std::pair<std::string, std::string> changes[] = {  // while C++ code goes through the toys, and through the weights
        {"other.toys = {}", "other.weights = {}"},
        {"other.toys:Clear()", "other.weights:Clear()"},
        {"other.toys:Remove(2)", "other.weights:Remove('egg')"},
        {"for i = 1, 99 do other.toys:Add(i) end", "for i = 1, 99 do other.weights['x' .. i] = i end"},
        {"pet.friendly, other = nil, nil collectgarbage()", ""},
    };
    for (const auto& [first, second] : changes)
        EXPECT_EQ(run("local other = Zoo.Pet{name = 'Tom', toys = {1, 2, 3}} other.weights.ham = 1 other.weights.egg = 2 "
                      "local pet = Zoo.Pet{friendly = other} "
                      "pet.trick = function(toy) "
                      "if not other then elseif toy > 0 then " + first + " else " + second + " end return 0 end "
                      "return pet:PlayWithFriend()"), "123ham0egg0Tom;") << first;
}

/// Both the outer and the inner call of the trick change the list through which C++ code goes, in turns.
TEST_F(ScriptTest, NestedCallsMayChangeTheSameList) {
    for (const std::string change : {"Add(toy)", "RemoveAt(0)", "Remove(3)", "Clear()"})
        EXPECT_THAT(run("local other = Zoo.Pet{name = 'Tom', toys = {1, 2, 3}} other.weights.ham = 1 "
                        "local pet, depth = Zoo.Pet{friendly = other}, 0 "
                        "local function change(toy) "
                        "pcall(function() other.toys:" + change + " other.weights['x' .. toy] = toy end) end "
                        "pet.trick = function(toy) "
                        "change(toy) "
                        "if depth < 3 then depth = depth + 1 "
                        "coroutine.wrap(function() pet:PlayWithFriend() change(toy) end)() end "
                        "change(toy) collectgarbage() return 0 end "
                        "return pet:PlayWithFriend()"), testing::EndsWith("Tom;")) << change;
}

/// Lua keeps weak keys for one collection after their finaliser has run.
TEST_F(ScriptTest, CollectedObjectsAreNoObjects) {
    EXPECT_EQ(run(R"(
        local weak = setmetatable({}, {__mode = 'k'})
        weak[Zoo.Pet()], weak[Zoo.Pet().toys] = 'age', 'Count'
        collectgarbage()
        local found = 0
        for value, member in pairs(weak) do
            found = found + 1
            assert(not pcall(function() return value[member] end) and not pcall(Zoo.Pet.DoTrick, value, 1))
        end
        return found)"), "2;");
}

TEST_F(ScriptTest, NestedCallsAreLimited) {
    EXPECT_THAT(run(R"(
        local pet = Zoo.Pet()
        local function deeper(n) return n == 0 and pet:DoTrick(1) or (('x'):gsub('x', function() deeper(n - 1) end)) end
        pet.trick = function()  -- a coroutine counts nested calls anew
            local _, result = pcall(coroutine.wrap(deeper), 100)
            return error(result, 0)
        end
        pet:DoTrick(1))"), testing::HasSubstr("nested too deeply"));
}

TEST_F(ScriptTest, ErrorNamesTheCallers) {
    EXPECT_EQ(run("local function helper(t) return t.a.b end\n"
                  "local function open() helper({}) end\n"
                  "open()"),
              "test.lua:1: attempt to index a nil value (field 'a'); called from test.lua:2, test.lua:3");
}

/// A finaliser would run inside of C++ functions. This one would free the map whose entries `pairs` is reading.
TEST_F(ScriptTest, ScriptsCannotHaveFinalisers) {
    EXPECT_EQ(run(R"(
        local pet = Zoo.Pet()
        for i = 1, 200 do pet.weights[('x'):rep(1000) .. i] = i end
        setmetatable({}, {__gc = function() pet.weights:Clear() end})
        for name, weight in pairs(pet.weights) do end)"),
              "test.lua:4: scripts cannot have finalisers (__gc)");
    EXPECT_EQ(run("return getmetatable(setmetatable({}, {__index = {x = 1}})).__index.x"), "1;");
}

TEST_F(ScriptTest, DestroyedObjectIsNullAndRaisesAnError) {
    auto object = Ref<SceneObject>(&SceneObject::create("door"));
    const Value kept = script.run("local o = ... return function() return IsNull(o), o.name end", "test.lua", {object})[0];
    EXPECT_EQ(callFunction(kept.as<ScriptValue>(), {})[1], Value("door"));
    object->destroy();
    frames(1);
    try {
        callFunction(kept.as<ScriptValue>(), {});
        FAIL();
    } catch (const ScriptError& error) {
        EXPECT_STREQ(error.what(), "test.lua:1: SceneObject.name: the SceneObject was destroyed");
    }
}

TEST(ValueTest, MismatchNamesBothTypes) {
    EXPECT_THAT([] { Value(5).as<Value::List>(); }, testing::ThrowsMessage<CastError>("list expected, got int32"));
}

TEST_F(ScriptTest, ClassesAndEnumerationsCannotShareAName) {
    const char* const error = "two classes or enumerations are registered under the name Texture";
    EXPECT_EXIT(ClassBinding<Pet>("Texture", {}), testing::ExitedWithCode(1), error);
    EXPECT_EXIT(EnumBinding<Phase>("Texture", {}), testing::ExitedWithCode(1), error);
}
