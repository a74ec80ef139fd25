#include <regex>

#include "config/tables.h"
#include "lobby/player_data_mgr.h"
#include "platform/ui/ui.h"
#include "platform/scene/effect.h"
#include "full_game_test.h"
#include "renderer/reference_image.h"
#include "renderer/window.h"

namespace {
struct ScreenConfig {
    const char* name;
    int language;       // as in `device()`
    int width, height;  // pixels
};
void PrintTo(const ScreenConfig& config, std::ostream* out) { *out << config.name; }

/// Gives access to the protected layout of a text.
struct TextAccess : ui::Text {
    static auto layoutOf(const Text& text) { return (text.*&TextAccess::textLayout)(); }
    static Vec2 lineStartOf(const Text& text, const Line& line, size_t index) {
        return (text.*&TextAccess::lineStart)(line, index);
    }
};

/// Checks the layout of all visible elements: texts and buttons must not overlap, leave the screen or be too small to
/// read.
class LayoutCheck {
   public:
    std::vector<std::string> errors;

    LayoutCheck() {
        const ui::Root& root = ui::Root::get();
        for (int i = 0; i < root.childCount(); ++i) {
            mTexts.clear();
            mButtons.clear();
            collect(*root.childAt(i), root.bounds());
            compare(mTexts);
            compare(mButtons);
        }
    }

   private:
    struct Item {
        const ui::Element* element;
        std::string name;
        Rect rect;
    };
    static Rect overlap(Rect a, Rect b) {
        const float left = std::max(a.x, b.x), top = std::max(a.y, b.y);
        return {left, top, std::min(a.x + a.width, b.x + b.width) - left, std::min(a.y + a.height, b.y + b.height) - top};
    }
    static Rect onScreen(const ui::Element& element, Rect part) {
        const Vec2 start = element.toRoot({part.x, part.y}), end = element.toRoot({part.x + part.width, part.y + part.height});
        return {start.x, start.y, end.x - start.x, end.y - start.y};
    }
    static bool contains(const ui::Element* above, const ui::Element* below) {
        while (below && below != above) below = below->parent();
        return below;
    }

    void collect(const ui::Element& element, Rect clip) {
        if (!element.isShown() || element.alpha <= 0) return;
        const Rect rect = onScreen(element, element.bounds());
        if (const auto* text = dynamic_cast<const ui::Text*>(&element)) return addText(*text, clip);
        const auto* group = dynamic_cast<const ui::Group*>(&element);
        if (!group) return;
        if (dynamic_cast<const ui::Button*>(group))
            add(mButtons, element, element.name + " \"" + element.text() + "\"", rect, clip);
        const Rect inner = group->clips ? overlap(clip, rect) : clip;
        if (inner.width <= 0 || inner.height <= 0) return;
        for (int i = 0; i < group->childCount(); ++i) collect(*group->childAt(i), inner);
    }
    void add(std::vector<Item>& items, const ui::Element& element, const std::string& name, Rect rect, Rect clip) {
        const Rect seen = overlap(rect, clip), screen = ui::Root::get().bounds();
        if (seen.width < 1 || seen.height < 1) return;
        const Rect shown = overlap(rect, screen);
        if (shown.width < rect.width - 1 || (clip.height >= screen.height && shown.height < rect.height - 1))
            errors.push_back(name + " leaves the screen");
        items.push_back({&element, name, seen});
    }
    void addText(const ui::Text& text, Rect clip) {
        constexpr float MinSize = 13, MinShrinkFactor = 0.78f;
        const auto layout = TextAccess::layoutOf(text);
        if (text.text().empty() || text.name == "hurtNum") return;  // damage numbers may overlap
        const std::string name = "\"" + text.text() + "\"";
        if (layout.size < MinSize || layout.size < text.size * MinShrinkFactor)
            errors.push_back(fmt::format("{} has font size {:.1f} instead of {}", name, layout.size, text.size));
        for (size_t i = 0; i < layout.lines.size(); ++i) {
            const Vec2 start = TextAccess::lineStartOf(text, layout.lines[i], i);
            const float height = layout.size * 0.9f;  // height of the letters without the line spacing
            add(mTexts, text, name, onScreen(text, {start.x, start.y - height / 2, layout.lines[i].width, height}), clip);
        }
    }
    void compare(const std::vector<Item>& items) {
        for (size_t i = 0; i < items.size(); ++i)
            for (size_t j = 0; j < i; ++j) {
                const Rect both = overlap(items[i].rect, items[j].rect);
                if (both.width < 2 || both.height < 2 || contains(items[i].element, items[j].element) ||
                    contains(items[j].element, items[i].element))
                    continue;
                errors.push_back(items[j].name + " and " + items[i].name + " overlap");
            }
    }
    std::vector<Item> mTexts, mButtons;
};
}  // namespace

