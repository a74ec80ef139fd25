#pragma once
#include <epoxy/gl.h>

#include <unordered_map>

#include "platform/files/showing.h"

/// Films change with nearly every frame, so each has a texture of its own, for as long as it is shown.
class MovingPictures {
   public:
    /// The picture that it shows now becomes the current texture.
    void bind(const Screen& film);
    void forgetOld();  ///< once a frame

   private:
    struct Kept {
        GLuint texture = 0;
        int width = 0, height = 0;
        uint32_t shown = 0;
    };
    std::unordered_map<uint32_t, Kept> mKept;  // by the picture's id
};
