#include "renderer/video_texture_cache.h"

void VideoTextureCache::bind(const VideoTexture& film) {
    Entry& kept = mEntries[film.id];
    if (kept.texture == 0) {
        glGenTextures(1, &kept.texture);
        glBindTexture(GL_TEXTURE_2D, kept.texture);
        for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
        for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
    }
    glBindTexture(GL_TEXTURE_2D, kept.texture);
    if (kept.shown == film.frameCount) return;
    kept.shown = film.frameCount;
    if (kept.width == film.width && kept.height == film.height) {
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, film.width, film.height, GL_RGBA, GL_UNSIGNED_BYTE, film.pixels.data());
        return;
    }
    kept.width = film.width;
    kept.height = film.height;
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, film.width, film.height, 0, GL_RGBA, GL_UNSIGNED_BYTE, film.pixels.data());
}

void VideoTextureCache::releaseUnused() {
    std::erase_if(mEntries, [](const auto& entry) {
        if (Texture::find(entry.first)) return false;
        glDeleteTextures(1, &entry.second.texture);
        return true;
    });
}
