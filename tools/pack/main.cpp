#include <fmt/ranges.h>

#include <algorithm>
#include <cstdio>
#include <set>

#include "foundation/build_settings.h"
#include "pack/content_builder.h"
#include "pack/table_validator.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "startup/content_build_stamp.h"

/// What the tables lack. Where the bundles are not `whole` nobody looks for what is missing in them: its reason is told already.
static std::vector<std::string> findTableErrors(TableErrors tables, const std::string& out, bool whole) {
    std::vector<std::string> all = std::move(tables.unreadable);
    if (!tables.missing.empty()) all.insert(all.begin(), fmt::format("missing are {}", fmt::join(tables.missing, ", ")));
    if (!all.empty()) return all;
    Loop loop;  // figures are made to be looked at
    all = validateTables();
    if (whole) std::ranges::move(validateModels(out), std::back_inserter(all));
    return all;
}

/// What is wrong is said each time until it is mended. The game can be tried out all the same, unless one of its tables cannot
/// be read: then this is false.
static bool pack(const std::string& content, const std::string& out, const std::string& settings) {
    const ContentBuildStamp stamp(content, out, settings);
    bool hasNoErrors = true;
    const LogListener listener([&](LogLevel level, std::string_view) { hasNoErrors &= level != LogLevel::Error; });
    BuildSettings::get().load(settings);
    const BuildReport packing = buildContent(content, out);
    const TableErrors tables = loadTables(content + "/tables");
    std::set<std::string> printed;
    const auto printError = [&](const std::string& fault) {
        hasNoErrors = false;
        if (printed.insert(fault).second) std::fprintf(stderr, "%s\n", fault.c_str());  // a part that many share is at fault once
    };
    for (const std::string& fault : packing.errors) printError(fault);
    for (const std::string& fault : findTableErrors(tables, out, packing.errors.empty())) printError("tables: " + fault);
    if (!tables.unreadable.empty()) return false;
    for (const std::string& file : packing.writtenFiles) std::printf("packed %s\n", file.c_str());
    if (hasNoErrors) stamp.write();
    return true;
}

int main(int count, char** arguments) {
    if (count != 4) {
        std::fprintf(stderr, "pack CONTENT OUT SETTINGS: packs a folder of content with the key of the build settings\n");
        return 2;
    }
    try {
        return pack(arguments[1], arguments[2], arguments[3]) ? 0 : 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
