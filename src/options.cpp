#include "options.h"

#include <CLI/CLI.hpp>

#include "platform/files/storage.h"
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

void addOptions(CLI::App& commandLine, Options& options) {
    const auto add = [&](const char* name, auto& value, const char* kind, const char* meaning) {
        return commandLine.add_option(name, value, meaning)->type_name(kind);
    };
    commandLine.add_flag("--headless", options.headless, "run without a window, print each step and answer questions with yes");
    add("--data", options.data, "DIR", "folder for settings and downloads");
    add("--resources", options.resourceServer, "URL", "resource server to use instead of the usual one")->check(checkUrl);
    add("--game", options.gameServer, "HOST:PORT", "game server to use instead of the usual one")->check(checkHostAndPort);
    add("--seconds", options.seconds, "N", "quit after N seconds of game time")->check(checkPositive);
    add("--speed", options.speed, "X", "time factor")->check(checkPositive);
    add("--seed", options.seed, "N", "random seed");
    add("--shot", options.screenshot, "FILE", "save a screenshot as PNG after --seconds (default 8) and quit, without a window");
    commandLine.add_option_function<std::string>("--size", [&options](const std::string& text) { readSize(text, options.size); },
                                                 "size of the window or screenshot")
        ->type_name("WxH")
        ->check([](const std::string& text) {
            std::pair<int, int> size;
            return readSize(text, size) ? "" : text + " is not WIDTHxHEIGHT";
        });
    add("--settings", options.settings, "FILE", "file with the build settings")->check([](const std::string& file) {
        return fileExists(file) ? "" : file + " does not exist";
    });
}

void parse(CLI::App& commandLine, int count, char** arguments) {
    commandLine.failure_message([](const CLI::App* app, const CLI::Error& error) {
        const std::string reason = error.what();
        if (error.get_name() != "ArgumentMismatch") return reason + "\n";
        return reason.substr(0, reason.find(':')) + " needs a value, see " + app->get_name() + " --help\n";
    });
    try {
        commandLine.parse(count, arguments);
    } catch (const CLI::ParseError& error) {
        std::exit(commandLine.exit(error));
    }
}
