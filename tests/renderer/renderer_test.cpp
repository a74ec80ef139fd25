/*
 * Draws scenes and UI in a real window and checks single pixels, stored reference images or two
 * screenshots against each other; some tests push SDL events instead and read a log kept by a
 * script. screenshot() runs game frames, saves a picture and returns a reader for its pixels, so
 * pictures of several moments can be compared. The device, the UI root and the lists of effects
 * and figures are global, so the tests change what the window draws without passing it along.
 */
#include <SDL_image.h>

#include <fstream>
#include <sstream>

#include "game_test.h"
#include "content_builder/template_composer.h"
#include "platform/files/assets.h"
#include "platform/files/storage.h"
#include "platform/media/video_playback.h"
#include "platform/system/device.h"
#include "platform/scene/effect.h"
#include "platform/scene/template.h"
#include "platform/scene/renderables.h"
#include "platform/scripts/script.h"
#include "platform/ui/font.h"
#include "ui/blur_filter.h"
#include "renderer/reference_image.h"
#include "renderer/render_batch.h"
#include "renderer/window.h"

// Reads in binary mode, so the bytes stay unchanged. A file that can't be opened gives an empty
// text.
static std::string contentOf(const std::string& file) {
    std::stringstream bytes;
    bytes << std::ifstream(file, std::ios::binary).rdbuf();
    return bytes.str();
}

class RendererTest : public GameTest {
   protected:
    RendererTest() {
        // The link needs an absolute target, because a relative one would be resolved from the
        // folder of the link.
        std::filesystem::create_directory_symlink(std::filesystem::absolute("content"), folder / "Resources");
        device().packagedFolder = path("");
    }
    // The screen size is global and would otherwise carry over to the next test.
    ~RendererTest() override { resize(1280, 720); }
    void resize(int width, int height) {
        device().screenWidth = width;
        device().screenHeight = height;
        ui::Root::get().resizeToScreen();
    }
    // The camera looks along the z axis from a height of 1, so a point at {0, 1, 0} appears in the
    // middle of the screen, at pixel (640, 360).
    void addCamera() {
        auto& camera = SceneObject::create("camera").add<Camera>();
        camera.fieldOfView = 20;
        camera.transform().setLocalPosition({0, 1, -24});
    }
    std::shared_ptr<Template> load(const std::string& file) {
        // The path is relative, so the tests must be started in the folder that contains content.
        const auto read = [](const std::string& name) { return contentOf("content/" + name); };
        return Template::parse(composeTemplate(file, read), file);
    }
    SceneObject& addModel(const std::string& name, Vec3 at, float yaw = 180) {
        SceneObject& model = load("templates/" + name + ".json")->instantiate();
        model.transform().setLocalPosition(at);
        model.transform().setLocalRotation(Quat::fromEuler({0, yaw, 0}));
        return model;
    }
    struct Pixel {
        int red, green, blue;
    };
    /// Draws some frames, saves a screenshot, and returns a function that reads its pixels.
    std::function<Pixel(int x, int y)> screenshot(const std::string& name = "a.png", int after = 1) {
        // With after = 0 no game frame runs, so several screenshots can show the same moment.
        frames(after);
        window->saveScreenshot(path(name));
        std::shared_ptr<SDL_Surface> picture(IMG_Load(path(name).c_str()), SDL_FreeSurface);
        // The function holds a share of the picture. It stays usable after the file is overwritten
        // by a later screenshot.
        return [picture](int x, int y) {
            // Expects three bytes per pixel in the order red, green, blue, and coordinates inside
            // the picture.
            const auto* pixel = static_cast<uint8_t*>(picture->pixels) + y * picture->pitch + x * 3;
            return Pixel{pixel[0], pixel[1], pixel[2]};
        };
    }
    ScriptEngine script;
    std::unique_ptr<Window> window = Window::open(1280, 720, true);
};

