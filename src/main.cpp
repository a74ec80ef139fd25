#include <CLI/CLI.hpp>
#include <fmt/format.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <random>
#include <thread>

#include "foundation/build_settings.h"
#include "foundation/singleton.h"
#include "platform/device.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/media.h"
#include "platform/process.h"
#include "platform/storage.h"
#include "platform/template.h"
#include "platform/ui.h"
#include "platform/web.h"
#include "startup/launch_view.h"
#include "startup/start.h"
#include "view/window.h"

namespace {
struct Options {
    std::string settings = "build/settings.json";
    std::string build;            // the folder of the settings, where everything lies that can be made again
    std::string content;          // empty: this project's own
    std::string name;             // of the content's folder
    std::string data, accounts;   // one of each for every game
    std::string resources, game;  // empty: the stand-ins
    std::string shot, size = "1280x720";
    bool headless = false;
    double seconds = 0, speed = 1;
    unsigned seed = 1;
};

/// A file by its place beside this program: the other programs were built there, too.
std::string besideMe(const char* name) { return std::filesystem::read_symlink("/proc/self/exe").parent_path() / name; }

std::string aboveZero(const std::string& text) {
    double number = 0;
    const bool isFine = CLI::detail::lexical_cast(text, number) && number > 0;
    return isFine ? "" : text + " is no number above 0";
}

std::string hostAndPort(const std::string& text) {
    const size_t colon = text.rfind(':');
    int port = 0;
    const bool isFine = colon != text.npos && colon > 0 && CLI::detail::lexical_cast(text.substr(colon + 1), port);
    return isFine && port > 0 && port < 65536 ? "" : text + " is no HOST:PORT";
}

std::string webAddress(const std::string& text) {
    return text.starts_with("http://") || text.starts_with("https://") ? "" : text + " is no URL";
}

/// Ends the program by itself when there is nothing to play: after --help, or with a line about a wrong option.
Options readOptions(int count, char** arguments) {
    Options options;
    CLI::App app("An action game: starts, updates itself, signs in and plays.");
    app.failure_message([](const CLI::App*, const CLI::Error& error) { return std::string(error.what()) + "\n"; });
    app.add_flag("--headless", options.headless, "no window, a line for each step; questions are answered with yes");
    app.add_option("--content", options.content, "another game, as a folder in source form");
    app.add_option("--data", options.data, "folder of stored settings and downloads");
    app.add_option("--resources", options.resources, "URL of another resource server")->check(webAddress);
    app.add_option("--game", options.game, "HOST:PORT of another game server")->check(hostAndPort);
    app.add_option("--seconds", options.seconds, "ends after so much play")->check(aboveZero);
    app.add_option("--speed", options.speed, "time runs so many times as fast")->check(aboveZero);
    app.add_option("--shot", options.shot, "writes a PNG picture and ends, after --seconds or 5; there is no window");
    app.add_option("--size", options.size)->group("");  // WIDTHxHEIGHT: for whoever draws screens, so not in the help
    app.add_option("--seed", options.seed, "of all random draws");
    app.add_option("--settings", options.settings, "file of the build settings")->take_last();  // `./run` names one first
    try {
        app.parse(count, arguments);
    } catch (const CLI::ParseError& error) {
        std::exit(app.exit(error));
    }
    if (!options.shot.empty() && options.seconds <= 0) options.seconds = 5;
    options.build = std::filesystem::absolute(options.settings).parent_path();
    const bool isOwn = options.content.empty();
    if (isOwn) options.content = besideMe("../../content");
    options.name = std::filesystem::absolute(options.content + "/").lexically_normal().parent_path().filename();
    const std::string ending = isOwn ? "" : "-" + options.name;
    if (options.data.empty()) options.data = options.build + "/data" + ending;
    options.accounts = options.build + "/accounts" + ending;
    return options;
}

/// Gives the folder of what the packer made. Where it fails it has said why, and the program ends.
std::string packContent(const Options& options) {
    const std::string packed = options.build + "/packed/" + options.name;
    Process packer({besideMe("pack"), options.content, packed, options.settings});
    for (std::string line; !(line = packer.readLine()).empty();) logInfo(line);
    if (packer.wait() != 0) std::exit(1);
    return packed;
}

/// Where no other servers were named, stand-ins run on free ports of this machine as long as what this returns.
std::vector<Process> chooseServers(const Options& options, const std::string& packed) {
    std::vector<Process> servers;
    std::vector<std::string*> places;
    const auto standIn = [&](std::string& place, const std::vector<std::string>& command) {
        servers.emplace_back(command);
        places.push_back(&place);
    };
    std::string resources = options.resources, game = options.game;
    if (resources.empty()) standIn(resources, {besideMe("resources"), packed + "/resources"});
    if (game.empty())
        standIn(game, {besideMe("server"), "--tables", options.content + "/tables", "--accounts", options.accounts});
    for (size_t i = 0; i < servers.size(); ++i) {  // all of them are starting by now
        const std::string answer = servers[i].readLine(), expected = "listening on ";
        if (!answer.starts_with(expected)) std::exit(1);  // it has said why
        *places[i] = "127.0.0.1:" + answer.substr(expected.size());
    }
    const size_t colon = game.rfind(':');
    auto& settings = BuildSettings::get();
    settings.set("resourceUrl", options.resources.empty() ? "http://" + resources + "/" : resources);
    settings.set("gameUrl", "tcp://" + game);
    settings.set("gameHost", game.substr(0, colon));
    settings.set("gamePort", game.substr(colon + 1));
    return servers;
}

/// The number by which the game server knows this device: drawn once, and nobody else's business.
std::string deviceId() {
    std::string id = secrets().text("deviceId");
    if (!id.empty()) return id;
    std::random_device source;
    id = fmt::format("{:08x}{:08x}{:08x}{:08x}", source(), source(), source(), source());
    secrets().set("deviceId", id);
    secrets().save();
    return id;
}

void prepareDevice(const Options& options, const std::string& packed) {
    device().packagedFolder = packed + "/package/";
    device().dataFolder = options.data + "/";
    const std::string_view language = std::getenv("LANG") ? std::getenv("LANG") : "";
    device().language = language.starts_with("zh_CN") ? 40 : language.starts_with("zh") ? 41 : 10;
    settings().open(options.data + "/settings.json");
    secrets().open(options.data + "/secrets.json", true);
    device().id = deviceId();
    WebRequest::allowPlainHttp(BuildSettings::get().number("allowPlainHttp"));
    dice().seed(options.seed);
}

volatile std::sig_atomic_t sAskedToEnd = 0;

/// Null for a game that nobody sees.
std::unique_ptr<Window> openWindow(const Options& options) {
    int width = 0, height = 0;
    if (std::sscanf(options.size.c_str(), "%dx%d", &width, &height) != 2 || width < 1 || height < 1)
        throw std::runtime_error("--size takes WIDTHxHEIGHT, not " + options.size);
    if (options.headless && options.shot.empty()) return nullptr;
    auto window = Window::open(width, height, !options.shot.empty());
    if (!window && !options.shot.empty()) throw std::runtime_error("there is nothing to draw a picture with");
    return window;
}

/// Only with somebody in front of the screen.
void openToPlayer() {
    openSpeakers();
    device().openAddress = [](const std::string& address) {
        guarded("no browser", [&] { startAlone({"/usr/bin/xdg-open", address}); });
    };
}

void play(const Options& options) {
    struct AfterLoop {  // the scripts' last module, which the loop's end runs, still finds all of them
        ~AfterLoop() {
            dropInstances();
            ui::Root::drop();
        }
    } afterLoop;
    Loop loop;
    const auto window = openWindow(options);
    const bool isSeen = window && options.shot.empty();
    LaunchView::sAlwaysYes = !isSeen;
    if (isSeen) openToPlayer();
    if (window) loop.onPhase(Phase::Input, [&] { window->readInput(); });
    Start start;

    constexpr float FrameTime = 1.0f / 60;
    const auto wait = std::chrono::nanoseconds(static_cast<int64_t>(1e9 * FrameTime / options.speed));
    auto next = std::chrono::steady_clock::now();
    while (!loop.quitting() && !sAskedToEnd && (options.seconds <= 0 || loop.time().unscaledNow < options.seconds)) {
        loop.frame(FrameTime);
        start.isOver();
        if (isSeen) window->draw();
        next = std::max(next + wait, std::chrono::steady_clock::now() - wait);  // a long frame is not made up for
        std::this_thread::sleep_until(next);
    }
    if (!options.shot.empty() && window) window->savePicture(options.shot);
    if (!start.isOver()) throw std::runtime_error("the game had not started when it ended");
}
}  // namespace

int main(int count, char** arguments) {
    const Options options = readOptions(count, arguments);
    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { sAskedToEnd = 1; });
    try {
        BuildSettings::get().load(options.settings, true);
        const std::string packed = packContent(options);
        const auto servers = chooseServers(options, packed);
        prepareDevice(options, packed);
        play(options);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
