#include <fmt/ranges.h>

#include <cstdio>

#include "foundation/build_settings.h"
#include "pack/packer.h"
#include "pack/relations.h"
#include "platform/loop.h"

static void say(const std::vector<std::string>& problems) {
    for (const std::string& problem : problems) std::fprintf(stderr, "tables: %s\n", problem.c_str());
}

/// What the tables lack is said each time until it is mended. The game can be tried out all the same, unless one of them
/// cannot be read: then this is false.
static bool checkTables(const std::string& folder, const std::string& out) {
    const TableFaults faults = loadTables(folder);
    if (!faults.missing.empty()) say({fmt::format("missing are {}", fmt::join(faults.missing, ", "))});
    say(faults.unreadable);
    if (faults.unreadable.empty() && faults.missing.empty()) {
        Loop loop;  // figures are made to be looked at
        say(brokenRelations());
        say(brokenModels(out));
    }
    return faults.unreadable.empty();
}

int main(int count, char** arguments) {
    if (count != 4) {
        std::fprintf(stderr, "pack CONTENT OUT SETTINGS: packs a folder of content with the key of the build settings\n");
        return 2;
    }
    try {
        BuildSettings::get().load(arguments[3]);
        const std::vector<std::string> made = packContent(arguments[1], arguments[2]);
        if (!checkTables(std::string(arguments[1]) + "/tables", arguments[2])) return 1;
        for (const std::string& file : made) std::printf("packed %s\n", file.c_str());
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
