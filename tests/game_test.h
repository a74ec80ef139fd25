#pragma once
#include <gtest/gtest.h>

#include <filesystem>
#include <string>
#include <vector>

#include "foundation/singleton.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/ui/ui.h"

/// Base of most tests: provides a loop, a temporary folder, and the warnings and errors of the log. Destroys everything
/// after the test, also all singletons.
class GameTest : public testing::Test {
   protected:
    GameTest()
        : folder(std::filesystem::temp_directory_path() / ("game_test_" + std::to_string(getpid()))),
          mListener([this](LogLevel level, std::string_view line) {
              if (level != LogLevel::Info) problems.emplace_back(line);
          }) {
        std::filesystem::create_directories(folder);
    }
    ~GameTest() override {
        shutDown();
        std::filesystem::remove_all(folder);
    }
    /// Destroys the loop and all singletons as at the program's end, and starts a new loop.
    void restart() {
        shutDown();
        mLoop = std::make_unique<Loop>();
    }
    Loop& loop() { return *mLoop; }
    void frames(int count, float dt = 0.02f) {
        while (count-- > 0) loop().runFrame(dt);
    }
    std::string path(const std::string& name) const { return (folder / name).string(); }

    const std::filesystem::path folder;
    std::vector<std::string> problems;  ///< warnings and errors of the log

   private:
    void shutDown() {
        mLoop.reset();  // first, because its last lifecycle calls still use the singletons
        destroyInstances();
        ui::Root::destroy();
    }
    LogListener mListener;
    std::unique_ptr<Loop> mLoop = std::make_unique<Loop>();
};
