#include "config/tables.h"
#include "video_renderer/video_writer.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "game_test.h"
#include "platform/files/assets.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"
#include "resource_server/local_web_server.h"
#include "ui/blur_filter.h"
#include "ui/fgui_adapter.h"
#include "ui/long_press_build_gesture.h"
#include "ui/pointer_handlers.h"
#include "ui/ui_manager.h"
#include "ui/video_component.h"

class UiHelpersTest : public GameTest {
   protected:
    UiHelpersTest() { ui::Root::get().resizeToScreen(); }
    ~UiHelpersTest() override {
        device().screenWidth = 1280;
        device().screenHeight = 720;
    }
    ui::Group& shown(float x, float y, float width, float height) {
        auto& group = ui::createElement<ui::Group>();
        group.opaque = true;
        group.setPlace(x, y);
        group.setSize(width, height);
        ui::Root::get().add(&group);
        return group;
    }
};

// ------------------------------------------------------------------ views

TEST_F(UiHelpersTest, ViewsComeAndGoFromTheTopOfTheStack) {
    std::filesystem::create_directories(folder / "Resources/templates");
    writeFile(path("Resources/templates/view.json"), R"({"name": "view", "components": [{"class": "ViewBase"}]})");
    writeFile(path("Resources/templates/other.json"), R"({"name": "other"})");
    device().packagedFolder = path("");
    ModelConfig::GetInstance().load("id\tbundle\tasset\tpreload\n\n\n1\tResources\ttemplates/view.json\t0\n"
                                    "2\tResources\ttemplates/other.json\t0\n");
    UIManager& views = UIManager::GetInstance();
    const auto setModel = [](EUITYPE type, int32_t model) { UIConfigs::GetUIConfig(type)->modelId = model; };
    setModel(EUITYPE::LOBBY, 1);
    setModel(EUITYPE::BuildSelect, 2);
    EXPECT_EQ(views.OpenUI(EUITYPE::BATTLE), nullptr) << "there is no model for it";
    EXPECT_EQ(views.OpenUI(EUITYPE::BuildSelect), nullptr) << "its model has no ViewBase";
    frames(1);
    EXPECT_EQ(SceneObject::find("other"), nullptr);
    setModel(EUITYPE::BuildSelect, 1);

    ViewBase* const lobby = views.OpenUI(EUITYPE::LOBBY);
    ASSERT_TRUE(lobby);
    EXPECT_EQ(views.OpenUI(EUITYPE::LOBBY), lobby);
    ViewBase* const build = views.OpenUI(EUITYPE::BuildSelect);
    views.OpenLoadUI(loadResource("templates/view.json"));
    ViewBase* const load = views.GetUI(EUITYPE::LOAD);
    EXPECT_EQ(views.curUI(), build);
    views.HideUI(EUITYPE::BuildSelect);
    EXPECT_FALSE(build->object().active());
    EXPECT_EQ(views.curUI(), load) << "the loading view is on top";
    views.CloseUI(EUITYPE::LOAD);
    EXPECT_EQ(views.curUI(), lobby);
    EXPECT_EQ(views.OpenUI(EUITYPE::BuildSelect), build);
    EXPECT_TRUE(build->object().active());
    views.CloseUI(EUITYPE::LOBBY);
    views.CloseUI(EUITYPE::LOBBY);
    EXPECT_EQ(views.GetUI(EUITYPE::LOBBY), nullptr);
    EXPECT_EQ(views.curUI(), build);
    views.CloseAll();
    EXPECT_EQ(views.curUI(), nullptr);
    setModel(EUITYPE::LOBBY, 0);
    setModel(EUITYPE::BuildSelect, 0);
}

TEST_F(UiHelpersTest, AViewsEventsEndWithIt) {
    struct TestView : ViewBase {
        int heard = 0;
        void regNotifies() override {
            for (int i = 0; i < 2; ++i) regNotify(GameEvent::ShowMsg, [this](const Args&) { ++heard; });
        }
    };
    auto& view = SceneObject::create("view").add<TestView>();
    NotifyMgr::GetInstance().SendMsg(GameEvent::ShowMsg);
    EXPECT_EQ(view.heard, 1);
    view.Close();
    frames(1);
    NotifyMgr::GetInstance().SendMsg(GameEvent::ShowMsg);
}

// ------------------------------------------------------------------ canvas objects

