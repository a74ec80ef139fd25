#include "startup/account_storage.h"

#include <cstdlib>

#include "game_test.h"
#include "platform/files/storage.h"

namespace fs = std::filesystem;

class ProgressTest : public GameTest {
   protected:
    ProgressTest() { live(path("home")); }
    ~ProgressTest() override { live(mHome); }
    static void live(const std::string& home) { setenv("XDG_DATA_HOME", home.c_str(), 1); }
    const std::string accounts = path("build/accounts");

   private:
    const std::string mHome = std::getenv("XDG_DATA_HOME") ? std::getenv("XDG_DATA_HOME") : "";
};

TEST_F(ProgressTest, OutlivesTheBuild) {
    writeFile(accounts + "/tom.json", "level 12");  // as builds of old kept it
    for (int build = 0; build < 3; ++build) {
        moveAccountsToUserData(accounts);
        EXPECT_EQ(readFile(accounts + "/tom.json"), "level 12");
        if (build > 0) fs::remove_all(path("build"));
    }
    moveAccountsToUserData(accounts);
    fs::remove_all(path("home"));  // who wants to begin anew may do so
    moveAccountsToUserData(accounts);
    writeFile(accounts + "/ann.json", "level 1");
    EXPECT_EQ(readFile(accounts + "/ann.json"), "level 1");
    EXPECT_TRUE(problems.empty()) << problems[0];
}

/// A build folder that came back with players of its own, and a user without a place for his data.
TEST_F(ProgressTest, StaysWhereItCannotBeMoved) {
    moveAccountsToUserData(accounts);
    fs::remove(accounts);
    writeFile(accounts + "/tom.json", "level 12");
    moveAccountsToUserData(accounts);
    EXPECT_EQ(readFile(accounts + "/tom.json"), "level 12");
    writeFile(path("file"), "");
    live(path("file"));
    const std::string other = path("other/accounts");
    moveAccountsToUserData(other);
    writeFile(other + "/ann.json", "level 1");
    EXPECT_EQ(readFile(other + "/ann.json"), "level 1");
    EXPECT_EQ(problems.size(), 2u);
}
