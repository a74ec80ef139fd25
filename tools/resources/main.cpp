/*
 * Keeps a ResourceServer running on an existing folder and reports its port on standard output;
 * failures go to standard error with exit code 1.
 */
#include <CLI/CLI.hpp>

#include <cstdio>
#include <unistd.h>

#include "resources/resource_server.h"

int main(int count, char** arguments) {
    std::string folder;
    int port = 0;
    CLI::App app("Serves a packed folder to the clients on this machine.");
    app.add_option("folder", folder, "what the packer made for the server")->required()->check(CLI::ExistingDirectory);
    app.add_option("--port", port, "0 takes a free one");
    CLI11_PARSE(app, count, arguments);
    try {
        const ResourceServer server(folder, port);
        std::printf("listening on %d\n", server.port());
        // The loop below never ends, so buffered output would otherwise stay unseen.
        std::fflush(stdout);
        for (;;) pause();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
