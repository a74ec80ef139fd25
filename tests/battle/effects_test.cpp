#include "battle/camera_mgr.h"
#include "game_test.h"
#include "platform/scene/template.h"
#include "platform/scene/visual.h"

static SceneObject& made(const std::string& json) { return Template::parse(json, "test.json")->instantiate(); }

/// Of two shakes the stronger is seen, until its time is over and it has faded.
TEST_F(GameTest, ACameraShakesAsLongAsSomethingShakesIt) {
    SceneObject& eye = made(R"({"components": [{"class": "Camera"}, {"class": "CameraShake", "fields": {
        "mShakeLevelLst": [{"ShakeAmount": 1, "ShakeTime": 1}, {"ShakeAmount": 4, "ShakeTime": 0.2}]}}]})");
    CameraShake& shake = *eye.get<CameraShake>();
    const auto widest = [&](int count) {
        float most = 0;
        for (int i = 0; i < count; ++i) {
            frames(1);
            most = std::max(most, std::abs(eye.get<Camera>()->center.x - 0.5f));
        }
        return most;
    };
    for (const int32_t none : {-1, 2}) shake.ShakeLevel(none);
    EXPECT_EQ(widest(10), 0);
    shake.ShakeLevel(0);
    shake.ShakeLevel(1);
    const float strong = widest(10);
    widest(20);  // it fades by 10 a second
    const float weak = widest(15);
    EXPECT_GT(strong, 2 * weak);
    EXPECT_GT(weak, 0);
    widest(15);
    EXPECT_EQ(widest(10), 0);
}

TEST_F(GameTest, ATrailBeginsWhereItsThingIsUsedAgain) {
    SceneObject& sword = made(R"({"components": [{"class": "Ribbon", "fields": {"trail": 1}},
        {"class": "TrailController", "fields": {"mRender": ""}}]})");
    Component& trail = *sword.components()[1];
    frames(2);
    EXPECT_TRUE(trail.running());
    sword.setActive(false);
    frames(1);
    sword.setActive(true);
    frames(1);
    EXPECT_FALSE(trail.running());
    frames(1);
    EXPECT_TRUE(trail.running());
}

TEST_F(GameTest, ABillboardKeepsItsLeanToTheCamera) {
    SceneObject& eye = made(R"({"components": [{"class": "Camera"}]})");
    SceneObject& sign = made(R"({"transform": {"rotation": [0, 0, 30]}, "components": [{"class": "Billboard"}]})");
    const Quat lean = sign.transform().localRotation();
    for (const float angle : {0.0f, 1.0f, 2.0f}) {
        eye.transform().setRotation(Quat::about({0, 1, 0}, angle));
        frames(2);
        EXPECT_EQ(sign.transform().rotation(), eye.transform().rotation() * lean);
    }
}