TEST_F(RendererTest, DrawsBackdropThenSceneThenInterface) {
    const auto isBlue = [](Pixel pixel) { return pixel.blue > pixel.red + 80; };
    const auto isRed = [](Pixel pixel) { return pixel.red > 250 && pixel.green < 5; };
    addCamera();
    addModel("backdrop", {});
    SceneObject& hero = addModel("hero", {});
    const auto withoutUi = screenshot();
    EXPECT_TRUE(isBlue(withoutUi(655, 364))) << "the model covers the backdrop";
    EXPECT_FALSE(isBlue(withoutUi(755, 364)));

    auto& panel = ui::createElement<ui::Shape>();
    // The panel ends at x = 645, between the two pixels checked below. Both show the model without
    // the panel, so only the first may change.
    panel.setSize(645, 720);
    panel.top = {1, 0, 0, 1};
    ui::Root::get().add(&panel);
    const auto withUi = screenshot();
    EXPECT_TRUE(isRed(withUi(640, 364))) << "the UI covers the model";
    EXPECT_TRUE(isBlue(withUi(655, 364)));

    hero.destroy();
    frames(1);
    EXPECT_FALSE(isBlue(screenshot()(655, 364)));
}

/// If another window takes the focus while the mouse button is held, the release belongs to no touch. If that window receives
/// the release, SDL drops the next press.
TEST_F(RendererTest, TouchesEndWithTheFocus) {
    script.run(R"(log = '' button = UI.Button() button:SetSize(1280, 720) UI.Root:AddChild(button)
        button.onClick:Add(function() log = log .. 'click ' end)
        UI.Root.onTouchEnd:Add(function() log = log .. 'end ' end))", "test");
    // The log is not cleared between calls, so each expected text contains the earlier ones and
    // shows that nothing was added twice.
    const auto logAfter = [&](std::initializer_list<SDL_Event> events) {
        for (SDL_Event event : events) SDL_PushEvent(&event);
        window->readInput();
        return toText(script.global("log"));
    };
    const auto button = [](uint32_t type) {
        return SDL_Event{.button = {.type = type, .button = SDL_BUTTON_LEFT, .x = 9, .y = 9}};
    };
    const auto focus = [](uint8_t change) { return SDL_Event{.window = {.type = SDL_WINDOWEVENT, .event = change}}; };
    EXPECT_EQ(logAfter({button(SDL_MOUSEBUTTONDOWN), focus(SDL_WINDOWEVENT_FOCUS_LOST)}), "end ");
    // The touch has already ended with the focus, so this release must add neither an end nor a
    // click.
    EXPECT_EQ(logAfter({focus(SDL_WINDOWEVENT_FOCUS_GAINED), button(SDL_MOUSEBUTTONUP)}), "end ");
    EXPECT_EQ(logAfter({button(SDL_MOUSEBUTTONDOWN), focus(SDL_WINDOWEVENT_FOCUS_LOST)}), "end end ");
    // Reading input without events lets the window notice that the button is up, so the lost touch
    // is over for good.
    EXPECT_EQ(logAfter({}), "end end ") << "the system reports the button as released";
    // Here a release arrives without a press. As the button was known to be up, the press must
    // have been dropped, and the release counts as a whole click. In the earlier case no input was
    // read in between, so the release was ignored.
    EXPECT_EQ(logAfter({focus(SDL_WINDOWEVENT_FOCUS_GAINED), button(SDL_MOUSEBUTTONUP)}), "end end end click ");

    // SDL gives finger positions as parts of the window size: 0.1 is x = 128 and y = 72, which
    // lies on the button.
    const auto finger = [](uint32_t type) { return SDL_Event{.tfinger = {.type = type, .fingerId = 3, .x = 0.1f, .y = 0.1f}}; };
    script.run("log = ''", "test");
    EXPECT_EQ(logAfter({finger(SDL_FINGERDOWN), focus(SDL_WINDOWEVENT_FOCUS_LOST)}), "end ") << "a call takes the focus";
    EXPECT_EQ(logAfter({focus(SDL_WINDOWEVENT_FOCUS_GAINED), finger(SDL_FINGERUP)}), "end ");
}