TEST_F(UiHelpersTest, CanvasObjectsReportTouchesToScripts) {
    SceneObject& object = SceneObject::create("icon");
    object.add<RectTransform>();
    object.transform().setLocalPosition({40, 20, 0});
    std::string log;
    auto& drag = object.add<DragHander>();
    drag.mAction = [&](PointerEvent*, int32_t step) { log += "drag" + std::to_string(step) + " "; };
    auto& build = object.add<BuildHander>();
    build.index = 7;
    build.mPointDownAction = [&](RectTransform*, int32_t index) { log += "down" + std::to_string(index) + " "; };
    build.mDragAction = [&](PointerEvent*, Vec2 center) { log += "at" + toText(Value(static_cast<int64_t>(center.x))) + " "; };
    object.add<canvas::Slider>();
    auto& slider = object.add<DragSlider>();
    slider.mAction = [&] { log += "slid "; };
    auto& toggle = object.add<ToggleExt>();
    toggle.OnValueChange = [&](bool on) { log += on ? "on " : "off "; };
    frames(2);
    ui::Root& root = ui::Root::get();
    root.touchBegin(0, 680, 340);  // the centre of the object
    root.touchMove(0, 700, 340);
    root.touchEnd(0, 700, 340);
    EXPECT_EQ(log, "down7 at40 slid drag0 drag1 at40 slid drag2 on ");
}

/// UIManager's layers cover the whole screen but must not block touches.
TEST_F(UiHelpersTest, OnlyVisibleOrInteractiveElementsTakeTouches) {
    int clicks = 0;
    shown(0, 0, 1280, 720).on("onClick").add(nullptr, [&](ui::Event&) { ++clicks; });
    RectTransform& layer = *UIManager::GetInstance().GetParent(EUILAYER::NOTICE);
    const auto click = [&] {
        frames(2);
        ui::Root::get().touchBegin(0, 640, 360);
        ui::Root::get().touchEnd(0, 640, 360);
        return std::exchange(clicks, 0);
    };
    EXPECT_EQ(click(), 1);
    layer.object().add<canvas::Image>();
    EXPECT_EQ(click(), 0);
}

TEST_F(UiHelpersTest, CanvasControlsReactToThePlayer) {
    SceneObject& panel = SceneObject::create("panel");
    panel.add<RectTransform>();
    panel.add<canvas::ToggleGroup>();
    std::string log;
    const auto add = [&](const char* name, float y) -> SceneObject& {
        SceneObject& object = SceneObject::create(name, &panel.transform());
        object.add<RectTransform>().setAnchoredPosition({0, y});
        return object;
    };
    auto& first = add("first", 200).add<canvas::Toggle>();
    auto& second = add("second", 100).add<canvas::Toggle>();
    auto& choice = add("choice", 0).add<canvas::DropDown>();
    choice.options = {"low", "high"};
    auto& field = add("field", -100).add<canvas::InputField>();
    field.text = "Li";
    field.onValueChanged.AddListener([&](const std::string& text) { log = text; });
    auto& view = add("view", -200).add<canvas::ScrollRect>();
    view.content = &SceneObject::create("content", &view.transform()).add<RectTransform>();
    view.content->sizeDelta = {100, 160};
    frames(2);
    ui::Root& root = ui::Root::get();
    const auto drag = [&](float y, float distance) {  // from a point this far above the centre of the screen
        root.touchBegin(0, 640, 360 - y);
        root.touchMove(0, 640, 360 - y + distance);
        root.touchEnd(0, 640, 360 - y + distance);
    };
    for (const float y : {200.0f, 100.0f, 0.0f, -100.0f}) drag(y, 0);
    EXPECT_FALSE(first.isOn()) << "one toggle of a group is on";
    EXPECT_TRUE(second.isOn());
    EXPECT_EQ(choice.value(), 1);
    root.typeText("n");
    EXPECT_EQ(field.text + log, "LinLin");
    drag(-200, -20);
    EXPECT_EQ(view.content->anchoredPosition().y, 20);
    drag(-200, -40);
    EXPECT_EQ(view.content->anchoredPosition().y, 30) << "the end of the content";
}

