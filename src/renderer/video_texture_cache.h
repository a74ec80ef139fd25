#pragma once
#include <epoxy/gl.h>

#include <unordered_map>

#include "platform/media/video_playback.h"

/// Holds an OpenGL texture for each running video. Videos are not in
/// the atlas, because they change in nearly every frame.
class VideoTextureCache {
   public:
    /// Binds the texture with the video's current frame, and uploads that frame if it is new.
    void bind(const VideoTexture& video);
    void releaseUnused();  ///< deletes the textures of videos that no longer exist; call in every frame

   private:
    struct Entry {
        GLuint texture = 0;
        int width = 0, height = 0;
        uint32_t frameCount = 0;
    };
    std::unordered_map<uint32_t, Entry> mEntries;  // by `Texture::id`
};
