#include <csignal>
#include <cstdlib>
#include <regex>

#include "game_test.h"
#include "platform/files/storage.h"
#include "platform/system/crash_log.h"

class LogTest : public GameTest {};

TEST_F(LogTest, MakesControlCharactersVisible) {
    logWarning("a\x1B[2J\r\xC2\x9B" "b\tc\nü");
    EXPECT_THAT(problems, testing::ElementsAre("a\\x1B[2J\\x0D\\u009Bb\tc\nü"));
}

/// Runs in another process, because a log file stays open until the program ends.
TEST_F(LogTest, StartsANewFileWhenTheOldOneIsLarge) {
    EXPECT_EXIT({
        openLogFile(path("log.txt"));
        for (int i = 0; i < 65; ++i) logInfo(std::to_string(i) + std::string(1 << 20, 'x'));
        logInfo("the last line");
        std::_Exit(0);
    }, testing::ExitedWithCode(0), "");
    EXPECT_GT(fileSize(path("log-before.txt")), 60u << 20);
    EXPECT_LT(fileSize(path("log.txt")), 4u << 20);
    EXPECT_THAT(readFile(path("log.txt")).value_or(""), testing::EndsWith("the last line\n"));
}

/// Players send their logs to others, after days and after crashes.
TEST_F(LogTest, FileTellsDateAndCrashButNotTheUser) {
    const std::string home = std::getenv("HOME");
    EXPECT_EXIT({
        std::signal(SIGSEGV, SIG_DFL);  // replaces the handler of the address sanitizer
        openLogFile(path("log.txt"));
        logCrashes(path("log.txt"));
        for (int i = 0; i < 2; ++i) logInfo("daily count=7");
        logError("cannot read " + home + "/a.txt or " + home + "2/b.txt");
        std::raise(SIGSEGV);
    }, testing::KilledBySignal(SIGSEGV), "");
    const std::string log = readFile(path("log.txt")).value_or("");
    const std::string error = "cannot read ~/a\\.txt or " + home + "2/b\\.txt\n", time = R"(\d{4}-\d\d-\d\d [\d:.]+ )";
    EXPECT_TRUE(std::regex_search(log, std::regex("^(" + time + "I daily count=7\n){2}" + time + "E " + error +
                                                  R"([\d:]+ UTC E the program crashed: Segmentation fault\n.*\n)"))) << log;
}
