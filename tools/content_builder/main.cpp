#include <fmt/ranges.h>

#include <algorithm>
#include <cstdio>
#include <set>

#include "content_builder/content_build_stamp.h"
#include "content_builder/content_builder.h"
#include "content_builder/table_validator.h"
#include "foundation/build_settings.h"
#include "platform/log.h"
#include "platform/loop.h"

/// Returns all errors in the tables. Checks the models that they name only if the bundles were built without errors: otherwise
/// missing assets would be reported twice.
static std::vector<std::string> findTableErrors(const TableErrors& tables, const std::string& out, bool areBundlesComplete) {
    std::vector<std::string> errors;
    const auto add = [&](std::vector<std::string> lines) { std::ranges::move(lines, std::back_inserter(errors)); };
    if (!tables.missing.empty()) errors.push_back(fmt::format("missing tables: {}", fmt::join(tables.missing, ", ")));
    add(tables.unreadable);
    add(tables.warnings);
    if (!tables.missing.empty() || !tables.unreadable.empty()) return errors;
    Loop loop;  // validateModels creates scene objects
    add(validateTables());
    if (areBundlesComplete) add(validateModels(out));
    return errors;
}

/// Builds the content and prints all errors, on every run until they are fixed. Creates missing build settings.
static int build(const std::string& content, const std::string& out, const std::string& settings) {
    BuildSettings::get().load(settings, true);
    const ContentBuildStamp stamp(content, out, settings);
    bool hasNoErrors = true;
    const LogListener listener([&](LogLevel level, std::string_view) { hasNoErrors &= level == LogLevel::Info; });
    const BuildReport report = buildContent(content, out);
    const TableErrors tables = loadTables(content + "/tables");
    std::set<std::string> printed;
    const auto printError = [&](const std::string& error) {
        hasNoErrors = false;
        // Some files are read twice, for example templates that others inherit.
        if (printed.insert(error).second) std::fprintf(stderr, "%s\n", error.c_str());
    };
    for (const std::string& error : report.errors) printError(error);
    for (const std::string& error : findTableErrors(tables, out, report.errors.empty())) printError("tables: " + error);
    if (!tables.unreadable.empty()) return BuildFailed;
    for (const std::string& file : report.writtenFiles) std::printf("built %s\n", file.c_str());
    if (!hasNoErrors) return BuildHasErrors;
    stamp.write();
    return BuildComplete;
}

int main(int count, char** arguments) {
    if (count != 4) {
        std::fprintf(stderr, "usage: content_builder CONTENT OUTPUT SETTINGS\n");
        return BuildFailed;
    }
    try {
        return build(arguments[1], arguments[2], arguments[3]);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return BuildFailed;
    }
}
