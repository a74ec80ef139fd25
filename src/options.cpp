#include "options.h"

#include <CLI/CLI.hpp>

#include <filesystem>
#include <random>

#include "platform/files/cipher.h"
#include "platform/system/process.h"
#include "platform/system/web_request.h"

static std::string checkPositive(const std::string& text) {
    double number = 0;
    const bool isValid = CLI::detail::lexical_cast(text, number) && number > 0;
    return isValid ? "" : text + " is not a number above 0";
}

static std::string checkHostAndPort(const std::string& text) {
    const size_t colon = text.rfind(':');
    int port = 0;
    const bool isValid = colon != text.npos && colon > 0 && CLI::detail::lexical_cast(text.substr(colon + 1), port);
    return isValid && port > 0 && port < 65536 ? "" : text + " is not HOST:PORT";
}

static bool readSize(const std::string& text, std::pair<int, int>& size) {
    const size_t cross = std::min(text.find('x'), text.size() - 1);
    return CLI::detail::lexical_cast(text.substr(0, cross), size.first) && size.first > 0 &&
           CLI::detail::lexical_cast(text.substr(cross + 1), size.second) && size.second > 0;
}

static std::string checkUrl(const std::string& text) { return isWebUrl(text) ? "" : text + " is not a URL"; }

/// Sets the folders that the command line does not name. Each content folder has its own data and accounts, because ids
/// in them refer to its tables.
static void chooseFolders(Options& options) {
    options.build = std::filesystem::absolute(options.build).string();
    if (options.settings.empty()) options.settings = options.build + "/settings.json";
    const bool isProjectContent = options.content.empty();
    if (isProjectContent) options.content = pathBesideProgram("../../content");
    const auto folder = std::filesystem::absolute(options.content + "/").lexically_normal().parent_path();
    options.contentName = folder.filename();
    if (!isProjectContent) options.contentName += "-" + md5Hex(folder.string()).substr(0, 8);  // its name alone may not be unique
    const std::string suffix = isProjectContent ? "" : "-" + options.contentName;
    options.data = options.data.empty() ? options.build + "/data" + suffix : std::filesystem::absolute(options.data).string();
    options.accountFolder = options.build + "/accounts" + suffix;
}

Options readOptions(int count, char** arguments) {
    Options options;
    CLI::App app("An action game: starts, updates itself, signs in and plays.", "./run");
    app.failure_message([](const CLI::App*, const CLI::Error& error) {
        const std::string reason = error.what();
        if (error.get_name() != "ArgumentMismatch") return reason + "\n";
        return reason.substr(0, reason.find(':')) + " needs a value, see ./run --help\n";
    });
    const auto add = [&app](const char* name, auto& value, const char* kind, const char* meaning) {
        return app.add_option(name, value, meaning)->type_name(kind);
    };
    app.add_flag("--headless", options.headless, "run without a window, print each step and answer questions with yes");
    add("--content", options.content, "DIR", "content folder to play");
    add("--data", options.data, "DIR", "folder for settings and downloads");
    add("--resources", options.resourceServer, "URL", "resource server to use instead of a local one")->check(checkUrl);
    add("--game", options.gameServer, "HOST:PORT", "game server to use instead of a local one")->check(checkHostAndPort);
    add("--seconds", options.seconds, "N", "quit after N seconds of game time")->check(checkPositive);
    add("--speed", options.speed, "X", "time factor")->check(checkPositive);
    add("--seed", options.seed, "N", "random seed");
    add("--shot", options.screenshot, "FILE", "save a screenshot as PNG after --seconds (default 8) and quit, without a window");
    std::string size;
    add("--size", size, "WxH", "size of the window or screenshot")->check([&options](const std::string& text) {
        return readSize(text, options.size) ? "" : text + " is not WIDTHxHEIGHT";
    });
    add("--settings", options.settings, "FILE", "file with the build settings (default build/settings.json)");
    add("--build", options.build, "DIR", "folder for build output and downloads")->take_last();  // `./run` passes one itself
    try {
        app.parse(count, arguments);
    } catch (const CLI::ParseError& error) {
        std::exit(app.exit(error));
    }
    if (!options.screenshot.empty() && options.seconds <= 0) options.seconds = 8;
    const bool isPlayed = !options.headless && options.screenshot.empty();
    if (isPlayed && app.count("--seed") == 0) options.seed = std::random_device()();
    chooseFolders(options);
    return options;
}