/// A held Enter would otherwise confirm each window that its first press opens.
TEST_F(RendererTest, HeldKeysRepeatOnlyToEditTexts) {
    script.run(R"(log = '' UI.Root.onKey:Add(function(event) log = log .. event.data .. ' ' end)
        field = UI.Input() field.text = 'cloud' field.onSubmit:Add(function() log = log .. 'submit ' end))", "test");
    // Sends one first press and two repeats, all waiting in the queue before the input is read
    // once.
    const auto hold = [&](SDL_Keycode code) {
        for (const uint8_t repeat : {0, 1, 1}) {
            SDL_Event event{.key = {.type = SDL_KEYDOWN, .repeat = repeat, .keysym = {.sym = code}}};
            SDL_PushEvent(&event);
        }
        window->readInput();
        return toText(script.global("log"));
    };
    // No field has the focus yet, so the key goes to the root, and only its first press.
    EXPECT_EQ(hold(SDLK_RETURN), "Enter ");
    script.run("field:Focus() log = '' ", "test");
    // The focused field takes the key: it submits once and the root logs nothing.
    EXPECT_EQ(hold(SDLK_RETURN), "submit ");
    hold(SDLK_END);
    // Backspace does repeat in a field. With the cursor at the end, three presses turn "cloud"
    // into "cl".
    hold(SDLK_BACKSPACE);
    script.run("log = field.text", "test");
    EXPECT_EQ(toText(script.global("log")), "cl");
}

TEST_F(RendererTest, BlurAffectsOnlyItsElement) {
    const auto add = [](float x, float width, Color color) {
        auto& shape = ui::createElement<ui::Shape>();
        shape.setSize(width, 720);
        shape.setPlace(x, 0);
        shape.top = color;
        return &shape;
    };
    ui::Root& root = ui::Root::get();
    root.add(add(0, 400, {1, 0, 0, 1}));
    auto& group = ui::createElement<ui::Group>();
    // The group covers the whole screen, including the red shape's edge at x = 400, though its
    // only child spans 600 to 800. A blur of everything in the group's area would soften that edge
    // too.
    group.setSize(1280, 720);
    group.add(add(600, 200, {1, 1, 1, 1}));
    root.add(&group);
    const auto filter = std::make_shared<UI_BlurFilter>();
    filter->blurSize = 2;
    filter->setTarget(&group);
    const auto picture = screenshot();
    EXPECT_EQ(picture(398, 300).red, 255) << "elements behind the blurred one keep sharp edges";
    EXPECT_EQ(picture(402, 300).red, 0);
    // This point is 100 pixels from either edge of the white shape, too far for the blur to reach.
    // The next two points lie 6 pixels outside and inside its left edge.
    EXPECT_EQ(picture(700, 300).green, 255);
    EXPECT_GT(picture(594, 300).green, 10) << "the blurred element has soft edges";
    EXPECT_LT(picture(606, 300).green, 245);
}

TEST_F(RendererTest, CommonComponentsMatchTheReference) {
    addModel("backdrop", {});
    for (const std::string language : {"cn", "en"}) {
        // Set before the script runs, so that the components are created in this language.
        script.run("LANGUAGE = '" + language + "'", "test");
        script.run(contentOf("tests/platform/common_components.lua"), "common_components.lua");
        frames(20);
        EXPECT_TRUE(matchesReference(*window, "tests/renderer/reference_images/common-components-" + language + ".png"));
        // The root outlives the loop pass, so the elements of the first language would also appear
        // in the second picture.
        ui::Root::get().removeAll();
    }
    EXPECT_EQ(problems, std::vector<std::string>());
}

