// Starts the client, and a local server for each that neither the command line nor the build settings name. An installed game
// without servers of its own starts this program. `./run` starts it with a build folder, where it builds the content first.
#include <CLI/CLI.hpp>

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>

#include "content_builder/content_build_stamp.h"
#include "content_builder/content_builder.h"
#include "foundation/build_settings.h"
#include "options.h"
#include "platform/files/cipher.h"
#include "platform/files/storage.h"
#include "platform/system/process.h"

namespace fs = std::filesystem;

namespace {
using Command = std::vector<std::string>;

struct ServerFolders {
    std::string resources, tables, accounts;
};

/// Builds the content if it has changed. Exits if the game cannot start with it; the content builder has printed the errors.
void buildContent(const std::string& content, const std::string& output, const std::string& settings) {
    if (ContentBuildStamp(content, output, settings).isUpToDate()) return;
    Process contentBuilder({pathBesideProgram("content_builder"), content, output, settings});
    while (!contentBuilder.readLine().empty()) {
    }
    if (contentBuilder.wait() == BuildFailed) std::exit(BuildFailed);
}

/// Builds a content folder and tells the client where its files are. Each content folder has its own data and accounts, because
/// ids in them refer to its tables.
ServerFolders prepareContent(const Options& options, std::string content, const std::string& build, Command& client) {
    const bool isProjectContent = content.empty();
    if (isProjectContent) content = pathBesideProgram("../../content");
    const fs::path folder = fs::absolute(content + "/").lexically_normal().parent_path();
    std::string name = folder.filename();
    if (!isProjectContent) name += "-" + md5Hex(folder.string()).substr(0, 8);  // its name alone may not be unique
    const std::string output = build + "/packed/" + name, suffix = isProjectContent ? "" : "-" + name;
    const std::string settings = options.settings.empty() ? build + "/settings.json" : options.settings;
    // Accounts must survive the removal of the build folder, whose path distinguishes them from those of other projects.
    const std::string accounts = "/accounts" + suffix, project = md5Hex(build + accounts).substr(0, 8);

    buildContent(content, output, settings);
    if (options.headless) std::puts("content is ready");
    BuildSettings::get().load(settings);
    client.push_back("--package=" + output + "/package");
    if (options.settings.empty()) client.push_back("--settings=" + settings);
    if (options.data.empty()) client.push_back("--data=" + build + "/data" + suffix);
    return {output + "/resources", content + "/tables", gameDataFolder() + accounts + "-" + project};
}

/// Returns the folders of an installed game, which has its files beside the program.
ServerFolders installedFolders(const Options& options) {
    BuildSettings::get().load(options.settingsFile());
    return {pathBesideProgram("resources"), pathBesideProgram("tables"), gameDataFolder() + "/accounts"};
}

/// Starts the missing servers and tells the client their addresses. They use free ports and end with the client.
std::vector<Process> startServers(const Options& options, const ServerFolders& folders, Command& client) {
    std::vector<Process> servers;
    Command addresses;
    const auto start = [&](const std::string& address, const Command& command) {
        servers.emplace_back(command);
        addresses.push_back(address);
    };
    if (options.resourceServer.empty() && BuildSettings::get().text("resourceUrl").empty())
        start("--resources=http://127.0.0.1:", {pathBesideProgram("resource_server"), folders.resources});
    if (options.gameServer.empty() && BuildSettings::get().text("gameHost").empty())
        start("--game=127.0.0.1:", {pathBesideProgram("server"), "--tables", folders.tables, "--accounts", folders.accounts});
    for (size_t i = 0; i < servers.size(); ++i) {  // a loop of its own, so that the servers start in parallel
        const std::string line = servers[i].readLine(), expected = "listening on ";
        if (!line.starts_with(expected)) throw IoError(line.empty() ? "a local server cannot start" : line);
        client.push_back(addresses[i] + line.substr(expected.size()));
    }
    return servers;
}
}  // namespace

int main(int count, char** arguments) {
    Options options;
    std::string content, build;
    CLI::App commandLine("An action game: starts, updates itself, signs in and plays.");
    addOptions(commandLine, options);
    const std::array ownOptions = {
        commandLine.add_option("--build", build)->group("")->take_last(),  // `./run` passes it, so `--help` does not list it
        commandLine.add_option("--content", content, "content folder to play with ./run, a changed copy of content/")
            ->type_name("DIR")->take_last(),
    };
    parse(commandLine, options, count, arguments);
    try {
        Command client = {pathBesideProgram("client")};
        for (const CLI::Option* option : commandLine.parse_order())
            if (std::ranges::count(ownOptions, option) == 0)
                client.push_back(option->get_name() + "=" + option->results().back());
        const auto folders = build.empty() ? installedFolders(options)
                                           : prepareContent(options, content, fs::absolute(build), client);
        const auto servers = startServers(options, folders, client);
        replaceProgram(client);
    } catch (const std::exception& error) {
        reportError(options, error.what());
        return 1;
    }
}
