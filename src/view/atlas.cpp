#include "view/atlas.h"

#include <algorithm>
#include <cmath>

#include "platform/font.h"

namespace {
// The size of a letter changes while a panel grows or a window is resized: steps keep the number of pictures small.
constexpr float SizeStep = 0.5f;

/// Letters have one byte a pixel, icons four; the texture has four, multiplied by their alpha.
std::vector<uint8_t> fourBytes(const Fonts::Picture& drawn) {
    std::vector<uint8_t> pixels = drawn.pixels;
    if (drawn.colored) {
        for (size_t i = 0; i < pixels.size(); i += 4) std::swap(pixels[i], pixels[i + 2]);  // the font has blue first
        return pixels;
    }
    pixels.clear();
    for (const uint8_t coverage : drawn.pixels) pixels.insert(pixels.end(), 4, coverage);
    return pixels;
}

/// Makes a picture smaller: each new pixel is the mean of what it covers, so small icons stay clean.
void shrink(std::vector<uint8_t>& pixels, int& width, int& height, float scale) {
    const int newWidth = std::max(1, static_cast<int>(std::lround(static_cast<float>(width) * scale)));
    const int newHeight = std::max(1, static_cast<int>(std::lround(static_cast<float>(height) * scale)));
    std::vector<uint8_t> smaller;
    smaller.reserve(static_cast<size_t>(newWidth) * static_cast<size_t>(newHeight) * 4);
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
                    const uint8_t* pixel = &pixels[(static_cast<size_t>(v) * static_cast<size_t>(width) + static_cast<size_t>(u)) * 4];
                    for (int i = 0; i < 4; ++i) sums[i] += weight * pixel[i];
                    weights += weight;
                }
            for (const float sum : sums) smaller.push_back(static_cast<uint8_t>(sum / weights + 0.5f));
        }
    }
    pixels = std::move(smaller);
    width = newWidth;
    height = newHeight;
}
}  // namespace

Atlas::Atlas() {
    glGenTextures(1, &mTexture);
    allocate();
}

void Atlas::allocate() {
    bind();
    const std::vector<uint8_t> empty(static_cast<size_t>(mSize) * static_cast<size_t>(mSize) * 4);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, mSize, mSize, 0, GL_RGBA, GL_UNSIGNED_BYTE, empty.data());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
}

void Atlas::restart() {
    if (++mRestarts > 1 && mSize < 8192) mSize *= 2;
    mX = mY = mRowHeight = 0;
    mPictures.clear();
    allocate();
}

const Atlas::Picture* Atlas::find(char32_t letter, float size, bool bold) {
    const auto steps = static_cast<uint64_t>(std::lround(size / SizeStep));
    const uint64_t key = steps << 33 | uint64_t{bold} << 32 | letter;
    const auto known = mPictures.find(key);
    if (known != mPictures.end()) return &known->second;

    size = static_cast<float>(steps) * SizeStep;
    const Fonts::Picture drawn = Fonts::get().draw(letter, size, bold);
    std::vector<uint8_t> pixels = fourBytes(drawn);
    int width = drawn.width, height = drawn.height;
    if (drawn.colored && size < static_cast<float>(width)) shrink(pixels, width, height, size / static_cast<float>(width));

    return add(key, pixels, width, height,
               {{}, static_cast<float>(drawn.left), static_cast<float>(drawn.top), drawn.colored});
}

/// Pictures are stored as large as they are, multiplied by their alpha like everything else.
const Atlas::Picture* Atlas::find(const Texture& texture) {
    const uint64_t key = uint64_t{texture.id} << 32 | 0xFFFFFFFF;  // no letter has this number
    const auto known = mPictures.find(key);
    if (known != mPictures.end()) return &known->second;
    std::vector<uint8_t> pixels = texture.pixels;
    for (size_t i = 0; i < pixels.size(); ++i)
        if (i % 4 != 3) pixels[i] = static_cast<uint8_t>(pixels[i] * pixels[i | 3] / 255);
    return add(key, pixels, texture.width, texture.height, {{}, 0, 0, true});
}

const Atlas::Picture* Atlas::add(uint64_t key, const std::vector<uint8_t>& pixels, int width, int height, Picture picture) {
    constexpr int Gap = 1;  // or a neighbour shows at the edge of what is drawn between pixels
    if (mX + width + Gap > mSize) {
        mX = 0;
        mY += mRowHeight;
        mRowHeight = 0;
    }
    if (mY + height + Gap > mSize) return nullptr;
    if (width > 0) {
        bind();
        glTexSubImage2D(GL_TEXTURE_2D, 0, mX, mY, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    }
    picture.part = {static_cast<float>(mX), static_cast<float>(mY), static_cast<float>(width), static_cast<float>(height)};
    mX += width + Gap;
    mRowHeight = std::max(mRowHeight, height + Gap);
    return &mPictures.emplace(key, picture).first->second;
}
