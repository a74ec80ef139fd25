#include <CLI/CLI.hpp>

#include <chrono>
#include <cstdio>
#include <thread>

#include "foundation/build_settings.h"
#include "foundation/singleton.h"
#include "platform/device.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/script.h"
#include "platform/storage.h"
#include "view/window.h"

struct Options {
    std::string settings = "build/settings.json", data = "build/data", shot;
    bool headless = false;
    double seconds = 0, speed = 1;
    unsigned seed = 1;
};

static int play(const Options& options) {
    BuildSettings::get().load(options.settings, true);
    dice().seed(options.seed);
    device().dataFolder = options.data + "/";
    settings().open(options.data + "/settings.json");
    secrets().open(options.data + "/secrets.json", true);

    Loop loop;
    const bool pictureOnly = !options.shot.empty();
    const auto window = options.headless && !pictureOnly ? nullptr : Window::open(1280, 720, pictureOnly);
    if (window) loop.onPhase(Phase::Input, [&] { window->readInput(); });
    Script script;
    script.run("print('hello from a script')", "hello.lua");
    constexpr float FrameTime = 1.0f / 60;
    auto next = std::chrono::steady_clock::now();
    while (!loop.quitting() && (options.seconds <= 0 || loop.time().now < options.seconds)) {
        loop.frame(FrameTime);
        if (window && !pictureOnly) window->draw();
        next += std::chrono::nanoseconds(static_cast<int64_t>(1e9 * FrameTime / options.speed));
        std::this_thread::sleep_until(next);
    }
    if (window && pictureOnly) window->savePicture(options.shot);
    dropInstances();
    return 0;
}

int main(int count, char** arguments) {
    Options options;
    CLI::App app("An action game: starts, updates itself, signs in and plays.");
    app.add_flag("--headless", options.headless, "no window, a line for each step");
    app.add_option("--settings", options.settings, "file of the build settings");
    app.add_option("--data", options.data, "folder of stored settings and downloads");
    app.add_option("--seconds", options.seconds, "ends after so much play");
    app.add_option("--speed", options.speed, "time runs so many times as fast")->check(CLI::PositiveNumber);
    app.add_option("--shot", options.shot, "writes the last picture as a PNG file");
    app.add_option("--seed", options.seed, "of all random draws");
    try {
        app.parse(count, arguments);
    } catch (const CLI::ParseError& error) {
        return app.exit(error);
    }
    try {
        return play(options);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
