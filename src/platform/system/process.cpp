#include "platform/system/process.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <utility>

#include "platform/error.h"
#include "platform/loop.h"

std::string pathBesideProgram(const std::string& name) {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() / name;
}

/// What a program is started with. Made before the fork: nothing may be allocated between that and the start.
static std::vector<char*> argumentsOf(const std::vector<std::string>& command) {
    std::vector<char*> arguments;
    for (const std::string& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);
    if (::access(arguments[0], X_OK) != 0) throw IoError(command[0] + " cannot be started: " + std::strerror(errno));
    return arguments;
}

/// Looks after a program until it has ended.
static void pollUntilExit(pid_t program, int looks, std::function<void(bool)> done) {
    constexpr float Pause = 0.1f;
    int status = 0;
    const bool runs = ::waitpid(program, &status, WNOHANG) == 0;
    if (done && (!runs || looks == 0)) std::exchange(done, {})(runs || status == 0);
    if (runs) Loop::get().delay(Pause, {}, [=] { pollUntilExit(program, looks - 1, done); });
}

void startDetached(const std::vector<std::string>& command, std::function<void(bool)> done) {
    const auto arguments = argumentsOf(command);
    const pid_t program = ::fork();
    if (program == 0) {
        ::setsid();
        ::execv(arguments[0], arguments.data());
        ::_exit(127);
    }
    if (program < 0) throw IoError(command[0] + " cannot be started: " + std::strerror(errno));
    pollUntilExit(program, 20, std::move(done));
}

Process::Process(const std::vector<std::string>& command) {
    const auto arguments = argumentsOf(command);
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) throw IoError(std::string("there is no pipe: ") + std::strerror(errno));
    const pid_t parent = ::getpid();
    mId = ::fork();
    if (mId == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGTERM);  // also when the parent is killed
        if (::getppid() != parent) ::_exit(1);
        ::dup2(ends[1], STDOUT_FILENO);
        ::execv(arguments[0], arguments.data());
        ::_exit(127);
    }
    ::close(ends[1]);
    mOutput = ends[0];
    if (mId < 0) {
        ::close(mOutput);
        throw IoError(command[0] + " cannot be started: " + std::strerror(errno));
    }
}

Process::Process(Process&& other) noexcept
    : mId(std::exchange(other.mId, 0)), mOutput(std::exchange(other.mOutput, -1)) {}

Process::~Process() {
    if (mId > 0) {
        ::kill(mId, SIGTERM);
        wait();
    }
    if (mOutput >= 0) ::close(mOutput);
}

std::string Process::readLine() {
    std::string line;
    for (char letter = 0;;) {
        const ssize_t got = ::read(mOutput, &letter, 1);
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0 || letter == '\n') return line;
        line += letter;
    }
}

int Process::wait() {
    int status = 0;
    while (::waitpid(mId, &status, 0) < 0 && errno == EINTR) {
    }
    mId = 0;
    return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}
