#include "platform/scene/animator.h"

#include <fmt/format.h>

#include "game_test.h"
#include "platform/class_binding.h"
#include "platform/scene/renderables.h"

static std::string sRecordedCalls;
struct RecordingBehaviour : StateBehaviour {
    std::string mName, mNext;  // `mNext`: a state that the first update enters
    void enter(Animator&) override { sRecordedCalls += mName + "+ "; }
    void update(Animator& animator, float time) override {
        sRecordedCalls += fmt::format("{:.1f} ", time);
        if (!mNext.empty()) animator.play(mNext);
    }
    void exit(Animator&, float) override { sRecordedCalls += mName + "- "; }
};
static ClassBinding<RecordingBehaviour, StateBehaviour> recordingBehaviour("RecordingBehaviour", {
    FIELDS(RecordingBehaviour, mName, mNext)});

class AnimatorTest : public GameTest {};

TEST_F(AnimatorTest, TransitionsChangeTheState) {
    SceneObject& object = SceneObject::createDeferred("figure", nullptr, true);
    auto& figure = *new BoxFigure;
    auto& animator = *new Animator;
    object.attachDeferred(&figure, updatesOf<BoxFigure>());
    object.attachDeferred(&animator, updatesOf<Animator>());
    animator.stateMachine = AnimationStateMachine::parse(R"({"numbers": ["speed"], "triggers": ["hit"], "states": [
        {"name": "idle", "behaviours": [{"class": "RecordingBehaviour", "fields": {"mName": "idle"}}]},
        {"name": "walk", "repeats": true, "seconds": 2, "pose": {"phase": [0, 4]}},
        {"name": "hit", "seconds": 0.5, "behaviours": [{"class": "RecordingBehaviour", "fields": {"mName": "hit"}}]}],
        "ways": ["idle > walk: speed > 1", "* > hit: hit", "hit > idle: after 1"]})", "test");
    object.runAwake();
    sRecordedCalls.clear();
    frames(1, 0.1f);  // the animator starts in the frame after its creation
    animator.set(parameterId("speed"), 2);
    frames(11, 0.1f);
    EXPECT_EQ(animator.state(), "walk");
    EXPECT_NEAR(figure.phase, 2, 0.01f);
    animator.set(parameterId("hit"), 1);
    animator.set(parameterId("speed"), 0);
    frames(7, 0.1f);
    EXPECT_EQ(animator.state(), "idle");
    EXPECT_EQ(animator.get(parameterId("hit")), 0);  // a trigger resets when a transition has used it
    EXPECT_EQ(sRecordedCalls, "idle+ 0.1 0.2 idle- hit+ 0.2 0.4 0.6 0.8 1.0 hit- idle+ 0.1 ");

    sRecordedCalls.clear();  // disabling the object leaves the state, and enabling it starts again
    object.setActive(false);
    object.setActive(true);
    frames(1, 0.1f);
    EXPECT_EQ(sRecordedCalls, "idle- idle+ 0.1 ");
}

/// A state that a behaviour enters is kept: the transition that was due in the same frame would leave it again.
TEST_F(AnimatorTest, PlayReplacesADueTransition) {
    SceneObject& object = SceneObject::createDeferred("figure", nullptr, true);
    auto& animator = *new Animator;
    object.attachDeferred(&animator, updatesOf<Animator>());
    animator.stateMachine = AnimationStateMachine::parse(R"({"states": [
        {"name": "hit", "behaviours": [{"class": "RecordingBehaviour", "fields": {"mName": "hit", "mNext": "die"}},
                                       {"class": "RecordingBehaviour", "fields": {"mName": "second"}}]},
        {"name": "idle"}, {"name": "die"}], "ways": ["hit > idle: after 0"]})", "test");
    object.runAwake();
    sRecordedCalls.clear();
    frames(1, 0.1f);
    EXPECT_EQ(animator.state(), "die");
    EXPECT_EQ(sRecordedCalls, "hit+ second+ 0.1 hit- second- ") << "a behaviour is not updated after its exit";
}
