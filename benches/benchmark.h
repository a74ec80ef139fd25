#pragma once
#include <algorithm>
#include <ctime>
#include <functional>
#include <string>
#include <vector>

/// The highest allowed result: an absolute value, or a multiple of the baseline if `isRatio` is set.
struct Limit {
    double value = 0;  // 0: no limit
    bool isRatio = false;
};
inline Limit ms(double limit) { return {limit / 1000}; }
inline Limit times(double limit) { return {limit, true}; }

/// One line of `./bench`: a result beside its baseline, which shows what can be expected: the same work written by hand or
/// done by another program, less of it, or none.
struct Benchmark {
    std::string name;
    std::function<double()> run;          ///< returns the time of one call, frame or other unit of work, or a value in `unit`
    std::string baseline;                 ///< what the baseline is; empty if there is none
    std::function<double()> runBaseline;  ///< null if there is none
    Limit limit;
    const char* unit = "s";
};

/// Registers the benchmarks of a file. Define one static object for each file.
struct BenchmarkGroup {
    BenchmarkGroup(const std::vector<Benchmark>& rows) { all().insert(all().end(), rows.begin(), rows.end()); }
    static std::vector<Benchmark>& all() {
        static std::vector<Benchmark> benchmarks;
        return benchmarks;
    }
};

/// Measures the seconds since its construction. The default clock counts only the CPU time of the current thread, so
/// that other programs do not matter.
class Stopwatch {
   public:
    explicit Stopwatch(clockid_t clock = CLOCK_THREAD_CPUTIME_ID) : mClock(clock), mBegin(now()) {}
    double seconds() const { return now() - mBegin; }

   private:
    double now() const {
        timespec time{};
        clock_gettime(mClock, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
    }
    const clockid_t mClock;
    const double mBegin;
};

/// Calls `once` at least five times and for at least half a second, and returns the smallest result: other processes
/// can only increase it.
template <class Once>
double smallestOf(Once once) {
    constexpr int Tries = 5;
    constexpr double Time = 0.5;
    const Stopwatch all(CLOCK_MONOTONIC);
    double least = once();
    for (int tries = 1; tries < Tries || all.seconds() < Time; ++tries) least = std::min(least, once());
    return least;
}

/// Returns the time of one call, averaged over as many calls as the clock needs for a precise result.
template <class Act>
double secondsPerCall(Act act, clockid_t clock = CLOCK_THREAD_CPUTIME_ID) {
    constexpr double Measurable = 0.05;
    const auto averageOf = [&](int calls) {
        const Stopwatch watch(clock);
        for (int i = 0; i < calls; ++i) act();
        return watch.seconds() / calls;
    };
    int calls = 1;
    while (averageOf(calls) * calls < Measurable) calls *= 2;
    return smallestOf([&] { return averageOf(calls); });
}

/// Prevents the compiler from removing the computation of `result`.
template <class Result>
void doNotOptimize(const Result& result) {
    asm volatile("" : : "r,m"(result) : "memory");
}
