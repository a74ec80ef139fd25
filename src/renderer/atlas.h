#pragma once
#include <epoxy/gl.h>

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/files/texture.h"

/// One texture for all letters, icons and pictures, each drawn into it in the size in which it is first seen.
class Atlas {
   public:
    struct Region {
        Rect uv;                    ///< of the texture, in parts of its size
        float width = 0, height = 0;  ///< in pixels
        float left = 0, top = 0;      ///< from the pen to the picture's top left, upwards positive
        bool colored = false;
    };
    Atlas();
    /// Null when there is no room left.
    const Region* find(char32_t letter, float size, bool bold, float halo = 0);
    const Region* find(const Texture& texture, int width, int height);
    /// A white pixel, for what has no picture.
    Rect white() const { return {0.5f / static_cast<float>(mSize), 0.5f / static_cast<float>(mSize), 0, 0}; }
    /// Forgets everything; a texture that was full although it had just been emptied grows. False when it cannot.
    bool clearOrGrow();
    void frameDrawn() { mRestarts = 0; }
    void bind() const { glBindTexture(GL_TEXTURE_2D, mTexture); }

   private:
    /// Pixels with four bytes each, multiplied by their alpha.
    struct Pixels {
        int width = 0, height = 0;
        std::vector<uint8_t> bytes;
        void resize(int newWidth, int newHeight);
    };
    void allocate();
    const Region* store(uint64_t key, const Pixels& pixels, float left, float top, bool colored);
    GLuint mTexture = 0;
    int mSize = 2048;
    int mX = 0, mY = 0, mRowHeight = 0;  // where the next picture goes
    int mRestarts = 0;                   // since all letters of a frame had room
    std::unordered_map<uint64_t, Region> mRegions;
};
