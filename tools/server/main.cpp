#include <CLI/CLI.hpp>

#include <csignal>
#include <cstdio>

#include "server/game_server.h"

int main(int count, char** arguments) {
    std::string tables = "content/tables", accounts = "build/accounts";
    GameServer::Options options;
    CLI::App app("A game server for one machine, beside the client.");
    app.add_option("--port", options.port, "0 takes a free one");
    app.add_option("--tables", tables, "folder of the game's tables");
    app.add_option("--accounts", accounts, "folder of the players");
    app.add_flag("--test-commands", options.testCommands, "players may give themselves items");
    CLI11_PARSE(app, count, arguments);

    // Before the server's thread starts, so that the signals wait for this one.
    sigset_t ends;
    sigemptyset(&ends);
    sigaddset(&ends, SIGINT);
    sigaddset(&ends, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &ends, nullptr);
    try {
        const GameServer server(tables, accounts, options);
        std::printf("listening on %u\n", unsigned{server.port()});
        std::fflush(stdout);
        int which = 0;
        sigwait(&ends, &which);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