TEST_F(UiHelpersTest, CanvasGroupsArrangeTheirVisibleChildren) {
    SceneObject& panel = SceneObject::create("panel");
    panel.add<RectTransform>().sizeDelta = {210, 200};
    std::vector<RectTransform*> cells;
    for (int i = 0; i < 4; ++i) cells.push_back(&SceneObject::create("cell", &panel.transform()).add<RectTransform>());
    cells[0]->object().setActive(false);
    const auto positions = [&] {
        frames(1);
        return std::vector{cells[1]->anchoredPosition(), cells[2]->anchoredPosition(), cells[3]->anchoredPosition()};
    };
    auto& column = panel.add<canvas::VerticalLayoutGroup>();
    column.spacing = 5;
    EXPECT_THAT(positions(), testing::ElementsAre(Vec2{0, 50}, Vec2{0, -55}, Vec2{0, -160}));
    column.setEnabled(false);
    auto& grid = panel.add<canvas::GridLayoutGroup>();
    grid.cellSize = {100, 40};
    grid.spacing = {10, 10};
    EXPECT_THAT(positions(), testing::ElementsAre(Vec2{-55, 80}, Vec2{55, 80}, Vec2{-55, 30}));
}

TEST_F(UiHelpersTest, ATextChangesInTheMiddleOfItsPulse) {
    auto& pulse = SceneObject::create("pulse").add<TextChangeScale>();
    auto& text = SceneObject::create("text").add<canvas::Text>();
    text.text = "1";
    pulse.mText = &text;
    pulse.mCurve.keys = {{0, 1}, {0.25f, 2}, {0.5f, 1}};
    frames(1);
    pulse.ChangeScale("2");
    frames(2, 0.125f);
    EXPECT_EQ(text.text, "1");
    EXPECT_EQ(pulse.transform().localScale().x, 2);
    frames(1, 0.125f);
    EXPECT_EQ(text.text, "2");
    pulse.mCurve.keys.pop_back();  // ends before the text would change
    pulse.ChangeScale("3");
    frames(9, 0.125f);
    EXPECT_EQ(text.text, "2");
}

TEST_F(UiHelpersTest, LaterSiblingsLieAbove) {
    SceneObject& panel = SceneObject::create("panel");
    panel.add<RectTransform>();
    std::vector<RectTransform*> cards;
    for (const char* name : {"a", "b", "c"})
        cards.push_back(&SceneObject::create(name, &panel.transform()).add<RectTransform>());
    const auto order = [&] {
        frames(1);
        std::string names;
        const ui::Group& holder = *cards[0]->element().parent();
        for (int i = 0; i < holder.childCount(); ++i)
            for (RectTransform* card : cards)
                if (&card->element() == holder.childAt(i)) names += card->object().name;
        return names;
    };
    EXPECT_EQ(order(), "abc");
    cards[0]->transform().setAsLastSibling();
    EXPECT_EQ(order(), "bca");
    cards[2]->transform().setSiblingIndex(0);
    EXPECT_EQ(order(), "cba");
    cards[1]->transform().setParent(nullptr);
    EXPECT_EQ(order(), "ca");
}

// ------------------------------------------------------------------ adaptation to the screen

TEST_F(UiHelpersTest, RegisteredElementsFollowTheScreen) {
    ui::Group& go = shown(10, 20, 400, 200);
    FguiAdapter& adapter = *FguiAdapter::Inst();
    int changes = 0;
    adapter.OnRegisterChanged = [&] { ++changes; };
    adapter.Register(&go);
    EXPECT_EQ(go.x(), 440);
    go.setPlace(0, 0);
    adapter.Register(&go, AdaptedType::ScaleFullScreen, false, "panel");
    EXPECT_EQ(adapter.RegisterList[0]->ToString(), "name:panel, type:ScaleFullScreen, useGlobal:False");
    EXPECT_EQ(go.scale, (Vec2{3.2f, 3.6f}));
    adapter.Register(&go, AdaptedType::None);
    EXPECT_EQ(changes, 1);

    device().screenWidth = 1600;  // an aspect ratio of 20:9
    ui::Root::get().resizeToScreen();
    frames(1);
    EXPECT_EQ(go.x(), 600);
    adapter.globalAdaptedType = AdaptedType::RelationFullScreen;
    frames(1);
    EXPECT_EQ(go.width(), 1600);
    adapter.Unregister(&go, true);
    EXPECT_EQ(go.bounds().width, 400);
    EXPECT_EQ(go.x(), 10) << "the position before the first registration";

    adapter.Register(&go);
    go.dispose();
    adapter.ForceAdaptAll();
    frames(1);
    EXPECT_EQ(adapter.Count, 0);
    FguiAdapter::DestroyInst();
    EXPECT_EQ(problems, std::vector<std::string>());
}

