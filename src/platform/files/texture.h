#pragma once
#include <cstdint>
#include <vector>

#include "platform/files/assets.h"

/// The pixels of an image. `Quad`s refer to it by its id; the renderer uploads a copy when it first draws the texture.
class Texture : public Asset {
   public:
    Texture();
    ~Texture() override;
    /// Returns a texture by its id, or null if it was deleted.
    static const Texture* find(uint32_t id);

    const uint32_t id;  ///< unique; not reused after the texture is deleted
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;  ///< red, green, blue, alpha; rows from the top
    int references = 0;           ///< number of loaders that display it through `Loader::LoadExternal`
};
