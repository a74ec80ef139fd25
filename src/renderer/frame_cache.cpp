#include "renderer/frame_cache.h"

#include <algorithm>
#include <cmath>

#include "platform/system/device.h"
#include "platform/ui/font.h"

static constexpr const char* VertexShader = R"(#version 330 core
layout(location=0) in vec4 tile;
out vec2 uv;
void main() {
    uv = tile.xy + vec2(gl_VertexID & 1, gl_VertexID >> 1) * tile.zw;
    gl_Position = vec4(uv * 2.0 - 1.0, 0.0, 1.0);
})";
static constexpr const char* FragmentShader = R"(#version 330 core
in vec2 uv;
uniform sampler2D source;
out vec4 result;
void main() { result = texture(source, uv); })";

FrameCache::FrameCache() : mCopy(VertexShader, FragmentShader, sizeof(Tile), {{4, GL_FLOAT, 0}}) {}

bool FrameCache::drawCached(const PaintList& list, const std::function<void()>& draw) {
    const int width = device().screenWidth, height = device().screenHeight;
    const int fontVersion = Fonts::get().version();
    if (list != mList || fontVersion != mFontVersion || mTarget.width != width || mTarget.height != height) {
        mList = list;
        mFontVersion = fontVersion;
        mIsCached = false;
        mTarget.resize(width, height);
        return false;
    }
    if (!mIsCached) {
        const auto changesByItself = [](const Quad& quad) {
            return quad.kind != Quad::Fill && quad.kind != Quad::Ring && quad.kind != Quad::Glyph;
        };
        if (std::ranges::any_of(list, changesByItself)) return false;
        mTarget.bind();
        glClearColor(0, 0, 0, 0);
        glClear(GL_COLOR_BUFFER_BIT);
        draw();
        RenderTarget::bindScreen();
        findUsedTiles();
        mIsCached = true;
    }
    mCopy.use();
    glBindTexture(GL_TEXTURE_2D, mTarget.texture);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
    mCopy.draw(GL_TRIANGLE_STRIP, 4, mTiles);
    return true;
}

/// Finds the squares of the screen that the quads touch, and joins neighbours in a row to one tile.
void FrameCache::findUsedTiles() {
    constexpr int Side = 32;  // pixels
    const int across = (mTarget.width + Side - 1) / Side, down = (mTarget.height + Side - 1) / Side;
    std::vector<bool> isUsed(static_cast<size_t>(across * down));
    for (const Quad& quad : mList) {
        // Pixels beyond the quad's rectangle: soft edges, glyphs larger than their line, corners of rotated quads.
        const float margin = 2 + quad.edgeFade + quad.border + (quad.kind == Quad::Glyph ? quad.radius : 0) +
                             (quad.angle != 0 ? std::hypot(quad.rect.width, quad.rect.height) / 2 : 0);
        const auto square = [](float pixel, int count) { return std::clamp(toInt(std::floor(pixel / Side)), 0, count - 1); };
        const Rect &rect = quad.rect, &clip = quad.clip;
        const float left = std::max(rect.x - margin, clip.x), top = std::max(rect.y - margin, clip.y);
        const float right = std::min(rect.x + rect.width + margin, clip.x + clip.width);
        const float bottom = std::min(rect.y + rect.height + margin, clip.y + clip.height);
        if (left >= right || top >= bottom) continue;
        for (int y = square(top, down); y <= square(bottom, down); ++y)
            for (int x = square(left, across); x <= square(right, across); ++x)
                isUsed[static_cast<size_t>(y * across + x)] = true;
    }
    mTiles.clear();
    const float width = Side / static_cast<float>(mTarget.width), height = Side / static_cast<float>(mTarget.height);
    for (int y = 0; y < down; ++y)
        for (int x = 0, from = 0; x <= across; ++x) {
            if (x < across && isUsed[static_cast<size_t>(y * across + x)]) continue;
            if (x > from)
                mTiles.push_back({static_cast<float>(from) * width, 1 - static_cast<float>(y + 1) * height,
                                  static_cast<float>(x - from) * width, height});
            from = x + 1;
        }
}
