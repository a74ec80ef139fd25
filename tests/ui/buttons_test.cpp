#include "ui/buttons.h"

#include "game_test.h"

class ButtonsTest : public GameTest {
   protected:
    template <class T>
    T& make(const char* name = "button") {
        T& button = SceneObject::create(name).add<T>();
        button.OnClickEvent.AddListener([this] { ++clicks; });
        button.ControlRoot = &SceneObject::create("root");
        return button;
    }
    void press(ButtonBase& button, Vec2 from, Vec2 to) {
        PointerEvent event;
        event.position = from;
        button.OnPointerDown(&event);
        event.position = to;
        button.OnPointerUp(&event);
    }
    int clicks = 0;
};

TEST_F(ButtonsTest, AReleaseNearThePressIsAClick) {
    ButtonBase& button = make<ButtonBase>();
    press(button, {0, 0}, {30, 17});  // squared distance 1189; the limit is 1200
    EXPECT_EQ(clicks, 1);
    press(button, {0, 0}, {20, 28.2843f});
    press(button, {0, 0}, {34, 20});
    EXPECT_EQ(clicks, 1);
}

TEST_F(ButtonsTest, DelayedClickFiresOnceAndNotOnADisabledButton) {
    ButtonBase& button = make<ButtonBase>();
    button.ClickImmediate = false;
    frames(1);
    press(button, {}, {});
    press(button, {}, {});  // ignored while the first click is pending
    frames(2, 0.1f);
    EXPECT_EQ(clicks, 0);
    frames(1, 0.1f);
    EXPECT_EQ(clicks, 1);
    press(button, {}, {});
    button.setEnabled(false);
    button.setEnabled(true);
    frames(10, 0.1f);
    EXPECT_EQ(clicks, 1);
}

TEST_F(ButtonsTest, PressAnimationRunsWhilePaused) {
    ButtonMove& button = make<ButtonMove>();
    Transform& root = button.ControlRoot->transform();
    button.DownCure.keys = {{0, 0}, {0.1f, 1}};
    loop().setTimeScale(0);
    frames(1);
    PointerEvent event;
    button.OnPointerDown(&event);
    frames(3, 0.05f);
    EXPECT_EQ(root.localPosition(), (Vec3{0, -10, 0}));
    button.OnPointerUp(&event);  // without a curve the button jumps back
    EXPECT_EQ(root.localPosition(), Vec3());
    button.DownCure.keys.pop_back();
    button.OnPointerDown(&event);
    frames(3, 0.05f);
    EXPECT_EQ(root.localPosition(), Vec3()) << "a curve with one key does not move the button";
}

TEST_F(ButtonsTest, CanvasObjectIsHitAtItsPosition) {
    SceneObject& object = SceneObject::create("flat");
    object.add<RectTransform>().sizeDelta = {200, 100};
    object.transform().setLocalPosition({100, 50, 0});
    auto& button = object.add<canvas::Button>();
    button.onClick.AddListener([this] { ++clicks; });
    frames(2);
    ui::Root& root = ui::Root::get();
    for (const Vec2 at : {Vec2{740, 310}, {640, 360}, {839, 261}}) {  // the button's centre is at 640 + 100, 360 - 50
        root.touchBegin(0, at.x, at.y);
        root.touchEnd(0, at.x, at.y);
    }
    EXPECT_EQ(clicks, 2);
}
