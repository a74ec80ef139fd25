// Warns before a release is published that players could not get or play. `./package` starts this program.
#include <cstdio>

#include "foundation/build_settings.h"
#include "platform/log.h"
#include "release_check/release_check.h"

int main(int count, char** arguments) {
    if (count != 3) {
        std::fprintf(stderr, "usage: release_check OUTPUT SETTINGS\n");
        return 1;
    }
    const std::string output = arguments[1];  // of the content builder
    openLogFile(output + "/release-check.txt");
    try {
        BuildSettings::get().load(arguments[2]);
        if (BuildSettings::get().text("resourceUrl").empty()) return 0;
        for (const std::string& error : findReleaseErrors(output + "/resources"))
            std::fprintf(stderr, "warning: %s\n", error.c_str());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "warning: cannot compare with the published release: %s\n", error.what());
    }
}
