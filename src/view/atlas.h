#pragma once
#include <epoxy/gl.h>

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/math.h"
#include "platform/texture.h"

/// One texture for all letters and icons, each drawn into it in the size in which it is first seen.
class Atlas {
   public:
    struct Picture {
        Rect part;                 ///< of the texture, in its pixels
        float left = 0, top = 0;   ///< from the pen to the picture's top left, upwards positive
        bool colored = false;
    };
    Atlas();
    /// Null when there is no room left.
    const Picture* find(char32_t letter, float size, bool bold);
    const Picture* find(const Texture& texture);
    /// Forgets everything; a texture that was full although it had just been emptied grows.
    void restart();
    float size() const { return static_cast<float>(mSize); }
    void bind() const { glBindTexture(GL_TEXTURE_2D, mTexture); }

   private:
    void allocate();
    const Picture* add(uint64_t key, const std::vector<uint8_t>& pixels, int width, int height, Picture picture);
    GLuint mTexture = 0;
    int mSize = 2048;
    int mX = 0, mY = 0, mRowHeight = 0;  // where the next picture goes
    int mRestarts = 0;                   // since all of a frame's letters had room
    std::unordered_map<uint64_t, Picture> mPictures;

   public:
    void frameDrawn() { mRestarts = 0; }
};