TEST_F(UiHelpersTest, ASecondAdapterTakesOverFromTheFirst) {
    ui::Group& go = shown(0, 0, 400, 200);
    FguiAdapter::Inst()->Register(&go);
    const Ref<FguiAdapter> first = FguiAdapter::Inst();
    auto& second = SceneObject::create("FguiAdapter").add<FguiAdapter>();
    EXPECT_EQ(FguiAdapter::Inst(), &second);
    frames(1);
    EXPECT_FALSE(first);
    EXPECT_EQ(second.Count, 1);
    EXPECT_EQ(problems, std::vector<std::string>{"FguiAdapter should be only one instance is better."});
}

TEST_F(UiHelpersTest, ExternalTexturesAreReferenceCounted) {
    auto& loader = ui::createElement<TextureLoader>();
    const auto texture = std::make_shared<Texture>();
    loader.OnLoadSuccess(texture);
    EXPECT_EQ(loader.texture(), nullptr) << "the texture was not requested";
    loader.setUrl("https://faces/1");
    EXPECT_EQ(problems, std::vector<std::string>()) << "external addresses are not loaded by the element";
    loader.OnLoadSuccess(texture);
    EXPECT_EQ(texture->references, 1);
    loader.dispose();
    frames(1);
    EXPECT_EQ(texture->references, 0);
}

// ------------------------------------------------------------------ gestures and filters

TEST_F(UiHelpersTest, TellsATapFromAHold) {
    SceneObject::create("timers").add<ObjectMgr>();
    ui::Group& host = shown(0, 0, 200, 200);
    std::string log;
    const auto gesture = LongPressBuildGesture::create(&host);
    for (const char* type : {"Begin", "Move", "Action", "Click", "End"})
        gesture->on(std::string("onLongPress") + type).add(nullptr, [&log, type](ui::Event&) { log += type[0]; });
    ui::Root& root = ui::Root::get();
    const auto tap = [&](int moved) {  // also the length of the touch, in tenths of a second
        log.clear();
        root.touchBegin(0, 50, 50);
        frames(moved / 2, 0.1f);
        if (moved) root.touchMove(0, 60.0f + static_cast<float>(moved), 50);
        frames(moved / 2, 0.1f);
        root.touchEnd(0, 400, 400);
        return log;
    };
    frames(1);
    EXPECT_EQ(tap(0), "BCE");
    frames(20, 0.1f);
    EXPECT_EQ(log, "BCE") << "a tap never becomes a long press";
    EXPECT_EQ(tap(8), "BCE") << "movement before the long press is not reported";
    EXPECT_EQ(tap(30), "BAMME") << "movement outside of the element is reported, too";
    root.touchBegin(0, 50, 50);
    gesture->mCanEvent = false;
    root.touchEnd(0, 50, 50);
    gesture->mCanEvent = true;
    EXPECT_EQ(tap(0), "BCE") << "the last touch ended while the gesture ignored touches";
    gesture->Dispose();
    EXPECT_EQ(tap(0), "");
}

TEST_F(UiHelpersTest, ADisposedGestureReportsNoLongPress) {
    SceneObject::create("timers").add<ObjectMgr>();
    ui::Group& host = shown(0, 0, 200, 200);
    const auto gesture = LongPressBuildGesture::create(&host);
    int presses = 0;
    gesture->on("onLongPressAction").add(nullptr, [&presses](ui::Event&) { ++presses; });
    frames(1);
    ui::Root::get().touchBegin(0, 50, 50);
    host.dispose();  // the page closes under the finger, a moment before its script disposes the gesture
    frames(2, 0.1f);
    gesture->Dispose();
    frames(20, 0.1f);
    EXPECT_EQ(presses, 0);
}

TEST_F(UiHelpersTest, ABlurLeavesItsEarlierTarget) {
    ui::Group &first = shown(0, 0, 100, 60), &second = shown(200, 0, 50, 50);
    const auto areas = [] {
        std::vector<float> widths;
        PaintList list;
        ui::Root::get().paintAll(list);
        for (const Quad& quad : list)
            if (quad.kind == Quad::Blur) widths.push_back(quad.rect.width);
        return widths;
    };
    auto filter = std::dynamic_pointer_cast<UI_BlurFilter>(createUIBlur(2));
    filter->setTarget(&first);
    filter->setTarget(&second);
    EXPECT_EQ(areas(), std::vector<float>{50});
    filter->blurSize = 0.005f;
    EXPECT_EQ(areas(), std::vector<float>());
    filter->Dispose();
    EXPECT_EQ(filter->target(), nullptr);
}

