#include "platform/files/texture.h"

#include <SDL_image.h>

#include <algorithm>
#include <climits>
#include <string_view>
#include <unordered_map>

#include "platform/class_binding.h"

static std::unordered_map<uint32_t, const Texture*>& textures() {
    static auto& map = *new std::unordered_map<uint32_t, const Texture*>;  // never deleted: static objects may own textures
    return map;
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
bool isPng(std::string_view bytes) { return bytes.starts_with("\x89PNG"); }
/// Reads a big-endian number. Bytes beyond the end count as 0.
int64_t readNumber(std::string_view bytes, size_t at, size_t count) {
    int64_t value = 0;
    while (count-- > 0) value = value << 8 | (at < bytes.size() ? static_cast<uint8_t>(bytes[at++]) : 0);
    return value;
}
/// Reads the size from the header of a PNG or JPEG file. Returns 0 x 0 for other formats, which are not supported
/// although the library could read them.
Size readImageSize(std::string_view bytes) {
    const auto number = [bytes](size_t at, size_t count) {
        return static_cast<int>(std::min<int64_t>(readNumber(bytes, at, count), INT_MAX));
    };
    if (isPng(bytes)) return {number(16, 4), number(20, 4)};
    if (!bytes.starts_with("\xFF\xD8")) return {};
    for (size_t at = 2; number(at, 1) == 0xFF;) {
        const int kind = number(at + 1, 1);
        const bool isFrame = kind >= 0xC0 && kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC;
        if (isFrame) return {number(at + 7, 2), number(at + 5, 2)};
        at += kind == 0xFF ? 1 : 2 + static_cast<size_t>(number(at + 2, 2));  // skips the segment, or a fill byte
    }
    return {};
}
/// Returns whether a PNG file has all chunks up to its pixels. The library would look for missing ones forever.
bool reachesPixels(std::string_view png) {
    constexpr size_t Signature = 8, ChunkFrame = 12;  // length, type and checksum of a chunk
    for (size_t at = Signature; at + ChunkFrame <= png.size(); at += ChunkFrame + static_cast<size_t>(readNumber(png, at, 4)))
        if (png.substr(at + 4, 4) == "IDAT") return true;
    return false;
}
}  // namespace

static std::shared_ptr<Asset> readImage(const std::string& bytes, const std::string& name) {
    constexpr int MaxSize = 8192;  // in pixels; the header of a small file can demand more than the available memory
    const Size size = readImageSize(bytes);
    if (size.width <= 0 || size.height <= 0) throw FormatError(name + " is no PNG or JPEG file");
    if (size.width > MaxSize || size.height > MaxSize) throw FormatError(name + " is too large for an image");
    if (isPng(bytes) && !reachesPixels(bytes)) throw FormatError(name + " ends before its pixels");
    SDL_Surface* original = IMG_Load_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1);
    SDL_Surface* image = original ? SDL_ConvertSurfaceFormat(original, SDL_PIXELFORMAT_RGBA32, 0) : nullptr;
    SDL_FreeSurface(original);
    if (!image) throw FormatError(name + " is no valid image: " + SDL_GetError());
    const auto texture = makeRecord<Texture>();
    texture->width = image->w;
    texture->height = image->h;
    for (int y = 0; y < image->h; ++y) {
        const auto* row = static_cast<const uint8_t*>(image->pixels) + static_cast<ptrdiff_t>(y) * image->pitch;
        texture->pixels.insert(texture->pixels.end(), row, row + static_cast<ptrdiff_t>(image->w) * 4);
    }
    SDL_FreeSurface(image);
    return texture;
}

[[maybe_unused]] static const bool isRegistered = (registerAssetLoader("picture", readImage), true);
static ClassBinding<Texture, Asset> texture("Texture", {{"width", &Texture::width}, {"height", &Texture::height}});
