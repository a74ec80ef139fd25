#include "platform/system/process.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <utility>

#include "platform/error.h"
#include "platform/loop.h"

std::string pathBesideProgram(const std::string& name) {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() / name;
}

/// Converts a command for `execv`, and checks that the program exists. Called before `fork`, because the child process
/// must not allocate memory before `execv`.
static std::vector<char*> argumentsOf(const std::vector<std::string>& command) {
    std::vector<char*> arguments;
    for (const std::string& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);
    if (::access(arguments[0], X_OK) != 0) throw IoError(command[0] + " cannot be started: " + std::strerror(errno));
    return arguments;
}

void replaceProgram(const std::vector<std::string>& command) {
    const auto arguments = argumentsOf(command);
    std::fflush(nullptr);
    ::execv(arguments[0], arguments.data());
    throw IoError(command[0] + " cannot be started: " + std::strerror(errno));
}

/// Checks every 0.1 seconds whether a program has ended, so that it does not remain a zombie process. Calls `done` at
/// its end, or after `checks` checks if it still runs.
static void pollUntilExit(pid_t program, int checks, std::function<void(bool)> done) {
    constexpr float Interval = 0.1f;
    int status = 0;
    const bool isRunning = ::waitpid(program, &status, WNOHANG) == 0;
    if (done && (!isRunning || checks == 0)) std::exchange(done, {})(isRunning || status == 0);
    if (isRunning) Loop::get().delay(Interval, {}, [=] { pollUntilExit(program, checks - 1, done); });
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
    int pipeEnds[2];  // for reading and for writing
    if (::pipe2(pipeEnds, O_CLOEXEC) != 0) throw IoError(std::string("cannot create a pipe: ") + std::strerror(errno));
    const pid_t parent = ::getpid();
    mId = ::fork();
    if (mId == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGTERM);  // ends the child even if the parent is killed
        if (::getppid() != parent) ::_exit(1);
        ::dup2(pipeEnds[1], STDOUT_FILENO);
        ::execv(arguments[0], arguments.data());
        ::_exit(127);
    }
    ::close(pipeEnds[1]);
    mOutput = pipeEnds[0];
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
    for (char character = 0;;) {
        const ssize_t count = ::read(mOutput, &character, 1);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0 || character == '\n') return line;
        line += character;
    }
}

int Process::wait() {
    int status = 0;
    while (::waitpid(mId, &status, 0) < 0 && errno == EINTR) {
    }
    mId = 0;
    return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}
