#include <cstdlib>

#include "game_test.h"
#include "platform/files/storage.h"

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
    EXPECT_GT(std::filesystem::file_size(path("log-before.txt")), 60u << 20);
    EXPECT_LT(std::filesystem::file_size(path("log.txt")), 4u << 20);
    EXPECT_THAT(readFile(path("log.txt")).value_or(""), testing::EndsWith("the last line\n"));
}

TEST_F(LogTest, FileHasEveryLineWithItsDate) {
    EXPECT_EXIT({
        openLogFile(path("log.txt"));
        for (int i = 0; i < 2; ++i) logInfo("daily count=7");
        std::_Exit(0);
    }, testing::ExitedWithCode(0), "");
    EXPECT_THAT(readFile(path("log.txt")).value_or(""),
                testing::MatchesRegex("([0-9]{4}-[0-9]{2}-[0-9]{2} [0-9:.]+ I daily count=7\n){2}"));
}
