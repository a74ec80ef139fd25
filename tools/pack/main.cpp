#include <cstdio>

#include "foundation/build_settings.h"
#include "pack/packer.h"
#include "pack/relations.h"

/// What the tables lack is said each time until it is mended. The game can be tried out all the same.
static void checkTables(const std::string& folder) {
    std::vector<std::string> problems = loadTables(folder);
    if (problems.empty()) problems = brokenRelations();
    for (const std::string& problem : problems) std::fprintf(stderr, "tables: %s\n", problem.c_str());
}

int main(int count, char** arguments) {
    if (count != 4) {
        std::fprintf(stderr, "pack CONTENT OUT SETTINGS: packs a folder of content with the key of the build settings\n");
        return 2;
    }
    try {
        BuildSettings::get().load(arguments[3]);
        for (const std::string& file : packContent(arguments[1], arguments[2])) std::printf("packed %s\n", file.c_str());
        checkTables(std::string(arguments[1]) + "/tables");
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
