#include "renderer/reference_image.h"

#include <SDL_image.h>
#include <unistd.h>

#include <filesystem>
#include <memory>

#include "renderer/window.h"

/// The part of the pixels that clearly differ; all of them when the sizes do.
static double difference(const std::string& one, const std::string& other) {
    constexpr int Clear = 40;  // of 255
    const std::shared_ptr<SDL_Surface> a(IMG_Load(one.c_str()), SDL_FreeSurface),
        b(IMG_Load(other.c_str()), SDL_FreeSurface);
    if (!a || !b || a->w != b->w || a->h != b->h || a->format->format != b->format->format) return 1;
    const int depth = a->format->BytesPerPixel;
    int differing = 0;
    for (int y = 0; y < a->h; ++y) {
        const auto* left = static_cast<const uint8_t*>(a->pixels) + y * a->pitch;
        const auto* right = static_cast<const uint8_t*>(b->pixels) + y * b->pitch;
        for (int x = 0; x < a->w; ++x, left += depth, right += depth)
            differing += std::abs(left[0] - right[0]) > Clear || std::abs(left[1] - right[1]) > Clear ||
                         std::abs(left[2] - right[2]) > Clear;
    }
    return static_cast<double>(differing) / (a->w * a->h);
}

testing::AssertionResult looksAsStored(Window& window, const std::string& stored) {
    if (std::getenv("STORE_PICTURES")) return window.saveScreenshot(stored), testing::AssertionSuccess();
    constexpr double Tolerated = 0.003;
    const std::string name = std::to_string(getpid()) + "-" + std::filesystem::path(stored).filename().string();
    const std::string now = std::filesystem::temp_directory_path() / name;  // other runs may compare the same one
    window.saveScreenshot(now);
    const double part = difference(now, stored);
    if (part > Tolerated)
        return testing::AssertionFailure()
               << now << " differs from " << stored << " in " << part * 100 << " % of its pixels. If that is right, renew it: "
               << "STORE_PICTURES=1 ./test " << testing::UnitTest::GetInstance()->current_test_info()->name();
    std::filesystem::remove(now);
    return testing::AssertionSuccess();
}