// ------------------------------------------------------------------ videos

TEST_F(UiHelpersTest, PlaysAVideoOfTheProgramOnce) {
    std::filesystem::create_directories(folder / "Resources/videos");
    writeFile(path("Resources/videos/a.json"), R"({"length": 0.2, "pictures": ["glyph://1", "glyph://2"]})");
    device().packagedFolder = path("");
    VideoConfig::GetInstance().load("id\ttype\turl\tresid\taspecttype\n\n\n1\t3\tvideos/a.json\t0\t3\n"
                                    "2\t4\t../secret.json\t0\t3\n");
    ui::Group& panel = shown(0, 0, 200, 100);
    auto& screen = ui::createElement<ui::Loader>();
    screen.name = "video";
    panel.add(&screen);
    int ends = 0;
    NotifyMgr::GetInstance().OnMsg(GameEvent::VideoOver, [&](const Args&) { ++ends; }, nullptr);
    ASSERT_TRUE(VideoComponent::CreateVideo(&panel, 1));
    frames(3, 0.06f);
    EXPECT_EQ(screen.url(), "glyph://2");
    frames(5, 0.06f);
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(VideoComponent::CreateVideo(&panel, 3), nullptr);
    VideoComponent::CreateVideo(&panel, 2);
    EXPECT_THAT(problems, testing::ElementsAre("视频资源为空 id=3", testing::HasSubstr("../secret.json is outside")));
}

TEST_F(UiHelpersTest, PlaysVideosFromEverySourceAndEndsInvalidOnes) {
    std::filesystem::create_directories(folder / "Resources/videos");
    device().packagedFolder = path("");
    VideoWriter writer(path("a.webm"), 64, 48, 25);
    for (int i = 0; i < 10; ++i) writer.addFrame(std::vector<uint8_t>(64 * 48 * 4, 200));
    writer.finish();
    std::filesystem::copy(path("a.webm"), path("Resources/videos/a.webm"));
    writeFile(path("b.webm"), "no film");

    LocalWebServer server;
    server.Get("/a.webm", [&](const auto&, auto& answer) { answer.set_content(*readFile(path("a.webm")), "video/webm"); });
    const std::string here = "http://127.0.0.1:" + std::to_string(server.start());

    std::string log;
    const Value receiver("test");
    NotifyMgr::GetInstance().OnMsg(GameEvent::VideoLoadFinish, [&](const Args&) { log += "begins "; }, receiver);
    NotifyMgr::GetInstance().OnMsg(GameEvent::VideoOver, [&](const Args&) { log += "over"; }, receiver);
    const std::tuple<int, std::string, const char*, const char*> cases[] = {
        {1, here + "/a.webm", "begins over", nullptr},
        {3, "videos/a.webm", "over", nullptr},
        {4, "a.webm", "begins over", nullptr},
        {1, here + "/b.webm", "over", "the server answers 404"},
        {2, "", "over", "ModelConfig has no row 7"},
        {3, "videos/b.webm", "over", "there is no video videos/b.webm"},
        {4, "b.webm", "begins over", "not a WebM, MP4 or FLAC file"},
        {4, "c.webm", "over", "there is no such file"},
        {4, "../a.webm", "over", "is outside"},
    };
    std::string rows = "id\ttype\turl\tresid\taspecttype\n\n\n";
    int32_t id = 0;
    for (const auto& [type, url, events, problem] : cases) rows += fmt::format("{}\t{}\t{}\t7\t3\n", ++id, type, url);
    VideoConfig::GetInstance().load(rows);
    id = 0;
    for (const auto& [type, url, events, problem] : cases) {
        ui::Group& panel = shown(0, 0, 200, 100);
        auto& screen = ui::createElement<ui::Loader>();
        screen.name = "video";
        panel.add(&screen);
        log.clear();
        problems.clear();
        VideoComponent::CreateVideo(&panel, ++id);
        int width = 0;
        for (int i = 0; i < 5000 && !log.ends_with("over"); ++i) {
            frames(1, 0.01f);
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            if (screen.texture()) width = std::max(width, screen.texture()->width);
        }
        EXPECT_EQ(log, events) << url;
        EXPECT_EQ(width, problem ? 0 : 64) << url;
        if (problem)
            EXPECT_THAT(problems, testing::ElementsAre(testing::HasSubstr(problem)));
        else
            EXPECT_THAT(problems, testing::ElementsAre());
        panel.dispose();
        frames(2);
    }
}
