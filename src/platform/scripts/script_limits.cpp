#include "platform/scripts/script_limits.h"

#include <fcntl.h>
#include <malloc.h>
#include <signal.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <lua.hpp>

#include "platform/log.h"
#include "platform/scripts/script.h"

// A timer counts the processor time of the main thread and interrupts it regularly. A busy machine or a suspended one therefore
// ends no script. What the signal handler reads is written by the same thread.
namespace {
constexpr long TickLength = 100'000'000;  // nanoseconds
constexpr double TicksPerSecond = 1e9 / TickLength;

lua_State* volatile sRunning = nullptr;
volatile int sTicks = 0;                  // since C++ code called the outermost running script
const char* volatile sReason = nullptr;   // why the running scripts are being ended; null: they are not

size_t residentBytes() {
    char text[64] = "";  // total and resident pages
    const int file = ::open("/proc/self/statm", O_RDONLY | O_CLOEXEC);
    if (file < 0) return 0;
    const ssize_t size = ::read(file, text, sizeof text - 1);
    ::close(file);
    char* end = text;
    if (size > 0) std::strtoul(text, &end, 10);
    return std::strtoul(end, nullptr, 10) * 4096;
}

const size_t sMemoryLimit = [] {
    const auto installed = static_cast<size_t>(::sysconf(_SC_PHYS_PAGES)) * 4096;
    return std::min(size_t{4} << 30, installed / 2);
}();

/// The hook of an interrupted state: raises an error at the next line, call or return.
void raise(lua_State* L, lua_Debug* at) {
    lua_getinfo(L, "Sl", at);
    if (at->currentline < 0) return;  // a function of C++ or Lua: the next line of its caller fails
    lua_pushfstring(L, "%s:%d: %s", at->short_src, at->currentline, sReason);
    lua_error(L);
}
void interrupt(lua_State* L) { lua_sethook(L, raise, LUA_MASKCALL | LUA_MASKRET | LUA_MASKLINE | LUA_MASKCOUNT, 1); }

void onTick(int) {
    if (!sRunning) return;
    const int error = errno;  // of the interrupted code
    sTicks = sTicks + 1;
    const double seconds = sTicks / TicksPerSecond;
    if (!sReason) {
        if (seconds > ScriptEngine::maxSeconds)
            sReason = "the script did not return";
        else if (sTicks > 1 && residentBytes() > sMemoryLimit)  // not for the memory that an earlier script has used
            sReason = "not enough memory";
        if (sReason) interrupt(sRunning);
    } else if (seconds > 2 * ScriptEngine::maxSeconds) {
        // A function of Lua, such as a search with a malicious pattern, can run for years.
        constexpr char Message[] = "a script cannot be interrupted, the program ends\n";
        [[maybe_unused]] const ssize_t written = ::write(STDERR_FILENO, Message, sizeof Message - 1);
        ::_exit(1);
    }
    errno = error;
}

void startTimer() {
    struct sigaction action {};
    action.sa_handler = onTick;
    action.sa_flags = SA_RESTART;
    ::sigaction(SIGVTALRM, &action, nullptr);
    sigevent event{};
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = SIGVTALRM;
    event._sigev_un._tid = static_cast<pid_t>(::syscall(SYS_gettid));
    timer_t timer;
    const itimerspec interval{{0, TickLength}, {0, TickLength}};
    if (::timer_create(CLOCK_THREAD_CPUTIME_ID, &event, &timer) != 0 || ::timer_settime(timer, 0, &interval, nullptr) != 0)
        logWarning("this system has no timer for scripts: one that does not return stops the game");
}
}  // namespace

RunningScript::RunningScript(lua_State* state) : mState(state), mOuter(sRunning) {
    [[maybe_unused]] static const bool started = (startTimer(), true);
    if (!mOuter) sTicks = 0;
    sRunning = state;
}

RunningScript::~RunningScript() {
    sRunning = mOuter;
    if (!sReason) return;
    lua_sethook(mState, nullptr, 0, 0);
    if (mOuter) {
        interrupt(mOuter);
    } else {
        sReason = nullptr;
        lua_gc(mState, LUA_GCCOLLECT, 0);
        ::malloc_trim(0);
    }
}

void* allocateForScripts(void*, void* block, size_t oldSize, size_t newSize) {
    constexpr size_t MaxSize = size_t{256} << 20;
    if (newSize == 0) {
        std::free(block);
        return nullptr;
    }
    // Outside of scripts, Lua ends the program when it gets no memory.
    if (newSize > MaxSize && newSize > oldSize && sRunning) return nullptr;
    return std::realloc(block, newSize);
}
