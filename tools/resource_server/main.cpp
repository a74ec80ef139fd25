/*
 * Runs a ResourceServer on the given folder until the process is ended from outside.
 */
#include <CLI/CLI.hpp>

#include <cstdio>
#include <unistd.h>

#include "resource_server/resource_server.h"

int main(int count, char** arguments) {
    std::string folder;
    uint16_t port = 0;
    CLI::App app("Serves built content to clients on this machine.");
    app.add_option("folder", folder, "folder `resources` of the built content")->required();
    app.add_option("--port", port, "port, 0 for a free one");
    CLI11_PARSE(app, count, arguments);
    try {
        const ResourceServer server(folder, port);
        std::printf("listening on %d\n", server.port());
        // Output to a pipe is buffered, so without the flush a waiting reader would not learn the
        // port.
        std::fflush(stdout);
        // pause returns after a handled signal, hence the loop.
        for (;;) pause();
    } catch (const std::exception& error) {
        std::puts(error.what());  // the launcher reads this line
        return 1;
    }
}
