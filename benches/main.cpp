#include <fmt/format.h>
#include <strings.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

#include "benchmark.h"
#include "platform/log.h"

static std::string formatValue(double value, const std::string& unit) {
    if (unit != "s") return fmt::format("{:.3g} {}", value, unit);
    for (const auto& [name, size] : {std::pair{"s", 1.0}, {"ms", 1e-3}, {"µs", 1e-6}})
        if (value >= size / 10) return fmt::format("{:.3g} {}", value / size, name);
    return fmt::format("{:.3g} ns", value * 1e9);
}
static std::string formatRatio(double ratio) { return fmt::format("{:.{}f} times", ratio, ratio < 10 ? 1 : 0); }

/// Measures it and prints its line; gives that when it is over its limit.
static std::string runAndPrint(const Benchmark& figure, std::FILE* out) {
    const double value = figure.run(), base = figure.runBaseline ? figure.runBaseline() : 0;
    const Limit& most = figure.limit;
    std::string line = fmt::format("{:<62}{:>9}    {:<30}{:>10}", figure.name, formatValue(value, figure.unit),
                                   base > 0 ? figure.baseline + " " + formatValue(base, figure.unit) : "",
                                   base > 0 ? formatRatio(value / base) : "");
    if (most.value > 0) line += "    at most " + (most.isRatio ? formatRatio(most.value) : formatValue(most.value, figure.unit));
    line.erase(line.find_last_not_of(' ') + 1);
    fmt::print(out, "{}\n", line);
    std::fflush(out);
    return most.value > 0 && (most.isRatio ? value / base : value) > most.value ? line : "";
}

int main(int count, char** arguments) {
    std::filesystem::current_path(PROJECT_DIR);
    const std::string filter = count > 1 ? arguments[1] : "", log = "build/bench.log";
    // Nothing stands between the figures: what the game and its scripts say goes into the log.
    std::FILE* const out = fdopen(dup(STDOUT_FILENO), "w");
    if (!out || !std::freopen(log.c_str(), "w", stderr)) return 1;
    dup2(STDERR_FILENO, STDOUT_FILENO);
    int errors = 0;
    const LogListener listener([&](LogLevel level, std::string_view) { errors += level == LogLevel::Error; });
    std::vector<std::string> exceeded;
    for (const Benchmark& figure : BenchmarkGroup::all()) {
        if (!strcasestr(figure.name.c_str(), filter.c_str())) continue;
        const bool isMeasured = tryRun(figure.name, [&] {
            if (const std::string line = runAndPrint(figure, out); !line.empty()) exceeded.push_back(line);
        });
        if (!isMeasured) fmt::print(out, "{}: failed\n", figure.name);
    }
    if (!exceeded.empty()) fmt::print(out, "\nover their limit:\n{}\n", fmt::join(exceeded, "\n"));
    if (errors > 0) fmt::print(out, "\n{} errors, see {}\n", errors, log);
    std::fclose(out);
}
