#pragma once
#include <cstdint>
#include <vector>

#include "platform/files/assets.h"

/// A picture that quads refer to by its id. The renderer makes its own copy on first sight.
class Texture : public Asset {
   public:
    Texture();
    ~Texture() override;
    /// Null once it is gone.
    static const Texture* find(uint32_t id);

    const uint32_t id;  ///< never used again
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;  ///< red, green, blue, alpha, from the top left
    int references = 0;           ///< of loaders that fetched it from outside the packages
};
