#include "platform/files/assets.h"

#include <fmt/format.h>

#include <map>

#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"

namespace {
std::map<std::string, AssetLoader>& assetLoaders() {
    static std::map<std::string, AssetLoader> known{
        {"text", [](const std::string& bytes, const std::string&) -> std::shared_ptr<Asset> {
             const auto made = std::make_shared<TextAsset>();
             made->bytes = bytes;
             return made;
         }},
    };
    return known;
}
std::string readOrThrow(const std::string& path) {
    auto bytes = readFile(path);
    if (!bytes) throw IoError(path + " is missing");
    return std::move(*bytes);
}
}  // namespace

void registerAssetLoader(const char* kind, AssetLoader make) { assetLoaders()[kind] = make; }

std::shared_ptr<Asset> makeAsset(const std::string& kind, const std::string& bytes, const std::string& name) {
    const auto maker = assetLoaders().find(kind);
    if (maker == assetLoaders().end()) throw FormatError(name + ": unknown kind of asset \"" + kind + "\"");
    auto asset = maker->second(bytes, name);
    asset->name = name;
    return asset;
}

std::string assetKind(std::string_view path) {
    const auto in = [path](const char* folder) { return path.starts_with(folder); };
    if (path.ends_with(".png") || path.ends_with(".jpg")) return "picture";
    if (in("templates/") || in("scenes/")) return "template";
    if (path.ends_with(".spriteatlas")) return "atlas";
    if (in("motions/")) return "motions";
    if (in("ui/")) return "package";
    if (in("sounds/")) return "sound";
    if (in("videos/")) return "video";
    return "text";
}

std::shared_ptr<Asset> loadResource(const std::string& path) {
    static std::map<std::string, std::weak_ptr<Asset>> loaded;
    if (!isSafePath(path)) throw ArgumentError("\"" + path + "\" leaves the folder of resources");
    const std::string file = device().packagedFolder + "Resources/" + path;
    if (auto known = loaded[file].lock()) return known;
    const auto bytes = readFile(file);
    if (!bytes) return nullptr;
    auto asset = makeAsset(assetKind(path), *bytes, path);
    loaded[file] = asset;
    return asset;
}

static std::vector<Bundle*>& openBundles() {
    static std::vector<Bundle*> all;
    return all;
}

std::shared_ptr<Asset> findAsset(const std::string& path) {
    for (Bundle* bundle : openBundles())
        if (auto asset = bundle->load(path)) return asset;
    return loadResource(path);
}

std::shared_ptr<Object> resolveAsset(std::string_view path) {
    if (auto asset = findAsset(std::string(path))) return asset;
    throw FormatError(fmt::format("there is no asset \"{}\"", path));
}

Bundle::~Bundle() { std::erase(openBundles(), this); }

Bundle::Bundle(const std::string& path) : mArchive(readOrThrow(path), path) {
    const Value index = parseJson(mArchive.read("index.json").value_or(""), path + "/index.json");
    for (const auto& [name, entry] : mapOf(memberOf(index, "assets")))
        mEntries[name] = {textOf(memberOf(entry, "kind")), textOf(memberOf(entry, "file")), {}};
    for (const Value& scene : listOf(memberOf(index, "scenes"))) mScenes.push_back(scene.as<std::string>());
    openBundles().push_back(this);
}

std::shared_ptr<Asset> Bundle::load(const std::string& name) {
    const auto found = mEntries.find(name);
    if (found == mEntries.end()) return nullptr;
    Entry& entry = mEntries.at(name);
    if (auto loaded = entry.loaded.lock()) return loaded;
    const auto bytes = mArchive.read(entry.file);
    if (!bytes) throw IoError(name + ": its file is missing in the bundle");
    const auto asset = makeAsset(entry.kind, *bytes, name);
    entry.loaded = asset;
    return asset;
}

std::vector<std::string> Bundle::names() const {
    std::vector<std::string> all;
    for (const auto& [name, entry] : mEntries) all.push_back(name);
    return all;
}

static ClassBinding<Asset> asset("Asset", {{"name", &Asset::name}});
static ClassBinding<TextAsset, Asset> textAsset("TextAsset", {{"bytes", &TextAsset::bytes}});
