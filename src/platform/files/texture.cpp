#include "platform/files/texture.h"

#include <SDL_image.h>

#include <algorithm>
#include <climits>
#include <string_view>
#include <unordered_map>

#include "platform/class_binding.h"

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

namespace {
struct Size {
    int width = 0, height = 0;
};
/// What a PNG or JPEG file says before its pixels; nothing for other kinds, of which the library knows many.
Size readImageSize(std::string_view bytes) {
    const auto number = [bytes](size_t at, size_t count) {
        int64_t value = 0;
        while (count-- > 0) value = value << 8 | (at < bytes.size() ? static_cast<uint8_t>(bytes[at++]) : 0);
        return static_cast<int>(std::min<int64_t>(value, INT_MAX));
    };
    if (bytes.starts_with("\x89PNG")) return {number(16, 4), number(20, 4)};
    if (!bytes.starts_with("\xFF\xD8")) return {};
    for (size_t at = 2; number(at, 1) == 0xFF;) {
        const int kind = number(at + 1, 1);
        const bool isFrame = kind >= 0xC0 && kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC;
        if (isFrame) return {number(at + 7, 2), number(at + 5, 2)};
        at += kind == 0xFF ? 1 : 2 + static_cast<size_t>(number(at + 2, 2));  // several may fill a gap
    }
    return {};
}
}  // namespace

static std::shared_ptr<Asset> readImage(const std::string& bytes, const std::string& name) {
    constexpr int MaxSize = 8192;  // a few bytes can claim more than there is memory
    const Size size = readImageSize(bytes);
    if (size.width <= 0 || size.height <= 0) throw FormatError(name + " is no PNG or JPEG file");
    if (size.width > MaxSize || size.height > MaxSize) throw FormatError(name + " is too large for a picture");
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

[[maybe_unused]] static const bool isAsset = (registerAssetLoader("picture", readImage), true);
static ClassBinding<Texture, Asset> texture("Texture", {{"width", &Texture::width}, {"height", &Texture::height}});
