#pragma once
#include <epoxy/gl.h>

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/files/texture.h"

/// A texture atlas for characters, icons and images. Each is added when it is first drawn, once for every size that is used.
class Atlas {
   public:
    struct Region {
        Rect uv;                      ///< texture coordinates, 0 to 1
        float width = 0, height = 0;  ///< in pixels
        float left = 0, top = 0;      ///< offset from the pen position to the top left corner; `top` counts upwards
        bool colored = false;         ///< false: a white character, to be tinted
    };
    Atlas();
    // Both return null if the atlas is full. The pointer is valid until `clearOrGrow`. Sizes are in pixels; `Fonts::renderGlyph`
    // explains `halo`.
    const Region* find(char32_t character, float size, bool bold, float halo = 0);
    const Region* find(const Texture& texture, int width, int height);
    /// Texture coordinates of a white pixel, for shapes without an image.
    Rect white() const { return {0.5f / static_cast<float>(mSize), 0.5f / static_cast<float>(mSize), 0, 0}; }
    /// Removes everything to make space. If that is needed again for the same `PaintList`, the texture also grows;
    /// returns false if it has its maximum size.
    bool clearOrGrow();
    void frameDrawn() { mClearCount = 0; }  ///< call after the regions of a whole `PaintList` were found
    void bind() const { glBindTexture(GL_TEXTURE_2D, mTexture); }

   private:
    /// An image with premultiplied alpha, four bytes per pixel.
    struct Pixels {
        int width = 0, height = 0;
        std::vector<uint8_t> bytes;
        void resize(int newWidth, int newHeight);
    };
    void allocate();
    const Region* store(uint64_t key, const Pixels& pixels, float left, float top, bool colored);
    GLuint mTexture = 0;
    int mSize = 2048;
    int mX = 0, mY = 0, mRowHeight = 0;  // free position in the current row, and that row's height
    int mClearCount = 0;                 // for the current `PaintList`
    std::unordered_map<uint64_t, Region> mRegions;
};