/// Base of tests that run UI scenarios and check the layout at each checkpoint. The tests of all screens also compare
/// screenshots with the reference images beside this file. With SCREENSHOTS=1 in the environment, screenshots of all
/// checkpoints are saved in build/screenshots.
class ScenarioTest : public FullGameTest {
   protected:
    explicit ScenarioTest(const ScreenConfig& wanted = {"en", 10, 1280, 720}) : config(wanted) {
        device().language = config.language;
        window = Window::open(config.width, config.height, true);
        std::filesystem::create_directories(screenshotFolder);
        startGame();
        checkScreen("launch");
        ui::Root::get().pressKey(ui::Key::Enter);  // agrees to the terms
    }
    void checkScreen(const std::string& name) {
        for (int i = 0; i < 15; ++i) networkFrame();  // until animations have ended
        if (savesScreenshots) window->saveScreenshot(screenshotFolder + name + ".png");
        const std::string reference = fmt::format("tests/screens/reference_images/{}-{}.png", config.name, name);
        if (comparesScreenshots && fileExists(reference)) {
            // Resets clouds and petals: their state depends on how long the server took.
            for (Effect* effect : Effect::all())
                if (effect->loops) effect->progress = 0;
            networkFrame();
            EXPECT_TRUE(matchesReference(*window, reference));
        }
        for (const std::string& error : LayoutCheck().errors) ADD_FAILURE() << name << ": " << error;
        for (const std::string& problem : std::exchange(problems, {}))
            if (problem.find("sounds.ab") == problem.npos)  // built only where the packages with the sounds are installed
                ADD_FAILURE() << name << ": " << problem;
    }
    static void click(const char* button) {
        ui::Root& root = ui::Root::get();
        for (int i = 0; i < root.childCount(); ++i) {
            ui::Element* found = dynamic_cast<ui::Group&>(*root.childAt(i)).child(button);
            if (found && root.click(*found)) return;
        }
        ADD_FAILURE() << "there is no " << button << " to click";
    }
    /// Returns the centre of an element on the screen, in pixels.
    static Vec2 centerOf(const std::string& name) {
        const ui::Root& root = ui::Root::get();
        for (int i = 0; i < root.childCount(); ++i)
            if (const ui::Element* found = dynamic_cast<ui::Group&>(*root.childAt(i)).child(name))
                return found->toRoot({found->width() / 2, found->height() / 2}) * root.unit();
        ADD_FAILURE() << "there is no " << name;
        return {};
    }
    /// Touches an element and drags to the right, with the mouse (0) or a finger.
    static void hold(const std::string& name, int touch = 0) {
        ui::Root& root = ui::Root::get();
        const Vec2 at = centerOf(name);
        root.touchBegin(touch, at.x, at.y);
        root.touchMove(touch, at.x + 40 * root.unit(), at.y);
    }
    void doubleClick(const std::string& name) {
        const Vec2 at = centerOf(name);
        for (int click = 0; click < 2; ++click) {
            ui::Root::get().touchBegin(0, at.x, at.y);
            ui::Root::get().touchEnd(0, at.x, at.y);
            for (int i = 0; i < 12; ++i) networkFrame();
        }
    }
    void onScenarioYield(const std::string& checkpoint) override {
        static const std::map<std::string, ui::Key> keys{
            {"Space", ui::Key::Space}, {"Escape", ui::Key::Escape}, {"Enter", ui::Key::Enter}, {"Right", ui::Key::Right}};
        if (checkpoint.starts_with("hold ")) return hold(checkpoint.substr(5));
        if (checkpoint.starts_with("finger ")) return hold(checkpoint.substr(7), 1);
        if (checkpoint == "let go") {
            for (const int touch : {0, 1}) ui::Root::get().touchEnd(touch, 0, 0);
            return;
        }
        if (checkpoint.starts_with("double click ")) return doubleClick(checkpoint.substr(13));
        if (const auto key = keys.find(checkpoint); key != keys.end()) return ui::Root::get().pressKey(key->second);
        if (checkpoint.size() == 1) return ui::Root::get().dispatch("onKey", checkpoint);
        checkScreen(checkpoint);
    }
    /// Runs a scenario of scenarios.lua.
    void runScenario(const std::string& name) {
        ASSERT_TRUE(waitForScripts());
        try {
            FullGameTest::runScenario("tests/screens/scenarios.lua", name);
        } catch (const std::exception& error) {
            checkScreen("stuck");
            FAIL() << error.what();
        }
    }

