#include "platform/loop.h"

#include "game_test.h"
#include "platform/class_binding.h"
#include "platform/coroutine.h"
#include "platform/scene/template.h"

namespace {
std::vector<std::string> sRecordedCalls;  // calls of the recorders below, in order

struct LifecycleRecorder : Component {
    std::string tag = "p";
    Ref<LifecycleRecorder> other;
    void say(const char* what) const { sRecordedCalls.push_back(tag + "." + what); }
    void onAwake() override { say(other ? "awake with other" : "awake"); }
    void onEnable() override { say("enable"); }
    void onStart() override { say("start"); }
    void update() override { say("update"); }
    void onDisable() override { say("disable"); }
    void onDestroy() override { say("destroy"); }
    Coroutine wait(float seconds) {
        say("begins");
        co_yield Seconds(seconds);
        say("waited");
        co_yield EndOfFrame();
        say("ends");
    }
};
ClassBinding<LifecycleRecorder, Component> lifecycleRecorder("LifecycleRecorder", {FIELDS(LifecycleRecorder, tag, other)});

std::vector<std::string> steps() { return std::exchange(sRecordedCalls, {}); }
using Steps = std::vector<std::string>;
}  // namespace

class LoopTest : public GameTest {
   protected:
    void SetUp() override { sRecordedCalls.clear(); }
};

