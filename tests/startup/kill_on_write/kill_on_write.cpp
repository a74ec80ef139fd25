// Preloaded into the game by tests. Kills the process like a power failure: just before it changes a file below
// KILL_FOLDER, after KILL_AFTER changes that succeed.
#include <fcntl.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

static void onWrite(int folder, const char* name) {
    static const char* const watched = std::getenv("KILL_FOLDER");
    static int left = watched ? std::atoi(std::getenv("KILL_AFTER")) : 0;
    std::string path = name;
    if (folder != AT_FDCWD) {
        char above[4096];
        const ssize_t size = readlink(("/proc/self/fd/" + std::to_string(folder)).c_str(), above, sizeof above);
        if (size > 0) path = std::string(above, static_cast<size_t>(size)) + "/" + path;
    }
    if (watched && path.starts_with(watched) && left-- == 0) kill(getpid(), SIGKILL);
}

extern "C" {
int rename(const char* from, const char* to) noexcept {
    onWrite(AT_FDCWD, to);
    return static_cast<int>(syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}
int unlinkat(int folder, const char* name, int flags) noexcept {
    onWrite(folder, name);
    return static_cast<int>(syscall(SYS_unlinkat, folder, name, flags));
}
int unlink(const char* name) noexcept { return unlinkat(AT_FDCWD, name, 0); }
int rmdir(const char* name) noexcept { return unlinkat(AT_FDCWD, name, AT_REMOVEDIR); }
int remove(const char* name) noexcept { return unlink(name) == 0 ? 0 : rmdir(name); }
}