TEST_F(RendererTest, LobbySceneMatchesTheReference) {
    load("scenes/lobby.json")->instantiate();
    // The hero is placed under a node of the lobby, so the lobby has to be instantiated first.
    load("templates/hero_sword.json")->instantiate(SceneObject::find("stages")->transform().find("island/hero"));
    EXPECT_TRUE(matchesReference(*window, "tests/renderer/reference_images/island.png"));
}

/// The renderer leaves out faces that other boxes of the same model hide, but keeps all faces of a model that waves. Both must
/// look the same.
TEST_F(RendererTest, HiddenFaceRemovalChangesNothing) {
    auto& camera = SceneObject::create("camera").add<Camera>();
    camera.fieldOfView = 30;
    camera.transform().setLocalPosition({0, 22, -19});
    camera.transform().setLocalRotation(Quat::fromEuler({48, 0, 0}));
    int count = 0;
    for (const std::string& file : listFiles("content/templates/monsters")) {
        if (file.starts_with("boss")) continue;
        // Nine models per row, 2 units apart and centred on x = 0. Model 10 stands in column 1 of
        // row 1, at x = -6 and z = -2.
        const Vec3 place{static_cast<float>(count % 9) * 2 - 8, 0, static_cast<float>(count / 9) * 2 - 4};
        // The angle grows by 50 degrees per model, so the camera sees them from many sides.
        addModel("monsters/" + file.substr(0, file.find('.')), place, static_cast<float>(count * 50));
        ++count;
    }
    // With an empty or nearly empty folder the comparison below would prove little.
    ASSERT_GT(count, 25);
    for (const float raise : {0.0f, 0.8f}) {
        for (BoxFigure* figure : BoxFigure::all()) figure->raise = raise;
        for (int i = 0; i < count / 4; ++i) screenshot("a.png", 0);  // until the hidden faces of all models are known
        const auto withoutHidden = screenshot("a.png", 0);
        // Any wave turns the removal off for a model, but one this small moves nothing visibly.
        // Both pictures therefore show the same pose, and the value is taken back for the next
        // round.
        for (BoxFigure* figure : BoxFigure::all()) figure->wave += 1e-6f;
        const auto withAllFaces = screenshot("b.png", 0);
        for (BoxFigure* figure : BoxFigure::all()) figure->wave -= 1e-6f;
        int visible = 0, different = 0;
        for (int y = 0; y < 720; ++y)
            for (int x = 0; x < 1280; ++x) {
                // The top left corner stands for the empty background; pixels whose red differs
                // from it count as part of a model.
                const Pixel a = withoutHidden(x, y), b = withAllFaces(x, y), ground = withAllFaces(0, 0);
                visible += b.red != ground.red;
                different += std::abs(a.red - b.red) + std::abs(a.green - b.green) + std::abs(a.blue - b.blue) > 20;
            }
        EXPECT_GT(visible, 50000);
        // At most one in 500 model pixels may differ, fewer than 100 of 50000. Relating it to the
        // visible pixels keeps the large background from hiding errors.
        EXPECT_LT(different, visible / 500);
    }
}

TEST_F(RendererTest, ObjectsBehindFadedModelsAreVisible) {
    addCamera();
    const auto wall = [](Vec3 at, Color color) {
        auto& figure = SceneObject::create("wall").add<BoxFigure>();
        figure.boxes = {std::make_shared<Box>()};
        figure.boxes[0]->size = {2, 2, 1};
        figure.boxes[0]->color = color;
        figure.transform().setLocalPosition(at);
        return &figure;
    };
    // The blue wall stands 4 units behind the red one and both cover the middle of the screen, so
    // the pixel there shows which of them is drawn.
    wall({0, 1, 4}, {0, 0, 1});
    BoxFigure* const near = wall({0, 1, 0}, {1, 0, 0});
    const Pixel solid = screenshot()(640, 360);
    EXPECT_GT(solid.red, 100);
    EXPECT_EQ(solid.blue, 0);
    // Even at full fade a little red has to remain, while the blue of the wall behind comes
    // through. If the faded wall still hid what is behind it, blue would stay at 0.
    near->fade = 1;
    const Pixel faded = screenshot()(640, 360);
    EXPECT_GT(faded.red, 10);
    EXPECT_LT(faded.red, solid.red / 2);
    EXPECT_GT(faded.blue, 80);
}

