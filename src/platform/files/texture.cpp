/*
 * Each texture enters a shared map under its id when it is constructed and leaves it when it is
 * destroyed, so `find` gives null for a deleted one. `readImage` turns the bytes of an image into
 * such a texture and is registered as the loader for "picture".
 */
#include "platform/files/texture.h"

#include <SDL_image.h>

#include <unordered_map>

#include "platform/class_binding.h"

static std::unordered_map<uint32_t, const Texture*>& textures() {
    static auto& map = *new std::unordered_map<uint32_t, const Texture*>;  // never deleted: static objects may own textures
    return map;
}

// Counts from 1, so the first texture does not get 0.
static uint32_t nextId() {
    static uint32_t last = 0;
    return ++last;
}

Texture::Texture() : id(nextId()) { textures()[id] = this; }
Texture::~Texture() { textures().erase(id); }

const Texture* Texture::find(uint32_t id) {
    const auto found = textures().find(id);
    return found == textures().end() ? nullptr : found->second;
}

static std::shared_ptr<Asset> readImage(const std::string& bytes, const std::string& name) {
    // The library would look for missing pixels of a PNG file for ever.
    if (bytes.starts_with("\x89PNG") && bytes.find("IDAT") == bytes.npos) throw FormatError(name + " ends before its pixels");
    SDL_Surface* original = IMG_Load_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1);
    // This format has the bytes in the order red, green, blue, alpha on every machine.
    SDL_Surface* image = original ? SDL_ConvertSurfaceFormat(original, SDL_PIXELFORMAT_RGBA32, 0) : nullptr;
    SDL_FreeSurface(original);
    if (!image) throw FormatError(name + " is no valid image: " + SDL_GetError());
    const auto texture = makeRecord<Texture>();
    texture->width = image->w;
    texture->height = image->h;
    // Rows are copied singly because `pitch`, the distance between them in bytes, may be larger
    // than four times the width.
    for (int y = 0; y < image->h; ++y) {
        const auto* row = static_cast<const uint8_t*>(image->pixels) + static_cast<ptrdiff_t>(y) * image->pitch;
        texture->pixels.insert(texture->pixels.end(), row, row + static_cast<ptrdiff_t>(image->w) * 4);
    }
    SDL_FreeSurface(image);
    return texture;
}

// The comma expression registers the loader while static objects are initialized and then yields
// true.
[[maybe_unused]] static const bool isRegistered = (registerAssetLoader("picture", readImage), true);
static ClassBinding<Texture, Asset> texture("Texture", {{"width", &Texture::width}, {"height", &Texture::height}});
