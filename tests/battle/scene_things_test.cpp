// What stands in a scene besides the battle: grass that makes room, and things that scripts move.
#include "battle/battle_test.h"
#include "battle/map/scene_grass.h"
#include "platform/scene/animator.h"
#include "platform/scene/template.h"
#include "platform/scripts/script.h"

static SceneObject& made(const std::string& json) { return Template::parse(json, "test.json")->instantiate(); }

/// Two builds hide a patch; it comes back when both are gone, also where it lies across squares.
TEST_F(GameTest, GrassMakesRoomForWhatIsBuilt) {
    const auto patch = [](float x) -> SceneObject& {
        return made(R"({"transform": {"position": [)" + std::to_string(x) + R"(, 0, 3]}, "components": [{"class": "SceneStatic.SceneGrass"}]})");
    };
    const SceneObject &inOne = patch(4), &acrossTwo = patch(7.5f);
    const auto seen = [&] { return std::pair{inOne.active(), acrossTwo.active()}; };
    SceneItemMgr& all = SceneItemMgr::GetInstance();
    const Bounds touches({2.25f, 0, 3}, {2, 1, 1}), wide({6, 0, 3}, {8, 1, 1}), beside({1.9f, 0, 3}, {2, 1, 1});
    all.AddBuild(beside);
    EXPECT_EQ(seen(), std::pair(true, true));
    all.AddBuild(touches);
    EXPECT_EQ(seen(), std::pair(false, true));
    all.AddBuild(wide);
    all.RemoveBuild(touches);
    EXPECT_EQ(seen(), std::pair(false, false));
    all.RemoveBuild(wide);
    EXPECT_EQ(seen(), std::pair(true, true));
    all.Clear();
    all.AddBuild(wide);
    EXPECT_EQ(seen(), std::pair(true, true));
}

/// Each kind does what it can and takes no notice of the rest.
TEST_F(BattleTest, ScriptsMoveThingsOfAScene) {
    SceneObject& fence = made(R"({"components": [{"class": "FenceItem", "fields": {"mLeft": "l", "mDown": "d", "mRight": "r", "mUp": "u"}}],
        "children": [{"name": "l"}, {"name": "d"}, {"name": "r"}, {"name": "u"}]})");
    SceneObject& lamp = made(R"({"components": [{"class": "Animator"}, {"class": "MapAnimatorItem", "fields": {"mAnimator": ""}}]})");
    Animator& animator = *lamp.get<Animator>();
    animator.motions = Motions::parse(R"({"flags": ["open"], "triggers": ["on"], "states": [{"name": "dark"}, {"name": "bright"}],
        "ways": ["dark > bright: on", "bright > dark: open"]})", "lamp.json");
    animator.onAwake();
    animator.onEnable();
    Script script;
    const auto run = [&script](SceneObject& on, const std::string& code) { script.run("local it = ... " + code, "test.lua", {on.components().back()}); };

    const auto sides = [&fence] {
        std::string seen;
        for (const Transform* side : fence.transform().children())
            if (side->object().active()) seen += side->object().name;
        return seen;
    };
    for (const auto& [mask, shown] : {std::pair{5, "lr"}, {0, ""}, {15, "ldru"}, {8, "u"}}) {
        run(fence, "it:UpdateRenderType(" + std::to_string(mask) + ") it:SetAnimTrigger(1)");
        EXPECT_EQ(sides(), shown);
    }

    run(lamp, "it:SetOn(true)");
    frames(2);
    EXPECT_EQ(animator.state(), "bright");
    run(lamp, "it:SetAnimBool(24, true)");  // "open", by its place in the list of all
    frames(2);
    EXPECT_EQ(animator.state(), "dark");
    run(lamp, "it:SetOn(false)");
    frames(10);
    EXPECT_TRUE(animator.enabled());  // it plays for a moment
    frames(10);
    EXPECT_FALSE(animator.enabled());
    run(lamp, "it:SetOn(false) it:SetOn(true)");
    frames(20);
    EXPECT_TRUE(animator.enabled());
}