    const ScreenConfig config;
    const bool savesScreenshots = std::getenv("SCREENSHOTS");
    const bool comparesScreenshots =
        std::string_view(testing::UnitTest::GetInstance()->current_test_info()->name()).starts_with("EveryScreen");
    const std::string screenshotFolder = "build/screenshots/" + std::string(config.name) + "/";
    std::unique_ptr<Window> window;
};

class ScreensTest : public ScenarioTest, public testing::WithParamInterface<ScreenConfig> {
   protected:
    ScreensTest() : ScenarioTest(GetParam()) {}
};

TEST_P(ScreensTest, EveryScreenCanBeUsed) { runScenario("allScreens"); }
TEST_P(ScreensTest, BattleLayoutIsReadable) {
    runScenario("signInWithItems");
    runScenario("battle");
}

TEST_P(ScreensTest, EveryCardIsReadable) {
    if (config.width == 1280) runScenario("allCards");  // cards have the same size on all screens
}

/// Runs the example page of the README for authors of scripts.
TEST_F(ScenarioTest, ReadmeExampleRuns) {
    const std::string readme = *readFile("content/scripts/README.md"), mark = "```lua\n";
    const size_t begin = readme.find(mark) + mark.size();
    const std::string example = readme.substr(begin, readme.find("```", begin) - begin);
    runScenario("signInWithItems");
    Lua::LuaMachine::GetInstance().engine().run("package.loaded['screens.larder'] = (function() " + example + " end)()",
                                                "README.md");
    runScenario("readmeExample");
}

INSTANTIATE_TEST_SUITE_P(, ScreensTest,
                         testing::Values(ScreenConfig{"en", 10, 1280, 720}, ScreenConfig{"cn", 40, 1280, 720},
                                         ScreenConfig{"tw", 41, 1280, 720}, ScreenConfig{"enLong", 10, 2400, 1080},
                                         ScreenConfig{"cnSquare", 40, 1024, 768},
                                         ScreenConfig{"enTall", 10, 720, 1280}),
                         [](const auto& instance) { return instance.param.name; });

TEST_F(ScenarioTest, KeysAloneStartARun) { runScenario("keysAlone"); }

/// The server may send a hero whose id the tables do not have.
TEST_F(ScenarioTest, LobbyWorksWithoutAHero) {
    runScenario("signInWithItems");
    PlayerDataMgr::GetInstance().mCurHero = {};
    Lua::LuaMachine::GetInstance().engine().run("require('screens.lobby'):refresh()", "test");
    checkScreen("no-hero");
}

TEST_F(ScenarioTest, ScriptErrorOnAPageReturnsToTheLobby) {
    runScenario("signInFirstTime");
    runScenario("scriptErrors");
    EXPECT_THAT(std::exchange(problems, {}),
                testing::UnorderedElementsAre(testing::HasSubstr("bag: there is no event RefreshPakage"),
                                              testing::HasSubstr("the row \"Ham\" has an unknown field, description"),
                                              testing::HasSubstr("NotThere")));
}

TEST_F(ScenarioTest, RecommendationsLeadToTheLastDungeon) {
    runScenario("signInFirstTime");
    runScenario("followRecommendations");
}

TEST_F(ScenarioTest, SignInShowsWhyItFailed) {
    runScenario("invalidAccounts");
    const uint16_t port = server->port();
    server.reset();
    runScenario("serverUnreachable");
    problems.clear();
    startServer(port);
    runScenario("signInWithItems");
    blockServer();
    runScenario("silentServer");
    unblockServer();
}

