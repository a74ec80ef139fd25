/*
 * Runs the registered benchmarks one after the other and prints a table of their results,
 * baselines, ratios and limits. Arguments, output streams and filtering are settled first, because
 * the benchmarks then write to a log while the table goes to a saved copy of the terminal stream.
 * A line that exceeds its limit is kept and repeated at the end, and the exit code reports such
 * lines as well as logged errors.
 */
#include <fmt/format.h>
#include <strings.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

#include "benchmark.h"
#include "platform/log.h"

static std::string formatValue(double value, const std::string& unit) {
    if (unit.empty()) return fmt::format("{:.3g}", value);
    if (unit != "s") return fmt::format("{:.3g} {}", value, unit);
    for (const auto& [name, size] : {std::pair{"s", 1.0}, {"ms", 1e-3}, {"µs", 1e-6}})
        if (value >= size / 10) return fmt::format("{:.3g} {}", value / size, name);
    return fmt::format("{:.3g} ns", value * 1e9);
}
// The inner braces take the number of decimals from the last argument: 2.34 gives "2.3 times",
// 12.4 gives "12 times".
static std::string formatRatio(double ratio) { return fmt::format("{:.{}f} times", ratio, ratio < 10 ? 1 : 0); }
static std::string formatLine(const std::string& name, const std::string& result, const std::string& baseline,
                              const std::string& ratio, const std::string& limit) {
    std::string line = fmt::format("{:<67}{:>9}    {:<32}{:>9}    {}", name, result, baseline, ratio, limit);
    line.erase(line.find_last_not_of(' ') + 1);
    return line;
}

/// Runs a benchmark and prints its line. Returns the line if the result exceeds its limit, otherwise an empty string.
static std::string runAndPrint(const Benchmark& benchmark, std::FILE* out) {
    // A base of 0 stands for a missing baseline and leaves its two columns blank.
    const double value = benchmark.run(), base = benchmark.runBaseline ? benchmark.runBaseline() : 0;
    const Limit& limit = benchmark.limit;
    const std::string allowed = limit.isRatio ? formatRatio(limit.value) : formatValue(limit.value, benchmark.unit);
    const std::string line = formatLine(benchmark.name, formatValue(value, benchmark.unit),
                                        base > 0 ? benchmark.baseline + " " + formatValue(base, benchmark.unit) : "",
                                        base > 0 ? formatRatio(value / base) : "", limit.value > 0 ? allowed : "");
    fmt::print(out, "{}\n", line);
    std::fflush(out);
    return limit.value > 0 && (limit.isRatio ? value / base : value) > limit.value ? line : "";
}

int main(int count, char** arguments) {
    std::filesystem::current_path(PROJECT_DIR);
    const std::string filter = count > 1 ? arguments[1] : "", log = "build/bench.log";
    // Sends the output of the game and its scripts to the log, so that only results appear on the terminal.
    std::FILE* const out = fdopen(dup(STDOUT_FILENO), "w");
    // The copy in `out` must exist before this point, since stdout is about to be pointed at the
    // log too.
    if (!out || !std::freopen(log.c_str(), "w", stderr)) return 1;
    dup2(STDERR_FILENO, STDOUT_FILENO);
    std::vector<Benchmark>& benchmarks = BenchmarkGroup::all();
    // Without an argument the filter is empty, and strcasestr finds an empty text in any name, so
    // all benchmarks stay.
    std::erase_if(benchmarks, [&](const Benchmark& one) { return !strcasestr(one.name.c_str(), filter.c_str()); });
    if (benchmarks.empty()) {
        fmt::print(out, "no benchmark has such a name\n");
        return 1;
    }
    fmt::print(out, "{}\n", formatLine("benchmark", "result", "baseline", "ratio", "limit"));
    int errors = 0;
    const LogListener listener([&](LogLevel level, std::string_view) { errors += level == LogLevel::Error; });
    std::vector<std::string> exceeded;
    for (const Benchmark& benchmark : benchmarks) {
        const bool isMeasured = tryRun(benchmark.name, [&] {
            if (const std::string line = runAndPrint(benchmark, out); !line.empty()) exceeded.push_back(line);
        });
        if (!isMeasured) fmt::print(out, "{}: failed\n", benchmark.name);
    }
    if (!exceeded.empty()) fmt::print(out, "\nabove their limit:\n{}\n", fmt::join(exceeded, "\n"));
    if (errors > 0) fmt::print(out, "\n{} errors, see {}\n", errors, log);
    std::fclose(out);
    return exceeded.empty() && errors == 0 ? 0 : 1;
}
