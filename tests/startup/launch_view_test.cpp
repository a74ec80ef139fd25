/*
 * Drives a LaunchView on the real launch layouts. Tests raise the events of a hot update by hand,
 * run frames, then read the texts, the bar and the buttons of the panel; one test lets
 * HotUpdateMgr download from a local web server instead. Opened addresses end up in a list.
 * Device, settings and build settings are shared by the whole process, so the fixture resets them
 * at the end.
 */
#include "startup/launch_view.h"

#include <atomic>

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "game_test.h"
#include "platform/files/storage.h"
#include "platform/ui/controller.h"
#include "platform/ui/shape.h"
#include "platform/system/device.h"
#include "platform/system/web_request.h"
#include "resource_server/local_web_server.h"
#include "startup/hot_update_mgr.h"

/// Tests the launch screen of the sample game.
class LaunchViewTest : public GameTest {
   protected:
    LaunchViewTest() {
        device().packagedFolder = path("package/");
        for (const char* file : {"ui/launch.json", "ui/common.json"})
            writeFile(path("package/Resources/") + file, readFile("content/" + std::string(file)).value());
        settings().open(path("settings.json"));
        UIPanel& panel = SceneObject::create("panel").add<UIPanel>();
        panel.packageName = "launch";
        panel.componentName = "Main";
        screen = panel.ui();
        view = &SceneObject::create().add<LaunchView>();
        view->initData(&panel);
        // The answer comes before openUrl returns, and hasBrowser is read at each call, so a test
        // can switch it between two clicks. The address is recorded even if no browser opens.
        device().openUrl = [this](const std::string& address, const std::function<void(bool)>& done) {
            opened.push_back(address);
            done(hasBrowser);
        };
    }
    ~LaunchViewTest() override {
        // Also drops the openUrl function, which captures this fixture and must not outlive it.
        device() = {};
        settings().open("");
        BuildSettings::get().set("termsUrl", "");
    }
    static void raise(GameEvent event, const Args& args = {}) { NotifyMgr::GetInstance().SendMsg(event, args); }
    std::string status() const { return screen->child("loadProgress")->text(); }
    bool click(const char* button) { return ui::Root::get().click(*screen->child(button)); }

    Ref<ui::Group> screen;
    Ref<LaunchView> view;
    std::vector<std::string> opened;
    bool hasBrowser = true;
};

TEST_F(LaunchViewTest, ShowsTheUpdateProgress) {
    EXPECT_EQ(status(), "Checking local configuration file...");
    screen->child("loadProgress")->setVisible(false);  // as in some launch layouts
    raise(GameEvent::HotUpdateRemoteTotal, {100.0});
    EXPECT_TRUE(screen->child("loadProgress")->visible());
    EXPECT_EQ(status(), "Updating resources 0KB/100KB");
    raise(GameEvent::HotUpdateRemote, {25.0, 100.0});
    EXPECT_EQ(status(), "Updating resources 25KB/100KB");
    const auto* bar = dynamic_cast<ui::Shape*>(screen->child("progressBar"));
    // The bar moves with the frames: 0.25 after 50 and 0.55 after 200 more, with no event in
    // between. So 0.25 is only a point on the way, although it equals 25/100, and the percent text
    // follows the bar.
    frames(50);
    EXPECT_NEAR(bar->fillAmount, 0.25, 0.006);
    frames(200);
    EXPECT_NEAR(bar->fillAmount, 0.55, 0.006);
    EXPECT_EQ(screen->child("percent")->text(), "55%");
    raise(GameEvent::HotUpdateConnectError);
    EXPECT_EQ(status(), "No connection. Trying again...");
    raise(GameEvent::HotUpdateRemote, {50.0, 100.0});
    EXPECT_EQ(status(), "Updating resources 50KB/100KB") << "the error disappears when the download continues";
    raise(GameEvent::HotUpdateOver);
    frames(200);
    EXPECT_NEAR(bar->fillAmount, 1, 0.006);
}

