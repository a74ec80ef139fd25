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

/// Runs a benchmark and prints its line. Returns the line if the result exceeds its limit, otherwise an empty string.
static std::string runAndPrint(const Benchmark& benchmark, std::FILE* out) {
    const double value = benchmark.run(), base = benchmark.runBaseline ? benchmark.runBaseline() : 0;
    const Limit& limit = benchmark.limit;
    std::string line = fmt::format("{:<67}{:>9}    {:<30}{:>10}", benchmark.name, formatValue(value, benchmark.unit),
                                   base > 0 ? benchmark.baseline + " " + formatValue(base, benchmark.unit) : "",
                                   base > 0 ? formatRatio(value / base) : "");
    if (limit.value > 0) line += "    limit " + (limit.isRatio ? formatRatio(limit.value) : formatValue(limit.value, benchmark.unit));
    line.erase(line.find_last_not_of(' ') + 1);
    fmt::print(out, "{}\n", line);
    std::fflush(out);
    return limit.value > 0 && (limit.isRatio ? value / base : value) > limit.value ? line : "";
}

int main(int count, char** arguments) {
    std::filesystem::current_path(PROJECT_DIR);
    const std::string filter = count > 1 ? arguments[1] : "", log = "build/bench.log";
    // Sends the output of the game and its scripts to the log, so that only results appear on the terminal.
    std::FILE* const out = fdopen(dup(STDOUT_FILENO), "w");
    if (!out || !std::freopen(log.c_str(), "w", stderr)) return 1;
    dup2(STDERR_FILENO, STDOUT_FILENO);
    int errors = 0;
    const LogListener listener([&](LogLevel level, std::string_view) { errors += level == LogLevel::Error; });
    std::vector<std::string> exceeded;
    for (const Benchmark& benchmark : BenchmarkGroup::all()) {
        if (!strcasestr(benchmark.name.c_str(), filter.c_str())) continue;
        const bool isMeasured = tryRun(benchmark.name, [&] {
            if (const std::string line = runAndPrint(benchmark, out); !line.empty()) exceeded.push_back(line);
        });
        if (!isMeasured) fmt::print(out, "{}: failed\n", benchmark.name);
    }
    if (!exceeded.empty()) fmt::print(out, "\nabove their limit:\n{}\n", fmt::join(exceeded, "\n"));
    if (errors > 0) fmt::print(out, "\n{} errors, see {}\n", errors, log);
    std::fclose(out);
}
