#include <CLI/CLI.hpp>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <random>
#include <thread>

#include "foundation/build_settings.h"
#include "foundation/singleton.h"
#include "options.h"
#include "platform/media/audio_output.h"
#include "platform/files/storage.h"
#include "platform/ui/ui.h"
#include "platform/frame_pacer.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/system/device.h"
#include "platform/system/process.h"
#include "startup/launch_view.h"
#include "startup/auto_sign_in.h"
#include "startup/game_startup.h"
#include "renderer/window.h"

namespace {
Options readOptions(int count, char** arguments) {
    Options options;
    CLI::App commandLine("The client of an action game: updates itself, signs in and plays.");
    addOptions(commandLine, options);
    commandLine.add_option("--package", options.package, "folder with the content that comes with the program")->type_name("DIR");
    parse(commandLine, options, count, arguments);
    if (!options.screenshot.empty() && options.seconds <= 0) options.seconds = 8;
    if (options.isPlayed() && commandLine.count("--seed") == 0) options.seed = std::random_device()();
    return options;
}

/// Reads the build settings and replaces the servers in them by those of the command line.
void loadBuildSettings(const Options& options) {
    auto& settings = BuildSettings::get();
    settings.load(options.settingsFile());
    if (!options.gameServer.empty()) {
        const size_t colon = options.gameServer.rfind(':');
        settings.set("gameHost", options.gameServer.substr(0, colon));
        settings.set("gamePort", options.gameServer.substr(colon + 1));
        settings.set("gameUrl", "");
    }
    const std::string host = settings.text("gameHost");
    if (host.empty()) throw InvalidOperation("neither the command line nor the build settings name a game server");
    if (settings.text("gameUrl").empty()) settings.set("gameUrl", "tcp://" + host + ":" + settings.text("gamePort"));

    std::string resources = options.resourceServer.empty() ? settings.text("resourceUrl") : options.resourceServer;
    if (resources.empty()) return;  // the header in the package names the server
    if (!resources.ends_with('/')) resources += '/';
    settings.set("resourceUrl", resources);
    for (const std::string name : {"terms", "privacy"})  // by default these are pages of the content
        if (settings.text(name + "Url").empty()) settings.set(name + "Url", resources + "pages/" + name + ".html");
}

void prepareDevice(const Options& options) {
    const std::string package = options.package.empty() ? pathBesideProgram("package") : options.package;
    if (!std::filesystem::is_directory(package)) throw IoError(package + " is missing");
    device().packagedFolder = std::filesystem::absolute(package).string() + "/";
    device().dataFolder = options.data + "/";
    device().language = systemLanguage();
    settings().open(options.data + "/settings.json");
    protectedSettings().open(options.data + "/secrets.json", true);
    device().id = storedDeviceId();
    device().packageId = BuildSettings::get().text("packageId");
    gameRandom().seed(options.seed);
}

volatile std::sig_atomic_t sQuitRequested = 0;

/// Handles SIGINT and SIGTERM: the first one quits at the end of the frame. The next one ends the program at once, because a
/// script that never returns would keep the frame from ending.
void requestQuit(int) {
    sQuitRequested = 1;
    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, SIG_DFL);
}

/// Returns null if the game runs without a window. For a screenshot the window is invisible.
std::unique_ptr<Window> openWindow(const Options& options) {
    if (options.headless && options.screenshot.empty()) return nullptr;
    return Window::open(options.size.width, options.size.height, !options.screenshot.empty());
}

/// Enables what a game without a window must not do: play sounds and open web pages in the system's browser.
void enableSoundAndBrowser() {
    openAudioOutput();
    device().openUrl = [](const std::string& address, const std::function<void(bool)>& done) {
        if (!tryRun("no browser", [&] { startDetached({"/usr/bin/xdg-open", address}, done); })) done(false);
    };
}

void runGame(const Options& options) {
    struct AfterLoop {  // destroyed after the loop: the end of the loop runs a last script, which uses the singletons and the UI
        ~AfterLoop() {
            destroyInstances();
            ui::Root::destroy();
        }
    } afterLoop;
    Loop loop;
    const auto window = openWindow(options);
    const bool isInteractive = window && options.isPlayed();
    LaunchView::sAutoAccept = !isInteractive;
    if (isInteractive) enableSoundAndBrowser();
    if (window) loop.onPhase(Phase::Input, [&] { window->readInput(); });
    GameStartup start;
    std::optional<AutoSignIn> autoSignIn;
    if (!isInteractive) autoSignIn.emplace();
    if (options.headless) printStatusOnEvents();
    if (!window && !options.headless)
        std::puts("no display found: running without a window and signing in automatically. Ctrl+C quits");

    constexpr float MaxCatchUp = 0.1f;  // seconds; after a longer stall, or on a machine that is too slow, the game slows down
    const auto speed = static_cast<float>(options.speed);
    const auto wait = std::chrono::nanoseconds(static_cast<int64_t>(1e9f * FramePacer::FrameLength / speed));
    auto next = std::chrono::steady_clock::now(), last = next;
    FramePacer pacer;
    int frames = 1;  // until the next image; always 1 without a window, so that such runs can be repeated
    while (!loop.isQuitting() && !sQuitRequested && (options.seconds <= 0 || loop.time().unscaledNow < options.seconds)) {
        for (int i = 0; i < frames && !loop.isQuitting(); ++i) loop.runFrame(FramePacer::FrameLength);
        if (start.isFinished() && autoSignIn) autoSignIn->update();
        if (isInteractive) window->draw();
        next = std::max(next + wait, std::chrono::steady_clock::now());
        std::this_thread::sleep_until(next);
        const auto now = std::chrono::steady_clock::now();
        const std::chrono::duration<float> took = now - std::exchange(last, now);
        if (isInteractive) frames = pacer.framesAfter(std::min(took.count(), MaxCatchUp) * speed);
    }
    if (!options.screenshot.empty() && window) window->saveScreenshot(options.screenshot);
    const bool hasPlayerQuit = isInteractive && (loop.isQuitting() || sQuitRequested);  // for example by refusing the terms
    if (!hasPlayerQuit) start.requireFinished();
}
}  // namespace

int main(int count, char** arguments) {
    Options options = readOptions(count, arguments);
    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, requestQuit);
    try {
        loadBuildSettings(options);
        options.data = options.data.empty() ? gameDataFolder() : std::filesystem::absolute(options.data).string();
        const FolderLock data(options.data);
        openLogFile(options.data + "/log.txt");
        prepareDevice(options);
        runGame(options);
        return 0;
    } catch (const std::exception& error) {
        logError(error.what());  // the terminal shows it, too
        if (options.isPlayed()) showErrorWindow(error.what());
        return 1;
    }
}