TEST_F(ScenarioTest, LostConnectionIsRetriedThenConfirmed) {
    runScenario("signInWithItems");
    const uint16_t port = server->port();
    server.reset();
    runScenario("connectionLost");
    problems.clear();  // all of them about the lost connection
    startServer(port);
    runScenario("reconnect");
}

TEST_F(ScenarioTest, ButtonStopsWaitingAfterATimeout) {
    runScenario("signInWithItems");
    blockServer();
    runScenario("requestTimeout");
    unblockServer();
    runScenario("lostReply");
    runScenario("unknownRefusal");
}

TEST_F(ScenarioTest, LevelUpMinigamesCanBeWon) {
    const auto setLevel = [&](int32_t level) {
        server->editAccount("wanderer", [&](server::Account& account) {
            account.mutable_roles()->mutable_roles(0)->set_lv(level);
            account.mutable_roles()->mutable_roles(0)->set_exp(100'000);
        });
    };
    runScenario("signInWithItems");
    setLevel(12);
    runScenario("lightsMinigame");
    setLevel(36);
    runScenario("stormMinigame");
}

TEST_F(ScenarioTest, FeaturesWorkAfterTwoDays) {
    runScenario("signInAndFeatures");
    server->advanceClock(2 * 24 * 3600);
    server->editAccount("wanderer", [](server::Account& account) {
        msg::pDungeon& dungeon = *account.mutable_dungeons()->mutable_dungeons(0);
        dungeon.set_status(2);
        for (int boss = 0; boss < 3; ++boss) dungeon.set_rewards(boss, 2);
        server::Win& win = *account.add_wins();
        win.set_map(dungeon.id());
        win.set_time(421);
        win.mutable_role()->set_id(1);
    });
    runScenario("featuresAfterTwoDays");
}

TEST_F(ScenarioTest, OpenScreensShowTheNewDay) {
    runScenario("signInWithItems");
    server->advanceClock(24 * 3600);
    runScenario("lobbyKnowsTheGiftOfTheNewDay");
    runScenario("useUpSupplies");
    server->advanceClock(24 * 3600);
    runScenario("openShopHasNewSupplies");
}

TEST_F(ScenarioTest, ADeletedAccountEndsTheGame) {
    runScenario("signInWithItems");
    runScenario("deleteTheAccount");
    EXPECT_TRUE(waitUntil([&] { return loop().isQuitting(); }));
    server->editAccount("wanderer", [&](server::Account& account) { EXPECT_GT(account.deleteat(), 0); });
}

TEST_F(ScenarioTest, PlayerCanReturnAfterSigningInElsewhere) {
    runScenario("signInWithItems");
    server->kick("wanderer", 2);
    runScenario("signInAgain");
}

/// A server that was updated while the client runs sends ids that the client's tables do not have.
TEST_F(ScenarioTest, UnknownIdsOfANewerServerAreLeftOut) {
    ASSERT_TRUE(waitForScripts());
    for (const char* name : {"HeroConfig", "MapConfig", "RelicConfig", "TaskConfig", "NewPlayerTaskConfig", "NpcConfig",
                             "MissionConfig", "GuideConfig", "ShopConfig", "StoreConfig", "PetConfig", "HeadConfig"}) {
        RowMap& rows = ConfigRes::configRes().at(name)->mCfgDict;
        Rows older;
        for (size_t i = 0; i < rows.size(); ++i)
            if (i == 0 || i % 3 != 0) older.insert(*rows.nth(i));
        rows.replace(older);
    }
    for (const int item : {103, 203, 303, 403, 603}) ItemConfig::GetInstance().mCfgDict.erase(item);
    runScenario("useNewerServer");
    const std::regex leftOut("^(taskCfg null|NewPlayerTaskConfig|NewGood Cfg is Null)");
    for (const std::string& problem : problems) EXPECT_TRUE(std::regex_search(problem, leftOut)) << problem;
}

TEST_F(ScenarioTest, EnabledButtonsAreNeverRefused) {
    runScenario("signInWithItems");
    for (int day = 0; day < 2; ++day) {
        runScenario("clickRandomly");
        server->advanceClock(10 * 3600);
    }
    for (const std::string& problem : problems) ADD_FAILURE() << problem;
}
