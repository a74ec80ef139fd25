#include "platform/loop.h"

#include "game_test.h"
#include "platform/assets.h"
#include "platform/class_table.h"
#include "platform/routine.h"

namespace {
std::vector<std::string> sSteps;  // what the probes below did, in order

struct Probe : Component {
    std::string tag = "p";
    Ref<Probe> other;
    void say(const char* what) const { sSteps.push_back(tag + "." + what); }
    void awake() override { say(other ? "awake with other" : "awake"); }
    void enable() override { say("enable"); }
    void start() override { say("start"); }
    void update() override { say("update"); }
    void disable() override { say("disable"); }
    void destroy() override { say("destroy"); }
    Routine wait(float seconds) {
        say("begins");
        co_yield Seconds(seconds);
        say("waited");
        co_yield EndOfFrame();
        say("ends");
    }
};
Define<Probe, Component> probes("Probe", {{"tag", &Probe::tag}, {"other", &Probe::other}});

std::vector<std::string> steps() { return std::exchange(sSteps, {}); }
using Steps = std::vector<std::string>;
}  // namespace

class LoopTest : public GameTest {
   protected:
    void SetUp() override { sSteps.clear(); }
};

TEST_F(LoopTest, RunsAComponentFromItsAddToItsEnd) {
    SceneObject& object = SceneObject::create("o");
    object.add<Probe>();
    EXPECT_EQ(steps(), (Steps{"p.awake", "p.enable"}));
    frames(1);
    EXPECT_EQ(steps(), (Steps{"p.start", "p.update"}));
    object.setActive(false);
    object.setActive(true);
    frames(1);
    EXPECT_EQ(steps(), (Steps{"p.disable", "p.enable", "p.update"}));
    const Ref<SceneObject> handle(&object);
    object.destroy();
    EXPECT_TRUE(handle);
    frames(1);
    EXPECT_EQ(steps(), (Steps{"p.update", "p.disable", "p.destroy"}));
    EXPECT_FALSE(handle);
}

TEST_F(LoopTest, RoutinesWaitAndDieWithTheirHost) {
    Probe& host = SceneObject::create("o").add<Probe>();
    startRoutine(host, host.wait(0.04f));
    startRoutine(host, host.wait(10));
    frames(3);
    const Steps done = steps();
    EXPECT_EQ(std::count(done.begin(), done.end(), "p.begins"), 2);
    EXPECT_EQ(std::count(done.begin(), done.end(), "p.waited"), 1);
    EXPECT_EQ(std::count(done.begin(), done.end(), "p.ends"), 1);
    host.object().setActive(false);
    host.object().setActive(true);
    frames(600);
    const Steps later = steps();
    EXPECT_EQ(std::count(later.begin(), later.end(), "p.waited"), 0);
}

TEST_F(LoopTest, ATemplateGetsAllFieldsBeforeTheFirstHook) {
    const auto made = Template::parse(R"({"name": "house", "transform": {"position": [1, 2, 3]},  // the root
        "components": [{"class": "Probe", "fields": {"tag": "a", "other": "door"}}],
        "children": [{"name": "door", "components": [{"class": "Probe", "fields": {"tag": "b", "other": ""}}]}]})",
                                      "house.json");
    EXPECT_EQ(made->instantiate().transform().position(), (Vec3{1, 2, 3}));
    EXPECT_EQ(steps(), (Steps{"a.awake with other", "b.awake with other", "a.enable", "b.enable"}));

    const std::pair<const char*, const char*> broken[] = {
        {R"({"name": "x", "components": [{"class": "Prob"}]})", "bad.json: /x: there is no component \"Prob\""},
        {R"({"name": "x", "components": [{"class": "Probe", "fields": {"tags": 1}}]})",
         "bad.json: /x: Probe has no field tags"},
        {R"({"name": )", "bad.json: "},
    };
    for (const auto& [json, reason] : broken) try {
            Template::parse(json, "bad.json");
            ADD_FAILURE() << json;
        } catch (const FormatError& error) {
            EXPECT_THAT(error.what(), testing::StartsWith(reason));
        }
}
