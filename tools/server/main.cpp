#include <CLI/CLI.hpp>

#include <csignal>
#include <cstdio>

#include "server/game_server.h"

int main(int count, char** arguments) {
    std::string tables = "content/tables", accounts = "build/accounts";
    GameServer::Options options;
    CLI::App app("Local game server for development and tests.");
    app.add_option("--port", options.port, "port, 0 for a free one");
    app.add_option("--tables", tables, "folder of the game's tables");
    app.add_option("--accounts", accounts, "folder of the account files");
    app.add_flag("--test-commands", options.testCommands, "allow players to give themselves items");
    CLI11_PARSE(app, count, arguments);

    // Blocked before the server's thread starts, which inherits this, so that only sigwait receives the signals.
    sigset_t quitSignals;
    sigemptyset(&quitSignals);
    sigaddset(&quitSignals, SIGINT);
    sigaddset(&quitSignals, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &quitSignals, nullptr);
    try {
        const GameServer server(tables, accounts, options);
        std::printf("listening on %u\n", unsigned{server.port()});
        std::fflush(stdout);
        int signal = 0;
        sigwait(&quitSignals, &signal);
    } catch (const std::exception& error) {
        std::puts(error.what());  // the launcher reads this line
        return 1;
    }
}
