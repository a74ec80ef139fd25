/*
 * Checks that player accounts outlive the build folder: files are written and read through the old
 * path while moveAccountsToUserData is called again and again around deletions. The fixture points
 * XDG_DATA_HOME into the test's temporary folder, so the real user data stays untouched, and puts
 * the former value back afterwards.
 */
#include "launcher/account_storage.h"

#include <cstdlib>

#include "game_test.h"
#include "platform/files/storage.h"

namespace fs = std::filesystem;

class AccountStorageTest : public GameTest {
   protected:
    AccountStorageTest() { setUserData(path("home")); }
    ~AccountStorageTest() override { setUserData(mHome); }
    static void setUserData(const std::string& home) { setenv("XDG_DATA_HOME", home.c_str(), 1); }
    const std::string accounts = path("build/accounts");

   private:
    // Initialized before the constructor's body changes the variable, so it holds the value from
    // before the test.
    const std::string mHome = std::getenv("XDG_DATA_HOME") ? std::getenv("XDG_DATA_HOME") : "";
};

TEST_F(AccountStorageTest, SurvivesDeletingTheBuildFolder) {
    writeFile(accounts + "/tom.json", "level 12");  // where older builds kept the accounts
    for (int build = 0; build < 3; ++build) {
        moveAccountsToUserData(accounts);
        EXPECT_EQ(readFile(accounts + "/tom.json"), "level 12");
        // The first pass keeps the folder, so the second call meets accounts that are already
        // moved. The later calls meet a deleted folder.
        if (build > 0) fs::remove_all(path("build"));
    }
    moveAccountsToUserData(accounts);
    fs::remove_all(path("home"));  // the player resets all accounts
    moveAccountsToUserData(accounts);
    writeFile(accounts + "/ann.json", "level 1");
    EXPECT_EQ(readFile(accounts + "/ann.json"), "level 1");
    EXPECT_TRUE(problems.empty()) << problems[0];
}

/// Accounts stay in the build folder if the user's data folder already has some, or cannot be written.
TEST_F(AccountStorageTest, StaysWhereItCannotBeMoved) {
    moveAccountsToUserData(accounts);
    fs::remove(accounts);
    writeFile(accounts + "/tom.json", "level 12");
    moveAccountsToUserData(accounts);
    EXPECT_EQ(readFile(accounts + "/tom.json"), "level 12");
    writeFile(path("file"), "");
    // The data folder is now a plain file, so no folder can be created below it.
    setUserData(path("file"));
    const std::string other = path("other/accounts");
    moveAccountsToUserData(other);
    writeFile(other + "/ann.json", "level 1");
    EXPECT_EQ(readFile(other + "/ann.json"), "level 1");
    EXPECT_EQ(problems.size(), 2u);
}
