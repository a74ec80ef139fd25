#include "view/pictures.h"

#include <SDL_image.h>

#include <filesystem>
#include <memory>

#include "view/window.h"

namespace {
using Picture = std::shared_ptr<SDL_Surface>;

Picture load(const std::string& file) {
    const Picture read(IMG_Load(file.c_str()), SDL_FreeSurface);
    return {read ? SDL_ConvertSurfaceFormat(read.get(), SDL_PIXELFORMAT_RGB24, 0) : nullptr, SDL_FreeSurface};
}

uint8_t* pixel(const Picture& picture, int x, int y) {
    return static_cast<uint8_t*>(picture->pixels) + static_cast<ptrdiff_t>(y) * picture->pitch + x * 3;
}

Picture halved(const Picture& whole) {
    const Picture half(SDL_CreateRGBSurfaceWithFormat(0, whole->w / 2, whole->h / 2, 24, SDL_PIXELFORMAT_RGB24), SDL_FreeSurface);
    for (int y = 0; y < half->h; ++y)
        for (int x = 0; x < half->w; ++x)
            for (int part = 0; part < 3; ++part) {
                int sum = 0;
                for (const auto& [u, v] : {std::pair{0, 0}, {1, 0}, {0, 1}, {1, 1}}) sum += pixel(whole, 2 * x + u, 2 * y + v)[part];
                pixel(half, x, y)[part] = static_cast<uint8_t>(sum / 4);
            }
    return half;
}

/// The part of the pixels that look different.
double difference(const Picture& one, const Picture& other) {
    constexpr int Visible = 16;
    int different = 0;
    for (int y = 0; y < one->h; ++y)
        for (int x = 0; x < one->w; ++x) {
            int most = 0;
            for (int part = 0; part < 3; ++part)
                most = std::max(most, std::abs(pixel(one, x, y)[part] - pixel(other, x, y)[part]));
            different += most > Visible;
        }
    return static_cast<double>(different) / (one->w * one->h);
}
}  // namespace

testing::AssertionResult looksAsStored(Window& window, const std::string& name) {
    const std::string stored = "tests/view/pictures/" + name + ".png";
    const std::string now = std::filesystem::temp_directory_path() / (name + ".png");
    window.savePicture(now);
    const Picture seen = halved(load(now));
    if (std::getenv("STORE_PICTURES")) {
        IMG_SavePNG(seen.get(), stored.c_str());
        return testing::AssertionSuccess();
    }
    const Picture expected = load(stored);
    if (!expected || expected->w != seen->w || expected->h != seen->h)
        return testing::AssertionFailure() << "no picture like " << now << " is stored as " << stored;
    constexpr double Tolerated = 0.005;
    const double part = difference(seen, expected);
    if (part > Tolerated)
        return testing::AssertionFailure() << now << " differs from " << stored << " in " << part * 100 << " % of its pixels";
    std::filesystem::remove(now);
    return testing::AssertionSuccess();
}
