// The interface on the sample game's blocks. Each figure stands beside its baseline.
#include <benchmark/benchmark.h>
#include <epoxy/gl.h>
#include <unistd.h>

#include <filesystem>

#include "pack/compose.h"
#include "platform/files/assets.h"
#include "platform/files/storage.h"
#include "platform/interface/ui.h"
#include "platform/loop.h"
#include "platform/machine/device.h"
#include "platform/scene/template.h"
#include "platform/scripts/script.h"
#include "view/window.h"

namespace {
/// The content in source form, as if it had been packed.
class Game {
   public:
    Game() {
        std::filesystem::create_directories(mFolder);
        std::filesystem::create_directory_symlink(std::filesystem::absolute("content"), mFolder / "Resources");
        device().packagedFolder = mFolder.string() + "/";
    }
    ~Game() {
        ui::Root::drop();
        std::filesystem::remove_all(mFolder);
    }
    static std::shared_ptr<Template> load(const std::string& file) {
        const auto read = [](const std::string& name) { return readFile("content/" + name).value(); };
        return Template::parse(composeTemplate(file, read), file);
    }
    Loop loop;
    Script script;

   private:
    const std::filesystem::path mFolder =
        std::filesystem::temp_directory_path() / ("ui_bench_" + std::to_string(getpid()));
};

// ------------------------------------------------------------------ lists and layout

/// One step of scrolling, a row further each time, with all that the rows say.
void scroll(benchmark::State& state, int items) {
    Game game;
    auto& list = ui::make<ui::List>();
    list.item = "ui://common/ListRow";
    list.setSize(784, 500);
    ui::Root::get().add(&list);
    game.script.run("rows = function(index, cell) cell:Fill{title = index, effect = '+500', quality = index % 6} end",
                    "bench");
    list.itemRenderer = [&](int index, ui::Element* cell) { game.script.run("rows(...)", "bench", {index, cell}); };
    list.setNumItems(items);
    float place = 0;
    for (auto _ : state) {
        place = place + 92 < list.contentSize().y - 500 ? place + 92 : 0;
        list.scrollTo({0, place});
    }
    state.counters["cells"] = list.cellCount();
}
void Ui_ScrollsListOf2000(benchmark::State& state) { scroll(state, 2000); }
void Ui_ScrollsListOf2000_AsOneOf20(benchmark::State& state) { scroll(state, 20); }

constexpr int Many = 1000;
void Ui_LaysOut1000(benchmark::State& state) {  // below 1 ms
    Game game;
    auto& group = ui::make<ui::Group>();
    group.setSize(1280, 720);
    for (int i = 0; i < Many; ++i) {
        auto& shape = ui::make<ui::Shape>();
        shape.setPlace(static_cast<float>(i), 10);
        shape.setSize(50, 20);
        shape.setRelations(i % 2 ? "left right" : "right bottom");
        group.add(&shape);
    }
    float width = 1280;
    for (auto _ : state) {
        width = width == 1280 ? 1600 : 1280;
        group.setSize(width, 720);
    }
}
void Ui_LaysOut1000_PlainRects(benchmark::State& state) {
    std::vector<Rect> rects(Many);
    for (auto _ : state) {
        for (size_t i = 0; i < rects.size(); ++i) (i % 2 ? rects[i].width : rects[i].x) += 320;
        benchmark::DoNotOptimize(rects.data());
    }
}

// ------------------------------------------------------------------ frames

/// The lobby as a player sees it, with something new everywhere.
constexpr const char* fullLobby = R"(
    local screen = UI.Package.Create('lobby', 'Lobby')
    UI.Root:AddChild(screen)
    screen:MakeFullScreen()
    screen:Fill{
        profile = {title = 'Qinglan', level = 'Lv 12', portrait = 'ui://common/Portrait#sword', animal = 'glyph://🦊', bar = 0.5},
        stamina = {label = '100'}, coins = {label = '35,997'}, stones = {label = '2,350'},
        guide = {label = 'Meet your hero'}, realms = {text = 'Enter Realm', detail = '6 · Mountain Gate'},
    }
    for place in ('tasks sign seven mail alchemy farm relics wishes heroes gear bag meridians shop'):gmatch('%a+') do
        screen:GetChild(place):Fill{text = place, badge = '3'}
    end
    for place in ('sign seven mail farm heroes'):gmatch('%a+') do
        screen:GetChild('news_' .. place):Fill{label = 'Letters: 3'}
    end
)";

/// At 1280x720, from the first quad to the last pixel. The time of the processor is that of all threads.
void draw(benchmark::State& state, bool lobby) {
    Game game;
    const auto window = Window::open(1280, 720, true);
    if (!window) return state.SkipWithError("no picture can be drawn here");
    if (lobby) {
        Game::load("scenes/lobby.json")->instantiate();
        Game::load("templates/hero_sword.json")
            ->instantiate(SceneObject::find("stages")->transform().find("island/hero"));
        game.script.run(fullLobby, "bench");
        game.loop.frame(0.02f);
    }
    PaintList quads;
    ui::Root::get().paintAll(quads);
    state.counters["quads"] = static_cast<double>(quads.size());
    for (auto _ : state) {
        window->draw();
        glFinish();
    }
}
void View_LobbyFrame(benchmark::State& state) { draw(state, true); }  // below 10 ms
void View_LobbyFrame_Empty(benchmark::State& state) { draw(state, false); }

BENCHMARK(Ui_ScrollsListOf2000)->Unit(benchmark::kMicrosecond);
BENCHMARK(Ui_ScrollsListOf2000_AsOneOf20)->Unit(benchmark::kMicrosecond);
BENCHMARK(Ui_LaysOut1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(Ui_LaysOut1000_PlainRects)->Unit(benchmark::kMicrosecond);
BENCHMARK(View_LobbyFrame)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK(View_LobbyFrame_Empty)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
}  // namespace
