#include "platform/texture.h"

#include <SDL_image.h>

#include <unordered_map>

#include "platform/class_table.h"

static std::unordered_map<uint32_t, const Texture*>& textures() {
    static auto& all = *new std::unordered_map<uint32_t, const Texture*>;  // textures may outlive this file's statics
    return all;
}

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

static std::shared_ptr<Asset> readPicture(const std::string& bytes, const std::string& name) {
    SDL_Surface* read = IMG_Load_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1);
    SDL_Surface* picture = read ? SDL_ConvertSurfaceFormat(read, SDL_PIXELFORMAT_RGBA32, 0) : nullptr;
    SDL_FreeSurface(read);
    if (!picture) throw FormatError(name + " is no picture: " + SDL_GetError());
    const auto made = std::make_shared<Texture>();
    made->width = picture->w;
    made->height = picture->h;
    for (int y = 0; y < picture->h; ++y) {
        const auto* row = static_cast<const uint8_t*>(picture->pixels) + static_cast<ptrdiff_t>(y) * picture->pitch;
        made->pixels.insert(made->pixels.end(), row, row + static_cast<ptrdiff_t>(picture->w) * 4);
    }
    SDL_FreeSurface(picture);
    return made;
}

[[maybe_unused]] static const bool isAsset = (defineAssetKind("picture", readPicture), true);
static Define<Texture, Asset> texture("Texture", {{"width", &Texture::width}, {"height", &Texture::height}});
