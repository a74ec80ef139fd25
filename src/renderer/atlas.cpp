#include "renderer/atlas.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/font.h"

namespace {
// Font sizes are rounded to steps. Otherwise each frame of an animation that scales a text would add new glyphs.
constexpr float SizeStep = 0.5f;

// Larger glyphs and images are stored in this size and stretched, to limit the memory.
constexpr float MaxGlyphSize = 512;
constexpr int MaxImageSize = 4096;

constexpr uint64_t TextureKey = uint64_t{1} << 63;  // this bit tells the keys of images from those of characters
}  // namespace

/// Scales the image. Each new pixel is the average of the area that it covers, so that small icons look clean.
void Atlas::Pixels::resize(int newWidth, int newHeight) {
    if (newWidth == width && newHeight == height) return;
    std::vector<uint8_t> resized;
    resized.reserve(static_cast<size_t>(newWidth * newHeight) * 4);
    const float stepX = static_cast<float>(width) / static_cast<float>(newWidth);
    const float stepY = static_cast<float>(height) / static_cast<float>(newHeight);
    const auto covered = [](int at, float from, float to) {
        return std::min(static_cast<float>(at + 1), to) - std::max(static_cast<float>(at), from);
    };
    for (int y = 0; y < newHeight; ++y) {
        const float top = static_cast<float>(y) * stepY, bottom = std::min(top + stepY, static_cast<float>(height));
        for (int x = 0; x < newWidth; ++x) {
            const float left = static_cast<float>(x) * stepX, right = std::min(left + stepX, static_cast<float>(width));
            float sums[4]{}, weights = 0;
            for (int v = static_cast<int>(top); static_cast<float>(v) < bottom; ++v)
                for (int u = static_cast<int>(left); static_cast<float>(u) < right; ++u) {
                    const float weight = covered(v, top, bottom) * covered(u, left, right);
                    const uint8_t* pixel = &bytes[static_cast<size_t>(v * width + u) * 4];
                    for (int i = 0; i < 4; ++i) sums[i] += weight * pixel[i];
                    weights += weight;
                }
            for (const float sum : sums) resized.push_back(static_cast<uint8_t>(sum / weights + 0.5f));
        }
    }
    bytes = std::move(resized);
    width = newWidth;
    height = newHeight;
}

Atlas::Atlas() {
    glGenTextures(1, &mTexture);
    allocate();
}

void Atlas::allocate() {
    bind();
    std::vector<uint8_t> pixels(static_cast<size_t>(mSize) * static_cast<size_t>(mSize) * 4);
    std::fill_n(pixels.begin(), 4, 255);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, mSize, mSize, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);  // regions are drawn in their own size
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    mX = 2;  // after the white pixel
    mY = mRowHeight = 0;
    mRegions.clear();
}

bool Atlas::clearOrGrow() {
    constexpr int MaxTextureSize = 8192;
    if (++mClearCount > 1) {
        if (mSize == MaxTextureSize) return false;
        mSize *= 2;
    }
    allocate();
    return true;
}

const Atlas::Region* Atlas::find(char32_t character, float size, bool bold, float halo) {
    size = std::clamp(size, SizeStep, MaxGlyphSize);
    const auto steps = static_cast<uint64_t>(std::lround(size / SizeStep));
    const uint64_t key = static_cast<uint64_t>(Fonts::get().version()) << 48 | steps << 33 | uint64_t{bold} << 32 |
                         static_cast<uint64_t>(std::lround(halo / SizeStep)) << 24 | character;
    const auto cached = mRegions.find(key);
    if (cached != mRegions.end()) return &cached->second;

    Fonts::GlyphBitmap glyph = Fonts::get().renderGlyph(character, static_cast<float>(steps) * SizeStep, bold, halo);
    Pixels pixels{glyph.width, glyph.height, {}};
    if (glyph.colored) {
        pixels.bytes = std::move(glyph.pixels);
        for (size_t i = 0; i < pixels.bytes.size(); i += 4)
            std::swap(pixels.bytes[i], pixels.bytes[i + 2]);  // from BGRA to RGBA
        const float scale = size / static_cast<float>(glyph.width);
        pixels.resize(static_cast<int>(std::lround(size)),
                      static_cast<int>(std::lround(static_cast<float>(glyph.height) * scale)));
    } else {
        for (const uint8_t coverage : glyph.pixels) pixels.bytes.insert(pixels.bytes.end(), 4, coverage);
    }
    return store(key, pixels, static_cast<float>(glyph.left), static_cast<float>(glyph.top), glyph.colored);
}

const Atlas::Region* Atlas::find(const Texture& texture, int width, int height) {
    width = std::clamp(width, 1, MaxImageSize);
    height = std::clamp(height, 1, MaxImageSize);
    const uint64_t key =
        TextureKey | uint64_t{texture.id} << 28 | static_cast<uint64_t>(width) << 14 | static_cast<uint64_t>(height);
    const auto cached = mRegions.find(key);
    if (cached != mRegions.end()) return &cached->second;

    Pixels pixels{texture.width, texture.height, texture.pixels};
    // Multiplies the colours by alpha, the last of a pixel's four bytes.
    for (size_t i = 0; i < pixels.bytes.size(); ++i)
        if (i % 4 != 3) pixels.bytes[i] = static_cast<uint8_t>(pixels.bytes[i] * pixels.bytes[i | 3] / 255);
    pixels.resize(width, height);
    return store(key, pixels, 0, 0, true);
}

/// Copies an image to the texture, into the current row or a new one. Returns null if the atlas is full.
const Atlas::Region* Atlas::store(uint64_t key, const Pixels& pixels, float left, float top, bool colored) {
    constexpr int Gap = 1;  // pixels between regions: a quad is drawn up to a pixel larger than its region
    if (mX + pixels.width + Gap > mSize) {
        mX = 0;
        mY += mRowHeight;
        mRowHeight = 0;
    }
    if (pixels.width + Gap > mSize || mY + pixels.height + Gap > mSize) return nullptr;
    bind();
    if (pixels.width > 0)
        glTexSubImage2D(GL_TEXTURE_2D, 0, mX, mY, pixels.width, pixels.height, GL_RGBA, GL_UNSIGNED_BYTE,
                        pixels.bytes.data());
    const float scale = 1 / static_cast<float>(mSize);
    const auto width = static_cast<float>(pixels.width), height = static_cast<float>(pixels.height);
    const Rect uv{static_cast<float>(mX) * scale, static_cast<float>(mY) * scale, width * scale, height * scale};
    mX += pixels.width + Gap;
    mRowHeight = std::max(mRowHeight, pixels.height + Gap);
    return &mRegions.emplace(key, Region{uv, width, height, left, top, colored}).first->second;
}
