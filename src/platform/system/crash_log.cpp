#include "platform/system/crash_log.h"

#include <execinfo.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <cstring>
#include <ctime>

namespace {
constexpr int Signals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
constexpr int MaxFrames = 64;
std::string& sLogFile = *new std::string;  // never destroyed: static destructors can still crash
std::array<struct sigaction, NSIG> sPreviousHandlers;

/// Allocates no memory and takes no lock, because the crash may have happened in the middle of either.
void onCrash(int signal) {
    sigaction(signal, &sPreviousHandlers[static_cast<size_t>(signal)], nullptr);
    if (const int file = open(sLogFile.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC); file >= 0) {
        const auto now = std::time(nullptr);
        std::array<char, 200> line;
        const auto end = fmt::format_to_n(line.data(), line.size(), "{:02}:{:02}:{:02} UTC E the program crashed: {}\n",
                                          now / 3600 % 24, now / 60 % 60, now % 60, sigdescr_np(signal)).out;
        std::array<void*, MaxFrames> frames;
        if (write(file, line.data(), static_cast<size_t>(end - line.data())) > 0)
            backtrace_symbols_fd(frames.data(), backtrace(frames.data(), MaxFrames), file);
        close(file);
    }
    raise(signal);  // for the previous handler, which runs when this one returns
}
}  // namespace

void logCrashes(const std::string& logFile) {
    sLogFile = logFile;
    std::array<void*, 1> frame;
    backtrace(frame.data(), 1);  // the first call loads a library, which a crashed program could not do

    static std::array<char, 1 << 16> stack;  // for the handler, because a crash may have used up the usual stack
    const stack_t handlerStack{.ss_sp = stack.data(), .ss_flags = 0, .ss_size = stack.size()};
    stack_t existing{};
    if (sigaltstack(nullptr, &existing) == 0 && existing.ss_flags & SS_DISABLE) sigaltstack(&handlerStack, nullptr);
    struct sigaction action {};
    action.sa_handler = onCrash;
    action.sa_flags = SA_ONSTACK;
    for (const int signal : Signals) sigaction(signal, &action, &sPreviousHandlers[static_cast<size_t>(signal)]);
}
