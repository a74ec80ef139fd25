/*
 * Keeps one OpenGL texture per video id, created on first use, and touches its pixels only when
 * the video's frame counter has moved on.
 */
#include "renderer/video_texture_cache.h"

void VideoTextureCache::bind(const VideoTexture& video) {
    Entry& entry = mEntries[video.id];
    if (entry.texture == 0) {
        glGenTextures(1, &entry.texture);
        glBindTexture(GL_TEXTURE_2D, entry.texture);
        // The default minifying filter needs mipmaps, but only level 0 is ever filled.
        for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
            glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
        for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
            glTexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
    }
    glBindTexture(GL_TEXTURE_2D, entry.texture);
    if (entry.frameCount == video.frameCount) return;
    entry.frameCount = video.frameCount;
    // A new entry is 0 by 0, so a first 640 by 360 frame allocates storage below, and later ones
    // of that size overwrite it here.
    if (entry.width == video.width && entry.height == video.height) {
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, video.width, video.height, GL_RGBA, GL_UNSIGNED_BYTE, video.pixels.data());
        return;
    }
    entry.width = video.width;
    entry.height = video.height;
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, video.width, video.height, 0, GL_RGBA, GL_UNSIGNED_BYTE, video.pixels.data());
}

void VideoTextureCache::releaseUnused() {
    std::erase_if(mEntries, [](const auto& entry) {
        if (Texture::find(entry.first)) return false;
        // Entry has no destructor, so erasing it alone would leak the texture.
        glDeleteTextures(1, &entry.second.texture);
        return true;
    });
}
