#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#if defined(__SANITIZE_ADDRESS__)
// What a graphics driver keeps until the end can only be told from a leak while the driver is loaded.
extern "C" int dlclose(void*) { return 0; }
#endif

int main(int count, char** arguments) {
    // Windows and sound as everywhere, without a screen or a sound card.
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    testing::InitGoogleTest(&count, arguments);
    std::filesystem::current_path(PROJECT_DIR);
    return RUN_ALL_TESTS();
}