/// Effects of the player fade when they cover much of the screen, wherever the camera is.
TEST_F(RendererTest, LargeEffectsFadeEverywhere) {
    addCamera();
    SceneObject& object = SceneObject::create("field");
    // Paused, so that time doesn't change the effect between the screenshots that are compared.
    object.add<Effect>().isPaused = true;
    auto& mark = object.add<Mark>();
    mark.facesCamera = true;
    mark.radius = {4, 4};
    mark.colors = {{1, 0, 0, 1}};
    const auto green = [&](float x) {  // of the background, which shows through
        // Camera and effect move together, so the picture must be the same at 0 and at 300. A fade
        // computed from world coordinates instead of the view would differ.
        Camera::main()->transform().setLocalPosition({x, 1, -24});
        object.transform().setLocalPosition({x, 1, 0});
        return screenshot()(640, 360).green;
    };
    const int atOrigin = green(0);
    // The mark is pure red, so green can only come from behind it; more green means a stronger
    // fade.
    EXPECT_GT(atOrigin, 50);
    EXPECT_EQ(green(300), atOrigin);
    mark.radius = {1, 1};
    EXPECT_LT(green(0), 5) << "a small effect is opaque";
}

TEST_F(RendererTest, ShaderErrorsAreReported) {
    const std::string version = "#version 330 core\n";
    const std::string vertexShader = version + "out vec2 uv; void main() { uv = vec2(0.0); gl_Position = vec4(0.0); }";
    // The first shader fails to compile because a semicolon is missing. The second is valid alone
    // but reads uv as vec3 while the vertex shader writes vec2, so it fails only when the two are
    // linked.
    for (const char* fragmentShader : {"in vec2 uv; out vec4 result; void main() { result = 1 }",
                                       "in vec3 uv; out vec4 result; void main() { result = vec4(uv, 1.0); }"})
        EXPECT_THROW(RenderBatch(vertexShader, version + fragmentShader, 4, {}), InvalidOperation) << fragmentShader;
}

TEST_F(RendererTest, CubeParticlesAreDrawn) {
    addCamera();
    auto& sparks = SceneObject::create("petals").add<Sparks>();
    sparks.form = Sparks::Form::Cube;
    sparks.count = 1;
    // The single particle sits at the point the camera looks at, so the middle pixel must hit it.
    sparks.center = {0, 1, 0};
    sparks.radius = 1;
    sparks.reach = 0;
    sparks.colors = {{1, 0, 0, 1}};
    const Pixel middle = screenshot()(640, 360);
    EXPECT_GT(middle.red, middle.green + 80);
}

