/*
 * Checks the managers for ads, analytics, sign-in and web pages, mostly against fake services. A
 * test prepares the states or results of a fake, calls a manager and runs frames, then compares
 * the requests that reached the fake and the events that the game received. The fixture also
 * collects the log, so each test fails if a key or account data appear in it.
 */
#include "services/external_service.h"

#include "flow/scene_mgr.h"
#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "game_test.h"
#include "services/ads_mgr.h"
#include "services/appflyer_mgr.h"
#include "services/firebase_mgr.h"
#include "services/sign_in_services.h"
#include "services/web_view_mgr.h"

using testing::ElementsAre;
using testing::IsEmpty;

class ServicesTest : public GameTest {
   protected:
    ServicesTest() {
        for (const char* key : Keys) BuildSettings::get().set(key, "secret");
        // Listens to the whole range between these two events, so their order in the enum matters:
        // an event moved out of the range is no longer recorded.
        for (int event = int(GameEvent::CloseActionWebView); event <= int(GameEvent::AdVideoRewarded); ++event)
            NotifyMgr::GetInstance().OnMsg(GameEvent(event), [this, event](const Args& args) {
                raised.push_back(enumText(GameEvent(event)) + (args.empty() ? "" : " " + toText(args[0])));
            }, Value("test"));
        SceneMgr::callbacks().onEvent = [this](ESceneEvent event, const Args& args) {
            raised.push_back(enumText(event) + " " + toText(args.at(0)));
        };
    }
    ~ServicesTest() override {
        for (const char* key : Keys) BuildSettings::get().set(key, "");
        SceneMgr::callbacks() = mSceneCallbacks;
        resetServices();
        // Looks for the key, the token, and the id and name of the test account; other private
        // test data must be added here to be covered.
        for (const std::string& line : lines) EXPECT_THAT(line, testing::Not(testing::ContainsRegex("secret|4711|Ann Lee")));
    }
    static constexpr const char* Keys[] = {"advertisingKey", "attributionKey", "googleClientId", "facebookAppId", "analyticsKey"};
    std::vector<std::string> raised, lines;

   private:
    // Copied before the constructor body replaces onEvent, so the destructor can restore the
    // original.
    const SceneMgr::Callbacks mSceneCallbacks = SceneMgr::callbacks();
    // Must stay below lines: members are destroyed in reverse order, so the listener ends before
    // the list that it writes to.
    LogListener mLines{[this](LogLevel, std::string_view line) { lines.emplace_back(line); }};
};

/// Events of the advertising service, the result for the caller, and the game events that are raised.
TEST_F(ServicesTest, RewardVideoReportsOneResult) {
    AdsMgr& ads = AdsMgr::GetInstance();
    frames(2);
    EXPECT_THAT(fakeService("advertising").requests, ElementsAre("start secret"));
    std::vector<int32_t> results;
    ads.ShowRewardVideo([&](int32_t result) { results.push_back(result); });
    EXPECT_THAT(results, ElementsAre(2));
    EXPECT_THAT(raised, ElementsAre("AdVideoUnavailable", "AdVideoFailed 2"));

    fakeService("advertising").states["ready"] = true;
    // The caller gets the first outcome only: 1 for a reward, 4 for closing without one, 3 for a
    // failure. A reward after closing, as in the second case, still raises AdVideoRewarded but
    // does not call the caller again.
    const struct {
        std::vector<const char*> events;
        std::vector<int32_t> results;
        std::vector<std::string> raised;
    } cases[] = {
        {{"opened", "rewarded", "closed"}, {1}, {"AdVideoRewarded"}},
        {{"opened", "closed", "rewarded"}, {4}, {"AdVideoFailed 4", "AdVideoRewarded"}},
        {{"failed"}, {3}, {"AdVideoFailed 3"}},
    };
    for (const auto& expected : cases) {
        results.clear();
        raised.clear();
        ads.ShowRewardVideo([&](int32_t result) { results.push_back(result); });
        for (const char* event : expected.events) service("advertising").onEvent(event, "", "");
        EXPECT_EQ(results, expected.results);
        EXPECT_EQ(raised, expected.raised);
    }

    bool isSecondShown = false;  // a second video may be requested in the callback of the first
    ads.ShowRewardVideo([&](int32_t) { ads.ShowRewardVideo([&](int32_t) { isSecondShown = true; }); });
    // The first reward runs the callback that requests the second video, and the next reward must
    // reach the new callback. If the manager cleared its stored callback only after calling it,
    // the second one would be lost.
    service("advertising").onEvent("rewarded", "", "");
    service("advertising").onEvent("rewarded", "", "");
    EXPECT_TRUE(isSecondShown);
}

