#include "platform/script.h"

#include "game_test.h"
#include "platform/class_table.h"

namespace {
enum class Mood { Calm = 1, Angry = 4 };
struct Pet : Object {
    int32_t age = 0;
    std::string name;
    Mood mood = Mood::Calm;
    std::vector<int32_t> toys;
    OrderedMap<std::string, float> weights;
    Vec3 place;
    std::shared_ptr<Pet> friendly;
    std::function<int32_t(int32_t)> trick;
    int32_t doTrick(int32_t n) const { return trick ? trick(n) : -1; }
    std::string say(const std::string& word) const { return name + " says " + word; }
    std::string say(float loudness) const { return name + " shouts " + std::to_string(int(loudness)); }
};
DefineEnum<Mood> moods("Zoo.Mood", {{"Calm", 1}, {"Angry", 4}});
Define<Pet> pets("Zoo.Pet", {
    {"age", &Pet::age},
    {"name", &Pet::name},
    {"mood", &Pet::mood},
    {"toys", &Pet::toys},
    {"weights", &Pet::weights},
    {"place", &Pet::place},
    {"friendly", &Pet::friendly},
    {"trick", &Pet::trick},
    {"DoTrick", &Pet::doTrick},
    {"Say", args<const std::string&>(&Pet::say)},
    {"Say", args<float>(&Pet::say)},
});
}  // namespace

class ScriptTest : public GameTest {
   protected:
    Script script;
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

TEST_F(ScriptTest, ReachesObjectsByTheirTable) {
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
        {"Zoo.Pet().age = 'old'", "test.lua:1: Zoo.Pet.age: integer expected, got string"},
        {"Zoo.Pet().ages = 1", "test.lua:1: Zoo.Pet.ages: there is no such field to write"},
        {"return Zoo.Pet().toys[0]", "test.lua:1: list.[]: index 0 is outside of 0 to -1"},
        {"return IsNull(nil), IsNull(Zoo.Pet())", "True;False;"},
        {"return SceneObject('a').transform.localPosition.y, io == nil, os.execute == nil", "0;True;True;"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(ScriptTest, AGoneObjectIsNullAndUsingItIsAnError) {
    auto object = Ref<SceneObject>(&SceneObject::create("door"));
    const Value kept = script.run("local o = ... return function() return IsNull(o), o.name end", "test.lua", {object})[0];
    EXPECT_EQ(callFunction(kept.as<ScriptValue>(), {})[1], Value("door"));
    object->destroy();
    frames(1);
    try {
        callFunction(kept.as<ScriptValue>(), {});
        FAIL();
    } catch (const ScriptError& error) {
        EXPECT_STREQ(error.what(), "test.lua:1: SceneObject.name: the SceneObject is gone");
    }
}
