#pragma once
#include <algorithm>
#include <ctime>
#include <functional>
#include <string>
#include <vector>

/// What a figure may be at most: so much itself, or so many times its baseline.
struct Limit {
    double value = 0;  // 0: none
    bool isRatio = false;
};
inline Limit ms(double limit) { return {limit / 1000}; }
inline Limit times(double limit) { return {limit, true}; }

/// One line of `./bench`: a figure beside its baseline, which is the same work done by hand, or what is there without it.
struct Benchmark {
    std::string name;
    std::function<double()> run;  ///< gives seconds, or what `unit` says
    std::string baseline;
    std::function<double()> runBaseline;
    Limit limit;
    const char* unit = "s";
};

/// The table of a file makes itself known.
struct BenchmarkGroup {
    BenchmarkGroup(const std::vector<Benchmark>& rows) { all().insert(all().end(), rows.begin(), rows.end()); }
    static std::vector<Benchmark>& all() {
        static std::vector<Benchmark> figures;
        return figures;
    }
};

/// Seconds since it was made: what this thread has worked, so that other programs do not count, or another clock's.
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

/// The least of what `once` gives in half a second and five tries at least: other programs only add to it.
template <class Once>
double smallestOf(Once once) {
    constexpr int Tries = 5;
    constexpr double Time = 0.5;
    const Stopwatch all(CLOCK_MONOTONIC);
    double least = once();
    for (int tries = 1; tries < Tries || all.seconds() < Time; ++tries) least = std::min(least, once());
    return least;
}

/// What one call takes, out of as many in a row as can be measured.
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

/// The compiler must not leave out what gives this.
template <class Result>
void doNotOptimize(const Result& result) {
    asm volatile("" : : "r,m"(result) : "memory");
}