/// The third frame of an unchanged UI is drawn from the cached second frame.
TEST_F(RendererTest, CachedUiMatchesTheFirstFrame) {
    Fonts::get().loadFont("dejavu/DejaVuSansMono.ttf");
    addModel("backdrop", {});
    auto& panel = ui::createElement<ui::Shape>();
    panel.setSize(300, 100);
    panel.setPlace(50, 50);
    // Half transparent, so the backdrop shows through and a cached copy that is blended
    // differently would be noticed.
    panel.top = {1, 1, 1, 0.5f};
    ui::Root::get().add(&panel);
    auto& text = ui::createElement<ui::Text>();
    text.setText("Little Sword 🗡");
    text.setSize(400, 40);
    ui::Root::get().add(&text);
    const auto first = screenshot("a.png");
    const auto countDifferences = [&](const auto& picture) {
        int different = 0;
        for (int y = 0; y < 720; ++y)
            for (int x = 0; x < 1280; ++x) {
                const Pixel a = first(x, y), b = picture(x, y);
                // The three channel differences are added up, and a sum of up to 6 passes as
                // rounding.
                different += std::abs(a.red - b.red) + std::abs(a.green - b.green) + std::abs(a.blue - b.blue) > 6;
            }
        return different;
    };
    screenshot("b.png");
    EXPECT_EQ(countDifferences(screenshot("c.png")), 0);
    // Equal widths leave the layout as it was, so the cache must be renewed because of the font
    // itself.
    Fonts::get().loadFont("dejavu/DejaVuSansMono-Bold.ttf");
    EXPECT_GT(countDifferences(screenshot("font.png")), 100) << "a new font whose characters have the same widths";
    Fonts::get().loadFont("wqy/wqy-microhei.ttc");
    panel.top = {1, 0, 0, 1};
    // The point lies inside the panel, which spans 50 to 350 across and 50 to 150 down. Its new
    // colour has no green, so a high value would mean the old cached panel is still shown.
    EXPECT_LT(screenshot("d.png")(200, 120).green, 10);
}

TEST_F(RendererTest, RenderingIsDeterministic) {
    addModel("backdrop", {});
    addModel("hut", {});
    // Running effects would be at another moment in the second screenshot.
    for (Effect* effect : Effect::all()) effect->isPaused = true;
    auto& text = ui::createElement<ui::Text>();
    text.setText("云上小剑 Little Sword 🗡");
    text.setSize(400, 40);
    ui::Root::get().add(&text);
    screenshot("a.png");
    // The old window is closed before the next one opens. Assigning directly would open the new
    // one while the old still exists.
    window.reset();
    window = Window::open(1280, 720, true);
    screenshot("b.png");
    // Compares the whole files. EXPECT_TRUE keeps a failure from printing their binary contents.
    EXPECT_TRUE(contentOf(path("a.png")) == contentOf(path("b.png")));
}

TEST_F(RendererTest, ImagesCanBeLargerThanTheAtlas) {
    const auto image = std::make_shared<Texture>();
    image->width = image->height = 1;
    image->pixels = {0, 255, 0, 255};
    auto& loader = ui::createElement<ui::Loader>();
    loader.fit = ui::Fit::Stretch;
    // One green pixel is stretched to 2400 x 720, wider than the window, so the middle of the
    // screen still lies inside it.
    loader.setSize(2400, 720);
    loader.setTexture(image);
    ui::Root::get().add(&loader);
    EXPECT_EQ(screenshot()(640, 360).green, 255);
}

TEST_F(RendererTest, VideoShowsItsLatestFrame) {
    const auto screen = std::make_shared<VideoTexture>();
    auto& loader = ui::createElement<ui::Loader>();
    loader.setSize(1280, 720);
    loader.setTexture(screen);
    ui::Root::get().add(&loader);
    const auto show = [&](int width, std::vector<uint8_t> color) {
        screen->width = width;
        screen->height = 9;
        screen->pixels.clear();
        for (int i = 0; i < width * 9; ++i) screen->pixels.insert(screen->pixels.end(), color.begin(), color.end());
        // The first two frames have the same size and the same texture object, so the counter is
        // what tells them apart from a frame already shown.
        ++screen->frameCount;
        const Pixel middle = screenshot()(640, 360);
        return std::vector{middle.red, middle.green, middle.blue};
    };
    // Drawing a texture without size or pixels must do no harm, and the frames that follow must
    // still appear.
    screenshot();  // a video that has not started
    EXPECT_THAT(show(16, {255, 0, 0, 255}), testing::ElementsAre(255, 0, 0));
    EXPECT_THAT(show(16, {0, 255, 0, 255}), testing::ElementsAre(0, 255, 0));
    EXPECT_THAT(show(12, {0, 0, 255, 0}), testing::ElementsAre(0, 0, 255)) << "a frame of another size; alpha is ignored";
}
