#include "platform/files/assets.h"

#include <fmt/format.h>

#include <map>

#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"

namespace {
std::map<std::string, AssetLoader>& assetLoaders() {
    static std::map<std::string, AssetLoader> loaders{
        {"text", [](const std::string& bytes, const std::string&) -> std::shared_ptr<Asset> {
             const auto text = makeRecord<TextAsset>();
             text->bytes = bytes;
             return text;
         }},
    };
    return loaders;
}
}  // namespace

void registerAssetLoader(const char* kind, AssetLoader loader) { assetLoaders()[kind] = loader; }

std::shared_ptr<Asset> makeAsset(const std::string& kind, const std::string& bytes, const std::string& name) {
    const auto loader = assetLoaders().find(kind);
    if (loader == assetLoaders().end()) throw FormatError(name + ": unknown kind of asset \"" + kind + "\"");
    auto asset = loader->second(bytes, name);
    asset->name = name;
    return asset;
}

std::string assetKind(std::string_view path) {
    const auto isIn = [path](const char* folder) { return path.starts_with(folder); };
    if (path.ends_with(".png") || path.ends_with(".jpg")) return "picture";
    if (isIn("templates/") || isIn("scenes/")) return "template";
    if (path.ends_with(".spriteatlas")) return "atlas";
    if (isIn("motions/")) return "motions";
    if (isIn("ui/")) return "package";
    if (isIn("sounds/")) return "sound";
    if (isIn("videos/")) return "video";
    return "text";
}

std::shared_ptr<Asset> loadResource(const std::string& path) {
    static std::map<std::string, std::weak_ptr<Asset>> loaded;
    if (!isSafePath(path)) throw ArgumentError("\"" + path + "\" leaves the folder of resources");
    const std::string file = device().packagedFolder + "Resources/" + path;
    const auto known = loaded.find(file);
    if (auto cached = known == loaded.end() ? nullptr : known->second.lock()) return cached;
    const auto bytes = readFile(file);
    if (!bytes) return nullptr;
    auto asset = makeAsset(assetKind(path), *bytes, path);
    loaded[file] = asset;
    return asset;
}

static std::vector<Bundle*>& openBundles() {
    static std::vector<Bundle*> bundles;
    return bundles;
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

Bundle::Bundle(const std::string& path, std::function<void()> onDamaged)
    : mOnDamaged(std::move(onDamaged)), mArchive(readRequiredFile(path), path) {
    const Value index = parseJson(read("index.json").value_or(""), path + "/index.json");
    for (const auto& [name, entry] : mapOf(memberOf(index, "assets")))
        mEntries[name] = {textOf(memberOf(entry, "kind")), textOf(memberOf(entry, "file")), {}};
    for (const Value& scene : listOf(memberOf(index, "scenes"))) mScenes.push_back(scene.as<std::string>());
    openBundles().push_back(this);
}

std::optional<std::string> Bundle::read(const std::string& file) const {
    try {
        return mArchive.read(file);
    } catch (const FormatError&) {
        mOnDamaged();
        throw;
    }
}

std::shared_ptr<Asset> Bundle::load(const std::string& name) {
    const auto found = mEntries.find(name);
    if (found == mEntries.end()) return nullptr;
    Entry& entry = mEntries.at(name);
    if (auto loaded = entry.loaded.lock()) return loaded;
    const auto bytes = read(entry.file);
    if (!bytes) throw FormatError(name + ": its file is missing in the bundle");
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
