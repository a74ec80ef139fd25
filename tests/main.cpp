#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#include <sanitizer/common_interface_defs.h>
#define SANITIZED
#endif
#if defined(__SANITIZE_ADDRESS__)
// Keeps graphics drivers loaded until the leak check: without the driver, memory that it holds on purpose would count
// as leaked.
extern "C" int dlclose(void*) { return 0; }
// Undefined behaviour ends the program with SIGABRT, which prints the captured output. By default it would be lost.
extern "C" const char* __ubsan_default_options() { return "abort_on_error=1"; }
// Memory errors and leaks give another exit status than failed tests, which `./test` counts. The sanitizer of g++ 12 misjudges
// some thread-local variables of graphics drivers, depending on their address, and its leak check then crashes: it ignores them.
extern "C" const char* __asan_default_options() { return "exitcode=2:intercept_tls_get_addr=0"; }
#endif

namespace {
/// Captures the output of a test and of the programs that it starts, and prints it only if the test fails or crashes.
class OutputCapture : public testing::EmptyTestEventListener {
   public:
    OutputCapture() {
        fcntl(sBuffer, F_SETFL, O_APPEND);
        for (const int signal : {SIGABRT, SIGTERM}) std::signal(signal, printAndRaise);
#ifdef SANITIZED
        __sanitizer_set_report_fd(reinterpret_cast<void*>(intptr_t{sErrors}));
        __sanitizer_set_death_callback(show);
#endif
    }

   private:
    static inline const int sResults = fcntl(STDOUT_FILENO, F_DUPFD_CLOEXEC, 3);
    static inline const int sErrors = fcntl(STDERR_FILENO, F_DUPFD_CLOEXEC, 3);
    static inline const int sBuffer = memfd_create("output", MFD_CLOEXEC);

    static void sendTo(int results, int errors) {
        std::fflush(stdout);
        dup2(results, STDOUT_FILENO);
        dup2(errors, STDERR_FILENO);
    }
    static void show() {
        char part[4096];
        off_t at = 0;
        for (ssize_t size = 0; (size = pread(sBuffer, part, sizeof part, at)) > 0; at += size)
            if (write(sResults, part, static_cast<size_t>(size)) < 0) return;
    }
    static void printAndRaise(int signal) {
        show();
        std::signal(signal, SIG_DFL);
        std::raise(signal);
    }
    void OnTestStart(const testing::TestInfo& test) override {
        dprintf(sBuffer, "%s.%s\n", test.test_suite_name(), test.name());
        sendTo(sBuffer, sBuffer);
    }
    void OnTestEnd(const testing::TestInfo& test) override {
        sendTo(sResults, sErrors);
        if (test.result()->Failed()) show();
        if (ftruncate(sBuffer, 0) != 0) std::perror("output");
    }
};
}  // namespace

int main(int count, char** arguments) {
    // Dummy drivers: tests need neither a screen nor a sound card.
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    setenv("LIBGL_ALWAYS_SOFTWARE", "1", 1);  // reference images were rendered in software
    testing::InitGoogleTest(&count, arguments);
    testing::UnitTest::GetInstance()->listeners().Append(new OutputCapture);
    std::filesystem::current_path(PROJECT_DIR);
    return RUN_ALL_TESTS();
}