TEST_F(ServicesTest, AnalyticsEventsReachTheServices) {
    fakeService("firebase").results["start"] = {};
    AppflyerMgr::GetInstance().initData();
    Firebase::FirebaseMgr::GetInstance().initData();
    frames(1);
    // Each service takes one of the two events, so of four reports three arrive: the one without a
    // name is dropped. A parameter needs a name and a value, so "way" and "more" are left out.
    for (const GameEvent event : {GameEvent::SendAppflyerPointEvent, GameEvent::SendBuringPointEvent})
        for (const Args& report : {Args{}, Args{"login"}, Args{"login", "way"}, Args{"buy", "item", int32_t{5}, "more"}})
            NotifyMgr::GetInstance().SendMsg(event, report);
    EXPECT_THAT(fakeService("attribution").requests,
                ElementsAre("start secret", "report login", "report login", "report buy item 5"));
    EXPECT_THAT(fakeService("firebase").requests, ElementsAre("start", "report login", "report login", "report buy item 5"));
}

TEST_F(ServicesTest, ExternalAccountSignsIn) {
    // Both services return the same account. The id goes to the game, while the token goes to
    // firebase together with the name of the service it came from.
    fakeService("google").results["signIn"] = fakeService("facebook").results["signIn"] = {
        ServiceResult::Done, "", {{"id", "4711"}, {"name", "Ann Lee"}, {"token", "secret"}}};
    fakeService("facebook").results["start"] = {};
    for (const char* command : {"start", "signIn"}) fakeService("firebase").results[command] = {};
    Firebase::FirebaseMgr::GetInstance().initData();
    frames(1);
    Google::GoogleLoginMgr::GetInstance().SignIn();
    Facebook::FacebookLoginMgr::GetInstance().InitializeFacebook();
    frames(3);
    EXPECT_THAT(raised, ElementsAre("LoginGoogleRequest 4711", "LoginFacebookRequest 4711"));
    EXPECT_THAT(fakeService("firebase").requests, ElementsAre("start", "signIn google secret", "signIn facebook secret"));

    raised.clear();
    // A failure is reported as a problem, a cancelled sign-in is silent, and neither may raise a
    // login event.
    fakeService("google").results["signIn"] = {ServiceResult::Failed, "no network", {}};
    fakeService("facebook").results["signIn"] = {ServiceResult::Cancelled, "", {}};
    Google::GoogleLoginMgr::GetInstance().SignIn();
    Facebook::FacebookLoginMgr::GetInstance().InitializeFacebook();
    frames(3);
    EXPECT_THAT(raised, IsEmpty());
    EXPECT_THAT(problems, ElementsAre("Got Error: no network"));
}

TEST_F(ServicesTest, AreDisabledWithoutAKey) {
    for (const char* key : Keys) BuildSettings::get().set(key, "");
    AppflyerMgr::GetInstance().initData();
    Firebase::FirebaseMgr::GetInstance().initData();
    Google::GoogleLoginMgr::GetInstance().SignIn();
    Facebook::FacebookLoginMgr::GetInstance().InitializeFacebook();
    // Starts at a value that differs from the expected 2, which proves that the callback ran
    // although the service was never started.
    int32_t result = 0;
    AdsMgr::GetInstance().ShowRewardVideo([&](int32_t what) { result = what; });
    frames(3);
    EXPECT_EQ(result, 2);
    for (const char* name : {"advertising", "attribution", "google", "facebook", "firebase"})
        EXPECT_THAT(fakeService(name).requests, IsEmpty()) << name;
}

TEST_F(ServicesTest, OneWebPageCoversAnElement) {
    ui::Root::get().resizeToScreen();
    auto& element = ui::createElement<ui::Group>();
    element.setPlace(100, 50);
    element.setSize(200, 300);
    ui::Root::get().add(&element);
    WebViewMgr& pages = WebViewMgr::GetInstance();
    pages.OpenUrl("https://a.b/news", element);
    const Ref<WebView> page = pages.mView;
    element.setPlace(110, 50);
    pages.OpenUrl("https://a.b/more", element);
    // The second address reuses the open page and reads the place of the element again, hence x =
    // 110.
    EXPECT_EQ(pages.mView, page);
    EXPECT_TRUE(page->url == "https://a.b/more" && page->frame.x == 110 && page->frame.height == 300);
    EXPECT_THROW(pages.OpenUrl("javascript:alert(1)", element), ArgumentError);
    pages.CloseUrl();
    frames(1);
    EXPECT_FALSE(page);
    EXPECT_THAT(raised, IsEmpty());
    // CloseUrl above raised no event; a page that reports its own closing must raise one and clear
    // mView.
    pages.OpenUrl("https://a.b/news", element);
    pages.mView->closed();
    EXPECT_FALSE(pages.mView);
    EXPECT_THAT(raised, ElementsAre("CloseActionWebView"));
}
