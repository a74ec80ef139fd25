#include <benchmark/benchmark.h>

#include <filesystem>

int main(int count, char** arguments) {
    benchmark::Initialize(&count, arguments);
    if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 1;
    std::filesystem::current_path(PROJECT_DIR);
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
}