/// On a slow connection a single file can take minutes.
TEST_F(LaunchViewTest, CountsTheBytesThatArrive) {
    // Declared before the server, because a handler reads the flag by reference and must not find
    // it destroyed.
    std::atomic<bool> isStopping = false;
    LocalWebServer server;
    server.Get("/Header.bin", [](const auto&, auto& answer) {
        answer.set_content("AppVersion\t\t1.0.0\nConfigs\t\t1", "text/plain");
    });
    server.Get("/Configs.bin", [&](const auto&, auto& answer) {
        // Promises 1MB but sends 3 << 10 = 3072 bytes and then holds the connection open. The file
        // stays unfinished, so the 3KB in the status can only come from counting bytes.
        answer.set_content_provider(1 << 20, "text/plain", [&](size_t sent, size_t, httplib::DataSink& sink) {
            if (sent == 0) return sink.write(std::string(3 << 10, 'x').data(), 3 << 10);
            while (!isStopping) std::this_thread::yield();
            return false;
        });
    });
    BuildSettings::get().set("resourceUrl", "http://127.0.0.1:" + std::to_string(server.start()));
    writeFile(path("package/AssetBundle/Header.bin"), "AppVersion\t\t1.0.0");
    device().dataFolder = path("data/");
    HotUpdateMgr::GetInstance().BeginHotUpdate();
    for (int frame = 0; frame < 1000 && !status().starts_with("Updating"); ++frame) {
        frames(1);
        WebRequest::waitForActivity();
    }
    EXPECT_EQ(status(), "Updating resources 3KB");
    // Lets the waiting handler return false, which ends the transfer; otherwise it would loop
    // forever.
    isStopping = true;
    BuildSettings::get().set("resourceUrl", "");
}

TEST_F(LaunchViewTest, AsksForConsent) {
    BuildSettings::get().set("termsUrl", "https://a.b/terms");
    view->OpenPrivacyPage();
    EXPECT_TRUE(click("userBtn"));
    EXPECT_EQ(opened, std::vector<std::string>{"https://a.b/terms"});
    EXPECT_EQ(screen->child("note")->text(), "");
    hasBrowser = false;
    EXPECT_TRUE(click("userBtn"));
    EXPECT_THAT(screen->child("note")->text(), testing::HasSubstr("https://a.b/terms"));
    EXPECT_TRUE(screen->child("note")->visible());
    EXPECT_EQ(settings().number("privacy"), 0);
    EXPECT_TRUE(click("confirmPBtn"));
    EXPECT_EQ(settings().number("privacy"), 1);
    EXPECT_FALSE(click("cancelPBtn")) << "the page is closed";
    EXPECT_FALSE(screen->child("note")->visible()) << "it would cover the progress";
    // A file stands where the folder of the settings would be, so nothing can be created below it.
    // The consent must still count for this run and close the page.
    writeFile(path("full"), "");
    settings().open(path("full/settings.json"));  // settings cannot be saved, as on a full disk
    view->OpenPrivacyPage();
    EXPECT_TRUE(click("confirmPBtn"));
    EXPECT_EQ(settings().number("privacy"), 1);
    EXPECT_FALSE(click("cancelPBtn"));
    view->OpenPrivacyPage();
    EXPECT_TRUE(click("cancelPBtn"));
    EXPECT_TRUE(loop().isQuitting());
}

TEST_F(LaunchViewTest, AsksBeforeMobileDataAreUsed) {
    EXPECT_FALSE(click("consumeBtn"));
    // Paused by hand, as no download runs here. The click must clear mPause and take the button
    // away; the second click is only tried if mPause is false.
    HotUpdateMgr::GetInstance().Pause();
    raise(GameEvent::HotUpdateRemoteDataNetwork);
    EXPECT_TRUE(click("consumeBtn"));
    EXPECT_FALSE(HotUpdateMgr::GetInstance().mPause || click("consumeBtn"));
}

TEST_F(LaunchViewTest, OffersANewerProgram) {
    hasBrowser = false;
    raise(GameEvent::DownLoadApp, {"https://a.b/new"});
    EXPECT_TRUE(click("outBtn"));
    EXPECT_FALSE(loop().isQuitting()) << "the address is still shown, because no browser opened";
    hasBrowser = true;
    opened.clear();
    // A file address is not passed on to the device, yet the button still quits the game.
    raise(GameEvent::DownLoadApp, {"file:///etc/passwd"});
    EXPECT_TRUE(click("outBtn"));
    EXPECT_TRUE(opened.empty() && loop().isQuitting());
    device().isMobile = true;  // on mobile devices web pages open in the game, but links to the new version do not
    const std::vector<std::string> addresses = {"https://a.b/new", "market://details?id=game"};
    for (const std::string& address : addresses) {
        raise(GameEvent::DownLoadApp, {address});
        EXPECT_TRUE(click("outBtn"));
    }
    EXPECT_EQ(opened, addresses);
}

// Sizes come in kilobytes, and the unit changes only above 1024 of the smaller one: 1 gives 1024B
// and 1048576 gives 1024MB, but 2 gives 2KB. 1536.7 / 1024 is about 1.5007 and is shown as 1.5MB.
TEST(LaunchViewTextTest, FormatsSizes) {
    const std::pair<double, const char*> cases[] = {{0.5, "512B"},     {1, "1024B"},         {2, "2KB"},
                                                    {1536.7, "1.5MB"}, {1048576, "1024MB"}, {3.0 * 1048576, "3GB"}};
    for (const auto& [kilobytes, text] : cases) EXPECT_EQ(LaunchView::getStr(kilobytes), text);
}
