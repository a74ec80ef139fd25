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
#include "platform/media/media.h"
#include "platform/files/storage.h"
#include "platform/ui/ui.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/system/device.h"
#include "platform/system/process.h"
#include "platform/system/web_request.h"
#include "startup/launch_view.h"
#include "startup/auto_sign_in.h"
#include "startup/content_build_stamp.h"
#include "startup/account_storage.h"
#include "startup/game_startup.h"
#include "renderer/window.h"

namespace {
/// Gives the folder of what the packer made, now or before. Where it fails it has said why, and the program ends.
std::string buildContent(const Options& options) {
    const std::string packed = options.build + "/packed/" + options.contentName;
    if (ContentBuildStamp(options.content, packed, options.settings).isUpToDate()) return packed;
    Process packer({pathBesideProgram("pack"), options.content, packed, options.settings});
    for (std::string line; !(line = packer.readLine()).empty();) logInfo(line);
    if (packer.wait() != 0) std::exit(1);
    return packed;
}

/// What the player is asked to read before he agrees. A build that has such pages elsewhere names them in its settings.
void setPolicyUrls(const std::string& resources, const std::string& packed) {
    auto& settings = BuildSettings::get();
    for (const std::string name : {"terms", "privacy"}) {
        const std::string page = "pages/" + name + ".html";
        if (settings.text(name + "Url").empty() && fileExists(packed + "/resources/" + page))
            settings.set(name + "Url", resources + page);
    }
}

/// Where no other servers were named, stand-ins run on free ports of this machine as long as what this returns.
std::vector<Process> startLocalServers(const Options& options, const std::string& packed) {
    std::vector<Process> servers;
    std::vector<std::string*> addresses;
    const auto startServer = [&](std::string& place, const std::vector<std::string>& command) {
        servers.emplace_back(command);
        addresses.push_back(&place);
    };
    std::string resources = options.resourceServer, game = options.gameServer;
    if (resources.empty()) startServer(resources, {pathBesideProgram("resources"), packed + "/resources"});
    if (game.empty()) {
        moveAccountsToUserData(options.accountFolder);
        startServer(game, {pathBesideProgram("server"), "--tables", options.content + "/tables", "--accounts", options.accountFolder});
    }
    for (size_t i = 0; i < servers.size(); ++i) {  // all of them are starting by now
        const std::string answer = servers[i].readLine(), expected = "listening on ";
        if (!answer.starts_with(expected)) std::exit(1);  // it has said why
        *addresses[i] = "127.0.0.1:" + answer.substr(expected.size());
    }
    if (options.resourceServer.empty()) {
        resources = "http://" + resources + "/";
        setPolicyUrls(resources, packed);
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
    std::string id = protectedSettings().text("deviceId");
    if (!id.empty()) return id;
    std::random_device source;
    id = fmt::format("{:08x}{:08x}{:08x}{:08x}", source(), source(), source(), source());
    protectedSettings().set("deviceId", id);
    if (!protectedSettings().save()) throw std::runtime_error("the folder of the game's data cannot be used");
    return id;
}

/// Each of these settings stands for those after it.
int systemLanguage() {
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
    device().language = systemLanguage();
    settings().open(options.data + "/settings.json");
    protectedSettings().open(options.data + "/secrets.json", true);
    device().id = deviceId();
    device().packageId = BuildSettings::get().text("packageId");
    WebRequest::allowPlainHttp(BuildSettings::get().number("allowPlainHttp"));
    gameRandom().seed(options.seed);
}

volatile std::sig_atomic_t sQuitRequested = 0;

/// Null for a game that nobody sees.
std::unique_ptr<Window> openWindow(const Options& options) {
    if (options.headless && options.screenshot.empty()) return nullptr;
    auto window = Window::open(options.size.first, options.size.second, !options.screenshot.empty());
    if (!window && !options.screenshot.empty()) throw std::runtime_error("there is nothing to draw a picture with");
    return window;
}

/// For whoever sees no window: how far the game has come. The scripts' own lines stand between these.
void printStatus(const char* step) {
    std::puts(step);
    std::fflush(stdout);
}
void printStatusOnEvents() {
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
        NotifyMgr::GetInstance().OnMsg(event, [step](const Args&) { printStatus(step); }, Value("steps"));
}

/// Only with somebody in front of the screen.
void enableSoundAndBrowser() {
    openAudioOutput();
    device().openUrl = [](const std::string& address, const std::function<void(bool)>& done) {
        if (!tryRun("no browser", [&] { startDetached({"/usr/bin/xdg-open", address}, done); })) done(false);
    };
}

/// Plays as many frames as the time since the last picture takes: a window that draws slowly shows fewer pictures of the same
/// game. None is longer than the game can bear, and of a long stall only the first moment is made up for.
void advanceGame(Loop& loop, float seconds) {
    constexpr float MaxFrameTime = 0.05f, MaxCatchUp = 0.25f;
    seconds = std::min(seconds, MaxCatchUp);
    const float count = std::ceil(seconds / MaxFrameTime);
    for (float i = 0; i < count && !loop.isQuitting(); ++i) loop.runFrame(seconds / count);
}

void runGame(const Options& options) {
    struct AfterLoop {  // the scripts' last module, which the loop's end runs, still finds all of them
        ~AfterLoop() {
            destroyInstances();
            ui::Root::destroy();
        }
    } afterLoop;
    Loop loop;
    const auto window = openWindow(options);
    const bool isInteractive = window && options.screenshot.empty();
    LaunchView::sAutoAccept = !isInteractive;
    if (isInteractive) enableSoundAndBrowser();
    if (window) loop.onPhase(Phase::Input, [&] { window->readInput(); });
    GameStartup start;
    std::optional<AutoSignIn> autoSignIn;
    if (!isInteractive) autoSignIn.emplace();
    if (options.headless) printStatusOnEvents();
    if (!isInteractive && !options.headless && options.seconds <= 0)
        std::puts("there is no display: the game goes on to the lobby by itself, Ctrl+C ends it");

    constexpr float FrameTime = 1.0f / 60;
    const auto wait = std::chrono::nanoseconds(static_cast<int64_t>(1e9 * FrameTime / options.speed));
    auto next = std::chrono::steady_clock::now(), last = next;
    float seconds = FrameTime;  // of the game; runs that nobody sees are all alike
    while (!loop.isQuitting() && !sQuitRequested && (options.seconds <= 0 || loop.time().unscaledNow < options.seconds)) {
        advanceGame(loop, seconds);
        if (start.isFinished() && autoSignIn) autoSignIn->update();
        if (isInteractive) window->draw();
        next = std::max(next + wait, std::chrono::steady_clock::now());
        std::this_thread::sleep_until(next);
        const auto now = std::chrono::steady_clock::now();
        const std::chrono::duration<float> took = now - std::exchange(last, now);
        if (isInteractive) seconds = took.count() * static_cast<float>(options.speed);
    }
    if (!options.screenshot.empty() && window) window->saveScreenshot(options.screenshot);
    start.requireFinished();
}
}  // namespace

int main(int count, char** arguments) {
    const Options options = readOptions(count, arguments);
    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { sQuitRequested = 1; });
    try {
        BuildSettings::get().load(options.settings, true);
        const FolderLock data(options.data);
        openLogFile(options.data + "/log.txt");
        const std::string packed = buildContent(options);
        if (options.headless) printStatus("packed");
        const auto servers = startLocalServers(options, packed);
        prepareDevice(options, packed);
        runGame(options);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
