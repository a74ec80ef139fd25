#include <SDL_image.h>

#include <fstream>
#include <sstream>

#include "game_test.h"
#include "platform/assets.h"
#include "platform/script.h"
#include "platform/visual.h"
#include "view/window.h"

static std::string contentOf(const std::string& file) {
    std::stringstream bytes;
    bytes << std::ifstream(file, std::ios::binary).rdbuf();
    return bytes.str();
}

class ViewTest : public GameTest {
   protected:
    ViewTest() {
        auto& camera = SceneObject::create("camera").add<Camera>();
        camera.fieldOfView = 20;
        camera.transform().localPosition = {0, 1, -24};
    }
    SceneObject& place(const std::string& name, Vec3 at, float yaw = 180) {
        SceneObject& made =
            Template::parse(contentOf(PROJECT_DIR "/content/templates/" + name + ".json"), name)->instantiate();
        made.transform().localPosition = at;
        made.transform().localRotation = Quat::euler({0, yaw, 0});
        return made;
    }
    struct Pixel {
        int red, green, blue;
    };
    /// What is seen, by place.
    std::function<Pixel(int x, int y)> shoot(const std::string& name = "a.png") {
        frames(1);
        window->savePicture(path(name));
        std::shared_ptr<SDL_Surface> picture(IMG_Load(path(name).c_str()), SDL_FreeSurface);
        return [picture](int x, int y) {
            const auto* pixel = static_cast<uint8_t*>(picture->pixels) + y * picture->pitch + x * 3;
            return Pixel{pixel[0], pixel[1], pixel[2]};
        };
    }
    Script script;
    std::unique_ptr<Window> window = Window::open(1280, 720, true);
};

TEST_F(ViewTest, DrawsBackdropThenSceneThenInterface) {
    const auto isBlue = [](Pixel pixel) { return pixel.blue > pixel.red + 80; };
    const auto isRed = [](Pixel pixel) { return pixel.red > 250 && pixel.green < 5; };
    place("backdrop", {});
    SceneObject& hero = place("hero", {});
    const auto bare = shoot();
    EXPECT_TRUE(isBlue(bare(655, 364))) << "the robe before the sky";
    EXPECT_FALSE(isBlue(bare(755, 364)));

    auto& panel = ui::make<ui::Shape>();
    panel.setSize(645, 720);
    panel.top = {1, 0, 0, 1};
    ui::Root::get().add(&panel);
    const auto half = shoot();
    EXPECT_TRUE(isRed(half(640, 364))) << "the panel before the hero";
    EXPECT_TRUE(isBlue(half(655, 364)));

    hero.destroy();
    frames(1);
    EXPECT_FALSE(isBlue(shoot()(655, 364)));
}

TEST_F(ViewTest, SamePictureToTheByte) {
    place("backdrop", {});
    place("hut", {});
    auto& text = ui::make<ui::Text>();
    text.setText("云上小剑 Little Sword 🗡");
    text.setSize(400, 40);
    ui::Root::get().add(&text);
    shoot("a.png");
    window.reset();
    window = Window::open(1280, 720, true);
    shoot("b.png");
    EXPECT_TRUE(contentOf(path("a.png")) == contentOf(path("b.png")));
}
