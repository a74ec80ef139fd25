#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <random>
#include <thread>

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "foundation/singleton.h"
#include "options.h"
#include "platform/files/media.h"
#include "platform/files/storage.h"
#include "platform/interface/ui.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/machine/device.h"
#include "platform/machine/process.h"
#include "platform/machine/web.h"
#include "startup/launch_view.h"
#include "startup/lone_player.h"
#include "startup/packing_stamp.h"
#include "startup/progress.h"
#include "startup/start.h"
#include "view/window.h"

namespace {
/// Gives the folder of what the packer made, now or before. Where it fails it has said why, and the program ends.
std::string packContent(const Options& options) {
    const std::string packed = options.build + "/packed/" + options.name;
    if (PackingStamp(options.content, packed, options.settings).holds()) return packed;
    Process packer({besideMe("pack"), options.content, packed, options.settings});
    for (std::string line; !(line = packer.readLine()).empty();) logInfo(line);
    if (packer.wait() != 0) std::exit(1);
    return packed;
}

/// What the player is asked to read before he agrees. A build that has such pages elsewhere names them in its settings.
void offerPages(const std::string& resources, const std::string& packed) {
    auto& settings = BuildSettings::get();
    for (const std::string name : {"terms", "privacy"}) {
        const std::string page = "pages/" + name + ".html";
        if (settings.text(name + "Url").empty() && fileExists(packed + "/resources/" + page))
            settings.set(name + "Url", resources + page);
    }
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
    if (game.empty()) {
        keepProgress(options.accounts);
        standIn(game, {besideMe("server"), "--tables", options.content + "/tables", "--accounts", options.accounts});
    }
    for (size_t i = 0; i < servers.size(); ++i) {  // all of them are starting by now
        const std::string answer = servers[i].readLine(), expected = "listening on ";
        if (!answer.starts_with(expected)) std::exit(1);  // it has said why
        *places[i] = "127.0.0.1:" + answer.substr(expected.size());
    }
    if (options.resources.empty()) {
        resources = "http://" + resources + "/";
        offerPages(resources, packed);
    }
    const size_t colon = game.rfind(':');
    auto& settings = BuildSettings::get();
    settings.set("resourceUrl", resources);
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
    if (!secrets().save()) throw std::runtime_error("the folder of the game's data cannot be used");
    return id;
}

/// Each of these settings stands for those after it.
int languageOfTheSystem() {
    for (const char* setting : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const std::string_view language = std::getenv(setting) ? std::getenv(setting) : "";
        if (language.empty()) continue;
        for (const char* traditional : {"zh_TW", "zh_HK", "zh_MO"})
            if (language.starts_with(traditional)) return 41;
        return language.starts_with("zh") ? 40 : 10;
    }
    return 10;
}

void prepareDevice(const Options& options, const std::string& packed) {
    device().packagedFolder = packed + "/package/";
    device().dataFolder = options.data + "/";
    device().language = languageOfTheSystem();
    settings().open(options.data + "/settings.json");
    secrets().open(options.data + "/secrets.json", true);
    device().id = deviceId();
    device().packageId = BuildSettings::get().text("packageId");
    WebRequest::allowPlainHttp(BuildSettings::get().number("allowPlainHttp"));
    dice().seed(options.seed);
}

volatile std::sig_atomic_t sAskedToEnd = 0;

/// Null for a game that nobody sees.
std::unique_ptr<Window> openWindow(const Options& options) {
    if (options.headless && options.shot.empty()) return nullptr;
    auto window = Window::open(options.size.first, options.size.second, !options.shot.empty());
    if (!window && !options.shot.empty()) throw std::runtime_error("there is nothing to draw a picture with");
    return window;
}

/// For whoever sees no window: how far the game has come. The scripts' own lines stand between these.
void say(const char* step) {
    std::puts(step);
    std::fflush(stdout);
}
void tellSteps() {
    constexpr std::pair<GameEvent, const char*> Steps[] = {
        {GameEvent::HotUpdateLocalOver, "looking for updates"},
        {GameEvent::HotUpdateOver, "up to date"},
        {GameEvent::RequestPlayerMsg, "signed in"},
        {GameEvent::LoginPassFail, "the server refuses the sign-in"},
        {GameEvent::NetClosed, "the game server is away"},
        {GameEvent::OpenLobbyUI, "in the lobby"},
        {GameEvent::OpenBattleUI, "in a realm"},
        {GameEvent::OpenBattleResultUI, "the run is over"},
    };
    for (const auto& [event, step] : Steps)
        NotifyMgr::GetInstance().OnMsg(event, [step](const Args&) { say(step); }, Value("steps"));
}

/// Only with somebody in front of the screen.
void openToPlayer() {
    openSpeakers();
    device().openAddress = [](const std::string& address, const std::function<void(bool)>& done) {
        if (!guarded("no browser", [&] { startAlone({"/usr/bin/xdg-open", address}, done); })) done(false);
    };
}

/// Plays as many frames as the time since the last picture takes: a window that draws slowly shows fewer pictures of the same
/// game. None is longer than the game can bear, and of a long stall only the first moment is made up for.
void playFrames(Loop& loop, float seconds) {
    constexpr float Longest = 0.05f, Stall = 0.25f;
    seconds = std::min(seconds, Stall);
    const float count = std::ceil(seconds / Longest);
    for (float i = 0; i < count && !loop.quitting(); ++i) loop.frame(seconds / count);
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
    std::optional<LonePlayer> alone;
    if (!isSeen) alone.emplace();
    if (options.headless) tellSteps();
    if (!isSeen && !options.headless && options.seconds <= 0)
        std::puts("there is no display: the game goes on to the lobby by itself, Ctrl+C ends it");

    constexpr float FrameTime = 1.0f / 60;
    const auto wait = std::chrono::nanoseconds(static_cast<int64_t>(1e9 * FrameTime / options.speed));
    auto next = std::chrono::steady_clock::now(), last = next;
    float seconds = FrameTime;  // of the game; runs that nobody sees are all alike
    while (!loop.quitting() && !sAskedToEnd && (options.seconds <= 0 || loop.time().unscaledNow < options.seconds)) {
        playFrames(loop, seconds);
        if (start.isOver() && alone) alone->step();
        if (isSeen) window->draw();
        next = std::max(next + wait, std::chrono::steady_clock::now());
        std::this_thread::sleep_until(next);
        const auto now = std::chrono::steady_clock::now();
        const std::chrono::duration<float> took = now - std::exchange(last, now);
        if (isSeen) seconds = took.count() * static_cast<float>(options.speed);
    }
    if (!options.shot.empty() && window) window->savePicture(options.shot);
    start.end();
}
}  // namespace

int main(int count, char** arguments) {
    const Options options = readOptions(count, arguments);
    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { sAskedToEnd = 1; });
    try {
        BuildSettings::get().load(options.settings, true);
        const FolderLock data(options.data);
        writeLogTo(options.data + "/log.txt");
        const std::string packed = packContent(options);
        if (options.headless) say("packed");
        const auto servers = chooseServers(options, packed);
        prepareDevice(options, packed);
        play(options);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