TEST_F(LoopTest, RunsTheComponentLifecycle) {
    SceneObject& object = SceneObject::create("o");
    object.add<LifecycleRecorder>();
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

TEST_F(LoopTest, CoroutinesEndWithTheirHost) {
    LifecycleRecorder& host = SceneObject::create("o").add<LifecycleRecorder>();
    startCoroutine(host, host.wait(0.04f));
    startCoroutine(host, host.wait(10));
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

namespace {
/// Records the order of the calls within a frame.
struct FrameRecorder : Component {
    void onStart() override { sRecordedCalls.push_back("start"); }
    void fixedUpdate() override { sRecordedCalls.push_back("fixed"); }
    void update() override { sRecordedCalls.push_back("update"); }
    void animate() override { sRecordedCalls.push_back("animators"); }
    void lateUpdate() override { sRecordedCalls.push_back("late"); }
    void onDestroy() override { sRecordedCalls.push_back("destroy"); }
    Coroutine write() {
        co_yield NextFrame();
        sRecordedCalls.push_back("routine");
        co_yield EndOfFrame();
        sRecordedCalls.push_back("end of frame");
    }
};
std::function<void()> says(const char* what) {
    return [what] { sRecordedCalls.push_back(what); };
}
}  // namespace

TEST_F(LoopTest, AFrameHasOneOrder) {
    for (const auto& [phase, name] : {std::pair(Phase::Render, "paint"), {Phase::Contacts, "contacts"}, {Phase::Input, "input"}})
        loop().onPhase(phase, says(name));
    FrameRecorder& recorder = SceneObject::create("o").add<FrameRecorder>();
    startCoroutine(recorder, recorder.write());
    loop().moveTo(recorder.transform(), {1, 0, 0}, 0, says("move"));
    loop().delay(0, nullptr, says("delay"));
    loop().post(says("posted"));
    recorder.object().destroy();
    frames(1);
    EXPECT_EQ(steps(), (Steps{"posted", "input", "start", "fixed", "contacts", "update", "delay", "move", "routine",
                              "animators", "late", "paint", "end of frame", "destroy"}));
}

TEST_F(LoopTest, TimersTolerateRoundingErrors) {
    FrameRecorder& recorder = SceneObject::create("o").add<FrameRecorder>();
    loop().delay(0.3f, nullptr, says("delay"));
    loop().moveTo(recorder.transform(), {10, 0, 0}, 0.3f, says("move"));
    frames(3, 0.1f);  // the sum is slightly less than 0.3
    const Steps done = steps();
    EXPECT_EQ(std::count(done.begin(), done.end(), "fixed"), 15);
    EXPECT_EQ(std::count(done.begin(), done.end(), "delay") + std::count(done.begin(), done.end(), "move"), 2);
    loop().setTimeScale(0.5f);
    loop().moveTo(recorder.transform(), {0, 0, 0}, 0.2f);
    frames(2, 0.1f);
    EXPECT_NEAR(recorder.transform().localPosition().x, 5, 1e-4);
}

TEST_F(LoopTest, MovesUseWorldSpaceAndStopWhenPooled) {
    SceneObject& cart = SceneObject::create("cart");
    cart.transform().setLocalPosition({5, 0, 0});
    SceneObject& crate = SceneObject::create("crate", &cart.transform());
    loop().moveTo(crate.transform(), {0, 0, 0}, 0.2f, says("arrived"));
    loop().delay(0.2f, &crate, says("waited"));
    frames(1, 0.1f);
    EXPECT_NEAR(crate.transform().position().x, 2.5f, 1e-4);
    HandleTable::expirePooledRefs(crate);
    HandleTable::expirePooledRefs(crate.transform());
    frames(2, 0.1f);
    EXPECT_NEAR(crate.transform().position().x, 2.5f, 1e-4) << "the pooled object may be in use again";
    EXPECT_EQ(steps(), Steps());
}

TEST_F(LoopTest, NoHookRunsBeforeOnStart) {
    LifecycleRecorder& sleeper = SceneObject::create("o").add<LifecycleRecorder>();
    steps();
    loop().post([&] { sleeper.setEnabled(false); });
    // Enabled again in the frame in which onStart was due.
    loop().onPhase(Phase::Contacts, [&] { sleeper.setEnabled(true); });
    frames(1);
    EXPECT_EQ(steps(), (Steps{"p.disable", "p.enable"}));
    frames(1);
    EXPECT_EQ(steps(), (Steps{"p.start", "p.update"}));
}

TEST_F(LoopTest, DestroyEndsTheTreeThenItsHandles) {
    SceneObject& house = SceneObject::create("house");
    SceneObject& door = SceneObject::create("door", &house.transform());
    LifecycleRecorder& bell = door.add<LifecycleRecorder>();
    bell.tag = "bell";
    struct Watcher : Component {
        Ref<LifecycleRecorder> bell;
        void onDestroy() override {
            sRecordedCalls.push_back(bell ? "still there" : "gone");
            EXPECT_THROW(SceneObject::create("late", &transform()), InvalidOperation);
            EXPECT_THROW(object().add<LifecycleRecorder>(), InvalidOperation);
        }
    };
    house.add<Watcher>().bell = &bell;
    const Ref<LifecycleRecorder> handle(&bell);
    const PooledRef<SceneObject> pooledDoor(&door);
    steps();
    house.destroy();
    EXPECT_TRUE(pooledDoor.get());
    frames(1);
    EXPECT_EQ(steps(), (Steps{"bell.start", "bell.update", "bell.disable", "still there", "bell.destroy"}));
    EXPECT_FALSE(handle);
    EXPECT_THROW(handle->say("hello"), NullReference);
    EXPECT_FALSE(pooledDoor.get());

    SceneObject& next = SceneObject::create("next");
    const Ref<SceneObject> now(&next);
    const PooledRef<SceneObject> pooledNext(&next);
    HandleTable::expirePooledRefs(next);  // as when the object returns to its pool
    EXPECT_TRUE(now);
    EXPECT_FALSE(pooledNext.get());
}

TEST_F(LoopTest, AnErrorEndsOneCallAndIsLoggedOnceASecond) {
    struct Broken : Component {
        int count = 0;
        void update() override { throw FormatError("number " + std::to_string(++count)); }
    };
    auto& broken = SceneObject::create("clock").add<Broken>();
    SceneObject::create("o").add<LifecycleRecorder>();
    frames(30);
    EXPECT_EQ(broken.count, 30);
    EXPECT_THAT(problems, testing::ElementsAre(testing::EndsWith("Broken.update on clock: number 1")));
    EXPECT_EQ(std::ranges::count(steps(), "p.update"), 30);
}

TEST_F(LoopTest, ReparentingKeepsTheWorldPosition) {
    SceneObject& parent = SceneObject::create("parent");
    SceneObject& child = SceneObject::create("child");
    parent.transform().setLocalPosition({1, 0, 0});
    parent.transform().setLocalRotation(Quat::fromEuler({0, 90, 0}));
    parent.transform().setLocalScale({2, 2, 2});
    child.transform().setLocalPosition({1, 0, 4});
    child.transform().setParent(&parent.transform());
    const Vec3 local = child.transform().localPosition(), world = child.transform().position();
    EXPECT_NEAR(local.x, -2, 1e-5);  // a yaw of 90 degrees turns +z to +x
    EXPECT_NEAR(world.z, 4, 1e-5);
    EXPECT_NEAR(child.transform().localScale().x, 0.5f, 1e-6);
    EXPECT_EQ(parent.transform().find("child"), &child.transform());
    EXPECT_EQ(child.transform().find("../child"), &child.transform());
    EXPECT_EQ(parent.transform().find("child/none"), nullptr);
    EXPECT_THROW(parent.transform().setParent(&child.transform()), InvalidOperation);
    parent.setActive(false);
    EXPECT_FALSE(child.activeInHierarchy());
    EXPECT_EQ(SceneObject::find("child"), nullptr);
    child.transform().setParent(nullptr);
    EXPECT_TRUE(child.activeInHierarchy());
}

TEST_F(LoopTest, ATemplateGetsAllFieldsBeforeTheFirstHook) {
    const auto house = Template::parse(R"({"name": "house", "transform": {"position": [1, 2, 3]},  // the root
        "components": [{"class": "LifecycleRecorder", "fields": {"tag": "a", "other": "door"}}],
        "children": [{"name": "door", "components": [{"class": "LifecycleRecorder", "fields": {"tag": "b", "other": ""}}]}]})",
                                      "house.json");
    EXPECT_EQ(house->instantiate().transform().position(), (Vec3{1, 2, 3}));
    EXPECT_EQ(steps(), (Steps{"a.awake with other", "b.awake with other", "a.enable", "b.enable"}));

    const std::string deep = R"({"children": )" + std::string(200, '[');
    const std::pair<std::string, const char*> broken[] = {
        {R"({"name": "x", "components": [{"class": "Recorder"}]})", "bad.json: /x: there is no component \"Recorder\""},
        {R"({"name": "x", "components": [{"class": "LifecycleRecorder", "fields": {"tags": 1}}]})",
         "bad.json: /x: LifecycleRecorder has no field tags"},
        {R"({"name": )", "bad.json: parse error at line 1, column "},
        {R"({"name": "x", "children": [{"name": "y", "components": 5}]})", "bad.json: /x/y: list expected, got int64"},
        {R"({"name": "x", "childs": []})", "bad.json: /x: unknown key \"childs\""},
        {R"({"name": "x", "children": [5]})", "bad.json: /x/: map expected, got int64"},
        {"[]", "bad.json: a template is a map"},
        {deep, "bad.json: nested too deeply"},
    };
    for (const auto& [json, reason] : broken) try {
            Template::parse(json, "bad.json");
            ADD_FAILURE() << json;
        } catch (const FormatError& error) {
            EXPECT_THAT(error.what(), testing::StartsWith(reason));
        }
}

TEST_F(LoopTest, InvalidTemplateFieldIsLoggedAndSkipped) {
    const auto house = Template::parse(R"({"name": "house", "components": [
        {"class": "LifecycleRecorder", "fields": {"other": "window"}}, {"class": "LifecycleRecorder", "fields": {"tag": 5}},
        {"class": "LifecycleRecorder", "fields": {"tag": "c"}}]})", "house.json");
    house->instantiate();
    EXPECT_EQ(steps(), (Steps{"p.awake", "p.awake", "c.awake", "p.enable", "p.enable", "c.enable"}));
    EXPECT_THAT(problems, testing::ElementsAre("house.json: /house: LifecycleRecorder.other: there is no object at \"window\"",
                                               "house.json: /house: LifecycleRecorder.tag: string expected, got number"));
    for (const char* name : {"../house.json", "/etc/passwd", "a\\b"}) EXPECT_THROW(findAsset(name), ArgumentError) << name;
}
