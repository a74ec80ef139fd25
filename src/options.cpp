/*
 * Describes the command line, checks values as they are read and fills the fields of Options.
 * `addOptions` has to run before `parse`, because it binds the option names to those fields by
 * reference and attaches the checks. `parse` then turns what CLI11 throws into an exit code and
 * sends errors through `reportError`.
 */
#include "options.h"

#include <CLI/CLI.hpp>

#include <cstdio>
#include <sstream>

#include "platform/files/storage.h"
#include "platform/system/process.h"
#include "platform/system/web_request.h"
#include "renderer/window.h"

std::string Options::settingsFile() const { return settings.empty() ? pathBesideProgram("settings.json") : settings; }

// Reads "800x600" as 800 and 600. Another separator or a side below 1 sets failbit, which makes
// the parser's conversion fail.
std::istream& operator>>(std::istream& text, Options::Size& size) {
    char cross = 0;
    text >> size.width >> cross >> size.height;
    if (cross != 'x' || size.width <= 0 || size.height <= 0) text.setstate(std::ios::failbit);
    return text;
}

// CLI11 takes an empty string from a check as success and any other text as the error message.
static std::string checkPositive(const std::string& text) {
    double number = 0;
    const bool isValid = CLI::detail::lexical_cast(text, number) && number > 0;
    return isValid ? "" : text + " is not a number above 0";
}

static std::string checkHostAndPort(const std::string& text) {
    // Searches from the end because an IPv6 host contains colons too: "[::1]:7000" is split before
    // 7000. A colon at position 0 means that the host is missing.
    const size_t colon = text.rfind(':');
    int port = 0;
    const bool isValid = colon != text.npos && colon > 0 && CLI::detail::lexical_cast(text.substr(colon + 1), port);
    return isValid && port > 0 && port < 65536 ? "" : text + " is not HOST:PORT";
}

static std::string checkSize(const std::string& text) {
    Options::Size size;
    return CLI::detail::lexical_cast(text, size) ? "" : text + " is not WIDTHxHEIGHT";
}

static std::string checkUrl(const std::string& text) { return isWebUrl(text) ? "" : text + " is not a URL"; }
static std::string checkFile(const std::string& file) { return fileExists(file) ? "" : file + " does not exist"; }

void addOptions(CLI::App& commandLine, Options& options) {
    const auto add = [&](const char* name, auto& value, const char* kind, const char* meaning) {
        return commandLine.add_option(name, value, meaning)->type_name(kind);
    };
    commandLine.add_flag("--headless", options.headless,
                         "run without a window, print each step, answer questions with yes and sign in");
    add("--data", options.data, "DIR", "folder for the player's settings and downloads");
    add("--resources", options.resourceServer, "URL", "resource server to use instead of the usual one")->check(checkUrl);
    add("--game", options.gameServer, "HOST:PORT", "game server to use instead of the usual one")->check(checkHostAndPort);
    add("--settings", options.settings, "FILE", "build settings; servers that they lack run on this machine")->check(checkFile);
    add("--seconds", options.seconds, "N", "quit after N seconds of game time")->check(checkPositive);
    add("--speed", options.speed, "X", "time factor")->check(checkPositive);
    add("--seed", options.seed, "N", "random seed, without a window 1 by default");
    add("--shot", options.screenshot, "FILE", "save a screenshot as PNG after --seconds (default 8) and quit, without a window");
    add("--size", options.size, "WxH", "size of the window or screenshot")->check(checkSize);
}

// The values land in the fields bound by `addOptions`; `options` serves here only to decide how an
// error is shown.
void parse(CLI::App& commandLine, const Options& options, int count, char** arguments) {
    try {
        commandLine.parse(count, arguments);
    } catch (const CLI::Success& help) {
        // CLI11 derives Success from ParseError, so this handler must stand first; otherwise
        // `--help` would be reported as an error.
        std::exit(commandLine.exit(help));
    } catch (const CLI::ParseError& error) {
        std::string reason = error.what();
        // Keeps only the text before the first colon, the option's name, so the user reads "--seed
        // needs a value, see --help".
        if (error.get_name() == "ArgumentMismatch") reason = reason.substr(0, reason.find(':')) + " needs a value, see --help";
        reportError(options, reason);
        std::exit(error.get_exit_code());
    }
}

void reportError(const Options& options, const std::string& text) {
    std::fprintf(stderr, "%s\n", text.c_str());
    if (options.isPlayed()) showErrorWindow(text);
}
