#pragma once
#include <epoxy/gl.h>

#include <unordered_map>

#include "platform/media/video_playback.h"

/// Films change with nearly every frame, so each has a texture of its own, for as long as it is shown.
class VideoTextureCache {
   public:
    /// The picture that it shows now becomes the current texture.
    void bind(const VideoTexture& film);
    void releaseUnused();  ///< once a frame

   private:
    struct Entry {
        GLuint texture = 0;
        int width = 0, height = 0;
        uint32_t shown = 0;
    };
    std::unordered_map<uint32_t, Entry> mEntries;  // by the picture's id
};
