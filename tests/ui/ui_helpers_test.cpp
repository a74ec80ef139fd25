#include "config/tables.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "game_test.h"
#include "platform/device.h"
#include "platform/storage.h"
#include "ui/blur_filter.h"
#include "ui/fgui_adapter.h"
#include "ui/long_press_build_gesture.h"
#include "ui/ui_manager.h"
#include "ui/video_component.h"

class UiHelpersTest : public GameTest {
   protected:
    UiHelpersTest() { ui::Root::get().fit(); }
    ~UiHelpersTest() override {
        device().screenWidth = 1280;
        device().screenHeight = 720;
    }
    ui::Group& shown(float x, float y, float width, float height) {
        auto& group = ui::make<ui::Group>();
        group.opaque = true;
        group.setPlace(x, y);
        group.setSize(width, height);
        ui::Root::get().add(&group);
        return group;
    }
};

// ------------------------------------------------------------------ views

struct TestView : ViewBase {
    int opened = 0;
    void Open(const Args& datas) override {
        ++opened;
        ViewBase::Open(datas);
    }
    void regNotifies() override {
        regNotify(GameEvent::ShowMsg, [this](const Args&) { ++opened; });
    }
};

TEST_F(UiHelpersTest, ViewsComeAndGoFromTheTopOfTheStack) {
    UIManager& views = UIManager::GetInstance();
    const auto open = [&](EUITYPE type) {
        auto& view = SceneObject::create(enumText(type)).add<TestView>();
        view.uiCfg = UIConfigs::GetUIConfig(type);
        return &view;
    };
    EXPECT_EQ(views.OpenUI(EUITYPE::BATTLE), nullptr);
    EXPECT_EQ(views.GetParent(EUILAYER::TOOL)->object().name, "TOOL");
    TestView* lone = open(EUITYPE::LOBBY);
    NotifyMgr::GetInstance().SendMsg(GameEvent::ShowMsg);
    EXPECT_EQ(lone->opened, 1);
    lone->Close();
    frames(1);
    NotifyMgr::GetInstance().SendMsg(GameEvent::ShowMsg);  // its listener went with it
}

// ------------------------------------------------------------------ fitting to the screen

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

    device().screenWidth = 1600;  // 20:9, in units too
    ui::Root::get().fit();
    frames(1);
    EXPECT_EQ(go.x(), 600);
    adapter.globalAdaptedType = AdaptedType::RelationFullScreen;
    frames(1);
    EXPECT_EQ(go.width(), 1600);
    adapter.Unregister(&go, true);
    EXPECT_EQ(go.bounds().width, 400);
    EXPECT_EQ(go.x(), 10) << "as it was at the first registration";

    adapter.Register(&go);
    go.dispose();
    adapter.ForceAdaptAll();
    frames(1);
    EXPECT_EQ(adapter.Count, 0);
    FguiAdapter::DestroyInst();
    EXPECT_EQ(problems, std::vector<std::string>());
}

// ------------------------------------------------------------------ gestures and filters

TEST_F(UiHelpersTest, TellsATapFromAHold) {
    SceneObject::create("timers").add<ObjectMgr>();
    ui::Group& host = shown(0, 0, 200, 200);
    std::string told;
    const auto gesture = LongPressBuildGesture::create(&host);
    for (const char* type : {"Begin", "Move", "Action", "Click", "End"})
        gesture->on(std::string("onLongPress") + type).add(nullptr, [&told, type](ui::Event&) { told += type[0]; });
    ui::Root& root = ui::Root::get();
    const auto tap = [&](int moved) {
        told.clear();
        root.touchBegin(0, 50, 50);
        frames(moved / 2, 0.1f);
        if (moved) root.touchMove(0, 60.0f + static_cast<float>(moved), 50);
        frames(moved / 2, 0.1f);
        root.touchEnd(0, 400, 400);
        return told;
    };
    frames(1);
    EXPECT_EQ(tap(0), "BCE");
    frames(20, 0.1f);
    EXPECT_EQ(told, "BCE") << "a tap within one frame holds nothing";
    EXPECT_EQ(tap(8), "BCE") << "a step before the hold is none";
    EXPECT_EQ(tap(30), "BAMME") << "also outside, as the last step is";
    gesture->Dispose();
    EXPECT_EQ(tap(0), "");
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
    VideoConfig::GetInstance().load("id\ttype\turl\tresid\taspecttype\n\n\n1\t3\tvideos/a.json\t0\t3\n");
    ui::Group& panel = shown(0, 0, 200, 100);
    auto& screen = ui::make<ui::Loader>();
    screen.name = "video";
    panel.add(&screen);
    int ends = 0;
    NotifyMgr::GetInstance().OnMsg(GameEvent::VideoOver, [&](const Args&) { ++ends; }, nullptr);
    ASSERT_TRUE(VideoComponent::CreateVideo(&panel, 1));
    frames(3, 0.06f);
    EXPECT_EQ(screen.url(), "glyph://2");
    frames(5, 0.06f);
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(VideoComponent::CreateVideo(&panel, 2), nullptr);
    EXPECT_EQ(problems, std::vector<std::string>{"视频资源为空 id=2"});
}
