#include <gtest/gtest.h>

#include <filesystem>

int main(int count, char** arguments) {
    testing::InitGoogleTest(&count, arguments);
    std::filesystem::current_path(PROJECT_DIR);
    return RUN_ALL_TESTS();
}
