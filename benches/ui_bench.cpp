// Measures the UI with the layouts of the sample game.
#include <epoxy/gl.h>
#include <unistd.h>

#include <filesystem>

#include "benchmark.h"
#include "content_builder/template_composer.h"
#include "platform/files/assets.h"
#include "platform/files/storage.h"
#include "platform/loop.h"
#include "platform/scene/template.h"
#include "platform/scripts/script.h"
#include "platform/system/device.h"
#include "platform/ui/ui.h"
#include "renderer/window.h"

namespace {
/// A loop and a script engine that load the content directly from its source folder.
class Game {
   public:
    Game() {
        std::filesystem::create_directories(mFolder);
        // The target must be absolute: a relative one would be resolved from the folder of the
        // link, not from the working directory.
        std::filesystem::create_directory_symlink(std::filesystem::absolute("content"), mFolder / "Resources");
        device().packagedFolder = mFolder.string() + "/";
    }
    ~Game() {
        // The UI is destroyed while script and loop still exist, since members are destroyed only
        // after this body. The list in scroll, for example, has a callback that uses the script.
        ui::Root::destroy();
        // remove_all deletes the link itself and does not follow it, so the source folder keeps
        // its content.
        std::filesystem::remove_all(mFolder);
    }
    static std::shared_ptr<Template> load(const std::string& file) {
        const auto read = [](const std::string& name) { return readFile("content/" + name).value(); };
        return Template::parse(composeTemplate(file, read), file);
    }
    Loop loop;
    ScriptEngine script;

   private:
    // The process id keeps two simultaneous runs apart; process 4242 uses ui_bench_4242.
    const std::filesystem::path mFolder =
        std::filesystem::temp_directory_path() / ("ui_bench_" + std::to_string(getpid()));
};

// ------------------------------------------------------------------ lists and layout

/// Scrolls a list by one row, including the script that fills the new row.
double scroll(int items) {
    Game game;
    auto& list = ui::createElement<ui::List>();
    list.item = "ui://common/ListRow";
    list.setSize(784, 500);
    ui::Root::get().add(&list);
    // Defines the function once, outside the measurement. The renderer below then only calls it,
    // and passes index and cell on through the dots.
    game.script.run("rows = function(index, cell) cell:Fill{title = index, effect = '+500', quality = index % 6} end",
                    "bench");
    list.itemRenderer = [&](int index, ui::Element* cell) { game.script.run("rows(...)", "bench", {index, cell}); };
    list.setNumItems(items);
    float place = 0;
    return secondsPerCall([&] {
        // 500 is the height of the list and 92 the step of one row. With a content height of 1,840
        // the limit is 1,340: place grows to 1,288, and the next call starts again at 0.
        place = place + 92 < list.contentSize().y - 500 ? place + 92 : 0;
        list.scrollTo({0, place});
    });
}

constexpr int Many = 1000;
double layOut() {
    Game game;
    auto& group = ui::createElement<ui::Group>();
    group.setSize(1280, 720);
    for (int i = 0; i < Many; ++i) {
        auto& shape = ui::createElement<ui::Shape>();
        shape.setPlace(static_cast<float>(i), 10);
        shape.setSize(50, 20);
        shape.setRelations(i % 2 ? "left right" : "right bottom");
        group.add(&shape);
    }
    float width = 1280;
    return secondsPerCall([&] {
        // Switches between two widths, so that no two calls in a row set the same size. Both are
        // whole numbers that a float holds exactly, so the comparison is reliable.
        width = width == 1280 ? 1600 : 1280;
        group.setSize(width, 720);
    });
}
double moveRects() {
    std::vector<Rect> rects(Many);
    return secondsPerCall([&] {
        // The same change without a layout system: 320 is the difference between the widths 1600
        // and 1280 in layOut. Odd rectangles get wider and even ones move.
        for (size_t i = 0; i < rects.size(); ++i) (i % 2 ? rects[i].width : rects[i].x) += 320;
        doNotOptimize(rects.data());
    });
}

// ------------------------------------------------------------------ frames

/// The lobby with a badge on every entry.
constexpr const char* fullLobby = R"(
    local screen = UI.Package.Create('lobby', 'Lobby')
    UI.Root:AddChild(screen)
    screen:MakeFullScreen()
    screen:Fill{
        profile = {title = 'Qinglan', level = 'Lv 12', portrait = 'ui://common/Portrait#sword', pet = 'glyph://🦊', bar = 0.5},
        stamina = {label = '100'}, coins = {label = '35,997'}, stones = {label = '2,350'},
        guide = {label = 'Meet your hero'}, dungeons = {text = 'Enter Realm', detail = '6 · Mountain Gate'},
    }
    local places = 'tasks daily_sign_in seven_days mail alchemy farm relics wishes heroes gear bag acupoints shop'
    for place in places:gmatch('[%a_]+') do
        screen:GetChild(place):Fill{text = place, badge = '3'}
    end
    for place in ('daily_sign_in seven_days mail farm heroes'):gmatch('[%a_]+') do
        screen:GetChild('badge_' .. place):Fill{label = 'Letters: 3'}
    end
)";

/// Draws a frame at 1280x720 and waits until the GPU has finished.
double draw(bool lobby) {
    Game game;
    const auto window = Window::open(1280, 720, true);
    if (lobby) {
        // The lobby comes first, because the hero is attached to a place inside it, below the
        // object named stages.
        Game::load("scenes/lobby.json")->instantiate();
        Game::load("templates/hero_sword.json")
            ->instantiate(SceneObject::find("stages")->transform().find("island/hero"));
        // In the script, the pattern [%a_]+ counts the underscore as part of a word, so
        // daily_sign_in stays one name. Five of the 13 entries also get a text on their badge,
        // through names such as badge_mail.
        game.script.run(fullLobby, "bench");
        game.loop.runFrame(0.02f);
    }
    return secondsPerCall([&] {
        window->draw();
        // Without glFinish the call could return while the GPU is still drawing. The clock must
        // measure elapsed time for the same reason: CPU time would leave out the waiting.
        glFinish();
    }, CLOCK_MONOTONIC);
}

// Scrolling is compared with the same work on 20 items, which shows how much the length of the
// list matters.
const BenchmarkGroup rows({
    {"ui, scrolling a list of 2,000 by a row", [] { return scroll(2000); }, "list of 20", [] { return scroll(20); }},
    {"ui, layout of 1,000 elements", layOut, "plain rectangles", moveRects, ms(1)},
    {"rendering, lobby frame", [] { return draw(true); }, "empty window", [] { return draw(false); }, ms(10)},
});
}  // namespace
