/*
 * Saves a screenshot to a temporary file, loads it together with the stored image and accepts it
 * if few enough pixels differ. In update mode it writes the stored image and compares nothing.
 */
#include "renderer/reference_image.h"

#include <SDL_image.h>
#include <unistd.h>

#include <filesystem>
#include <memory>

#include "renderer/window.h"

/// Returns the ratio of pixels that clearly differ; 1 if the images differ in size or format.
static double difference(const std::string& firstFile, const std::string& secondFile) {
    constexpr int Clear = 40;  // of 255
    const std::shared_ptr<SDL_Surface> a(IMG_Load(firstFile.c_str()), SDL_FreeSurface),
        b(IMG_Load(secondFile.c_str()), SDL_FreeSurface);
    // A file that is missing or can't be read counts as fully different. The formats must be equal
    // because the loop uses one pixel size for both images.
    if (!a || !b || a->w != b->w || a->h != b->h || a->format->format != b->format->format) return 1;
    const int depth = a->format->BytesPerPixel;
    int differing = 0;
    for (int y = 0; y < a->h; ++y) {
        // Rows start at multiples of the pitch, which can exceed width times depth because of
        // padding.
        const auto* left = static_cast<const uint8_t*>(a->pixels) + y * a->pitch;
        const auto* right = static_cast<const uint8_t*>(b->pixels) + y * b->pitch;
        // A pixel counts once if any of its first three bytes differs by more than 40: 100 and 140
        // still match, 100 and 141 don't.
        for (int x = 0; x < a->w; ++x, left += depth, right += depth)
            differing += std::abs(left[0] - right[0]) > Clear || std::abs(left[1] - right[1]) > Clear ||
                         std::abs(left[2] - right[2]) > Clear;
    }
    return static_cast<double>(differing) / (a->w * a->h);
}

testing::AssertionResult matchesReference(Window& window, const std::string& stored) {
    if (std::getenv("UPDATE_REFERENCES")) return window.saveScreenshot(stored), testing::AssertionSuccess();
    // For 1280 x 720 pixels this allows 2764 differing ones.
    constexpr double Tolerated = 0.003;
    // The process id makes the name unique, because other test runs may compare the same image.
    const std::string name = std::to_string(getpid()) + "-" + std::filesystem::path(stored).filename().string();
    const std::string now = std::filesystem::temp_directory_path() / name;
    window.saveScreenshot(now);
    const double part = difference(now, stored);
    if (part > Tolerated)
        return testing::AssertionFailure()
               << now << " differs from " << stored << " in " << part * 100 << " % of its pixels. If the new image is right, "
               << "update the reference: UPDATE_REFERENCES=1 ./test "
               << testing::UnitTest::GetInstance()->current_test_info()->name();
    // Reached only on a match; after a failure the file stays, so that it can be viewed.
    std::filesystem::remove(now);
    return testing::AssertionSuccess();
}
