#include "battle/battle_test.h"
#include "battle/camera_mgr.h"
#include "battle/effects/effect_mgr.h"
#include "platform/scene/renderables.h"
#include "platform/scene/template.h"

static SceneObject& instantiate(const std::string& json) { return Template::parse(json, "test.json")->instantiate(); }

/// The stronger one of two camera shakes is visible until it has ended and faded.
TEST_F(GameTest, StrongestCameraShakeWins) {
    SceneObject& eye = instantiate(R"({"components": [{"class": "Camera"}, {"class": "CameraShake", "fields": {
        "mShakeLevelLst": [{"ShakeAmount": 1, "ShakeTime": 1}, {"ShakeAmount": 4, "ShakeTime": 0.2}]}}]})");
    CameraShake& shake = *eye.get<CameraShake>();
    const auto maximumOffset = [&](int count) {
        float offset = 0;
        for (int i = 0; i < count; ++i) {
            frames(1);
            offset = std::max(offset, std::abs(eye.get<Camera>()->center.x - 0.5f));
        }
        return offset;
    };
    for (const int32_t none : {-1, 2}) shake.ShakeLevel(none);
    EXPECT_EQ(maximumOffset(10), 0);
    shake.ShakeLevel(0);
    shake.ShakeLevel(1);
    const float strong = maximumOffset(10);
    maximumOffset(20);  // the strength fades by 10 per second
    const float weak = maximumOffset(15);
    EXPECT_GT(strong, 2 * weak);
    EXPECT_GT(weak, 0);
    maximumOffset(15);
    EXPECT_EQ(maximumOffset(10), 0);
}

TEST_F(GameTest, TrailRestartsWhenItsObjectIsReused) {
    SceneObject& sword = instantiate(R"({"components": [{"class": "Ribbon", "fields": {"trail": 1}},
        {"class": "TrailController", "fields": {"mRender": ""}}]})");
    Component& trail = *sword.components()[1];
    frames(2);
    EXPECT_TRUE(trail.isRunning());
    sword.setActive(false);
    frames(1);
    sword.setActive(true);
    frames(1);
    EXPECT_FALSE(trail.isRunning());
    frames(1);
    EXPECT_TRUE(trail.isRunning());
}

TEST_F(GameTest, BillboardKeepsItsTiltToTheCamera) {
    SceneObject& eye = instantiate(R"({"components": [{"class": "Camera"}]})");
    SceneObject& sign = instantiate(R"({"transform": {"rotation": [0, 0, 30]}, "components": [{"class": "Billboard"}]})");
    const Quat lean = sign.transform().localRotation();
    for (const float angle : {0.0f, 1.0f, 2.0f}) {
        eye.transform().setRotation(Quat::fromAxisAngle({0, 1, 0}, angle));
        frames(2);
        EXPECT_EQ(sign.transform().rotation(), eye.transform().rotation() * lean);
    }
}

/// An effect in the UI is rendered by its own camera only, and its slot can be used again.
TEST_F(BattleTest, EffectsPlayInTheUi) {
    battle.model(20, R"({"name": "omen", "components": [{"class": "EffectUIItem", "fields": {"totalTime": 0.3}}]})");
    battle.row<EffectConfig>({{"id", 1}, {"modelId", 20}});
    battle.row<EffectConfig>({{"id", 2}, {"modelId", 10}});
    ui::Root& root = ui::Root::get();
    auto& place = ui::createElement<ui::Group>();
    auto& model = ui::createElement<ui::Model>();
    root.add(&place);
    place.setPlace(100, 200);
    place.setSize(400, 300);
    const auto paintedCamera = [&root] {
        PaintList list;
        root.paintAll(list);
        return list.empty() ? nullptr : list.back().camera;
    };
    for (int i = 0; i < 2; ++i) {
        const EffectUIItem* const effect = EffectMgr::GetInstance().AddUIEffect(place, model, 1);
        const Camera* const camera = paintedCamera();
        ASSERT_TRUE(camera);
        const Vec3 at = camera->worldToScreen(effect->transform().position());
        EXPECT_NEAR(at.x, 300, 0.1f);
        EXPECT_NEAR(at.y, 500, 0.1f);
        EXPECT_EQ(Camera::main(), nullptr);
        frames(20);
        EXPECT_FALSE(paintedCamera());
    }
    EXPECT_EQ(EffectMgr::GetInstance().AddUIEffect(place, model, 2), nullptr);
    EXPECT_THAT(problems.back(), testing::HasSubstr("effect 2 has no `EffectUIItem`"));
}

/// An effect lasts for `totalTime` of its template, otherwise as long as its visible parts.
TEST_F(BattleTest, EffectsLastAsLongAsTheirTemplateSays) {
    const auto alive = [&](const std::string& fields) {
        const Ref<SceneObject> effect = &instantiate(R"({"components": [{"class": "EffectItem", "fields": {)" + fields + R"(}}],
            "children": [{"name": "look", "components": [{"class": "Effect", "fields": {"time": 0.3}}]}]})");
        return countPerFrame(6, [&] { return effect ? 1 : 0; });
    };
    EXPECT_EQ(alive(""), "110000");
    EXPECT_EQ(alive(R"("totalTime": 0.5)"), "111100");
    EXPECT_EQ(alive(R"("loop": true)"), "111111");
}
