// Components of dungeon scenes: grass under buildings, fading trees, objects that scripts move, light maps.
#include "battle/battle_test.h"
#include "battle/map/scene_grass.h"
#include "platform/scene/baked_light.h"
#include "platform/scene/animator.h"
#include "platform/scene/template.h"
#include "platform/scripts/script.h"

static SceneObject& instantiate(const std::string& json) { return Template::parse(json, "test.json")->instantiate(); }

/// Grass is hidden while any building covers it, also where it lies across two cells of the grid.
TEST_F(GameTest, GrassHidesUnderBuildings) {
    const auto patch = [](float x) -> SceneObject& {
        return instantiate(R"({"components": [{"class": "SceneStatic.SceneGrass"}], "transform": {"position": [)" +
                           std::to_string(x) + ", 0, 3]}}");
    };
    const SceneObject &inOne = patch(4), &acrossTwo = patch(7.5f);
    const auto visible = [&] { return std::pair{inOne.active(), acrossTwo.active()}; };
    SceneItemMgr& scenery = SceneItemMgr::GetInstance();
    const Bounds touches({2.25f, 0, 3}, {2, 1, 1}), wide({6, 0, 3}, {8, 1, 1}), beside({1.9f, 0, 3}, {2, 1, 1});
    scenery.AddBuild(beside);
    EXPECT_EQ(visible(), std::pair(true, true));
    scenery.AddBuild(touches);
    EXPECT_EQ(visible(), std::pair(false, true));
    scenery.AddBuild(wide);
    scenery.RemoveBuild(touches);
    EXPECT_EQ(visible(), std::pair(false, false));
    scenery.RemoveBuild(wide);
    EXPECT_EQ(visible(), std::pair(true, true));
    scenery.Clear();
    scenery.AddBuild(wide);
    EXPECT_EQ(visible(), std::pair(true, true));
}

/// The camera looks north from above. A tree in front of the hero fades; a bush is too low to hide the hero.
TEST_F(BattleTest, SceneryFadesInFrontOfTheHero) {
    Camera& camera = SceneObject::create("camera").add<Camera>();
    camera.transform().setLocalPosition({0, 25, -23.5f});
    camera.transform().setLocalRotation(Quat::lookRotation({0, -25, 23.5f}));
    LogicHero& hero = battle.hero();
    const auto plant = [](const char* height) {
        const SceneObject& object = instantiate(R"({"components": [{"class": "ClearView"}], "children": [
            {"name": "crown", "components": [{"class": "BoxFigure", "fields": {
                "boxes": [{"center": [0, 1, 0], "size": [2, )" + std::string(height) + ", 2]}]}}]}]}");
        return object.transform().find("crown")->object().get<BoxFigure>();
    };
    const BoxFigure &tree = *plant("2"), &bush = *plant("0.5");
    const std::pair<Vec3, float> cases[]{
        {{0, 0, 1.5f}, 1}, {{0, 0, -2}, 0}, {{0, 0, 1.5f}, 1}, {{3, 0, 1.5f}, 0}, {{0, 0, 9}, 0}};
    for (const auto& [place, fade] : cases) {
        hero.SetPos(place);
        frames(20);
        EXPECT_EQ(tree.fade, fade) << place.x << " " << place.z;
        EXPECT_EQ(bush.fade, 0);
    }
    tree.object().destroy();  // the sanitizers end the test if it is still used
    frames(2);
}

/// Each component supports some of the calls and ignores the others.
TEST_F(BattleTest, ScriptsCanMoveSceneObjects) {
    SceneObject& fence = instantiate(R"({"components": [
        {"class": "FenceItem", "fields": {"mLeft": "l", "mDown": "d", "mRight": "r", "mUp": "u"}}],
        "children": [{"name": "l"}, {"name": "d"}, {"name": "r"}, {"name": "u"}]})");
    SceneObject& lamp = instantiate(R"({"components": [
        {"class": "Animator"}, {"class": "MapAnimatorItem", "fields": {"mAnimator": ""}}]})");
    Animator& animator = *lamp.get<Animator>();
    animator.stateMachine = AnimationStateMachine::parse(R"({"flags": ["open"], "triggers": ["on"],
        "states": [{"name": "dark"}, {"name": "bright"}], "ways": ["dark > bright: on", "bright > dark: open"]})", "lamp.json");
    animator.onAwake();
    animator.onEnable();
    ScriptEngine script;
    const auto run = [&script](SceneObject& on, const std::string& code) {
        script.run("local it = ... " + code, "test.lua", {on.components().back()});
    };

    const auto sides = [&fence] {
        std::string names;
        for (const Transform* side : fence.transform().children())
            if (side->object().active()) names += side->object().name;
        return names;
    };
    for (const auto& [mask, shown] : {std::pair{5, "lr"}, {0, ""}, {15, "ldru"}, {8, "u"}}) {
        run(fence, "it:UpdateRenderType(" + std::to_string(mask) + ") it:SetAnimTrigger(1)");
        EXPECT_EQ(sides(), shown);
    }

    run(lamp, "it:SetOn(true)");
    frames(2);
    EXPECT_EQ(animator.state(), "bright");
    run(lamp, "it:SetAnimBool(24, true)");  // the parameter "open": scripts pass its number in EAnimParametor
    frames(2);
    EXPECT_EQ(animator.state(), "dark");
    run(lamp, "it:SetOn(false)");
    frames(10);
    EXPECT_TRUE(animator.enabled());  // plays for a moment before it is disabled
    frames(10);
    EXPECT_FALSE(animator.enabled());
    run(lamp, "it:SetOn(false) it:SetOn(true)");
    frames(20);
    EXPECT_TRUE(animator.enabled());
}

/// Each digit in `lightmapColor` is the brightness of a point, interpolated between points. The light map ends with its scene.
TEST_F(GameTest, LightMapEndsWithItsScene) {
    SceneObject& scene = instantiate(R"({"components": [{"class": "LightMap", "fields": {
        "lightMapDatas": [{"lightmapColor": ["08", "8f"]}, {"lightmapColor": ["00", "00"]}, {"lightmapColor": ["0x", "00"]}],
        "terrainData": {"lightmapScaleOffset": [4, 2, 10, 20]}}}]})");
    const auto light = [](float x, float z) { return bakedLight().brightnessAt({x, 3, z}); };
    EXPECT_FLOAT_EQ(light(10, 20), 0.5f);
    EXPECT_FLOAT_EQ(light(12, 20), 0.75f);
    EXPECT_FLOAT_EQ(light(14, 21), (1 + 1.4375f) / 2);
    EXPECT_FLOAT_EQ(light(9, 20), 0.5f);  // beyond the edge the value of the edge continues
    EXPECT_FLOAT_EQ(light(100, 20), 1);
    ScriptEngine script;
    const auto choose = [&](int map) {
        script.run("local light, map = ... light.terrainData.lightmapIndex = map light:ApplyLightMap()", "test.lua",
                   {scene.components().back(), map});
    };
    choose(1);
    EXPECT_FLOAT_EQ(light(14, 22), 0.5f);
    EXPECT_THROW(choose(2), std::exception);
    choose(7);  // light map 7 does not exist
    EXPECT_FLOAT_EQ(light(10, 20), 1);
    choose(0);
    scene.setActive(false);
    EXPECT_FLOAT_EQ(light(10, 20), 1);
}
