#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/zip.h"
#include "platform/ref.h"
#include "platform/value.h"

/// A loaded content file, such as a template, an image or a sound. Shared
/// pointers refer to it: an asset stays loaded as long as it is used.
class Asset : public Object {
   public:
    std::string name;  ///< path within the content
};

/// A file without a loader of its own, such as a Lua script or a table.
class TextAsset : public Asset {
   public:
    std::string bytes;
};

/// An archive of assets. Its "index.json" is {"assets": {path: {"kind", "file"}}, "scenes": [paths]}. While a bundle
/// exists, `findAsset` searches it.
class Bundle : public Object {
   public:
    /// Throws an IoError if the file cannot be read, and a FormatError if it is invalid. `onDamaged` is called when a part of the
    /// archive does not match its checksum, now or in `load`.
    explicit Bundle(const std::string& path, std::function<void()> onDamaged = [] {});
    ~Bundle() override;
    /// Returns an asset by its path, or null. Loads it unless it is still in use; throws if its file is invalid.
    std::shared_ptr<Asset> load(const std::string& name);
    std::vector<std::string> names() const;  ///< paths of all assets
    const std::vector<std::string>& scenes() const { return mScenes; }

   private:
    struct Entry {
        std::string kind, file;
        std::weak_ptr<Asset> loaded;
    };
    std::optional<std::string> read(const std::string& file) const;

    const std::function<void()> mOnDamaged;
    ZipReader mArchive;
    OrderedMap<std::string, Entry> mEntries;
    std::vector<std::string> mScenes;
};

/// Loads an asset that is installed with the program, outside of all
/// bundles; null if there is none. An asset that is still in use is shared.
std::shared_ptr<Asset> loadResource(const std::string& path);
/// Returns an asset by its path within the content, from an open
/// bundle or else from the installed resources; null if there is none.
std::shared_ptr<Asset> findAsset(const std::string& path);

/// Returns the kind of asset for a content file, by its folder and
/// extension. The content builder writes it into the bundles.
std::string assetKind(std::string_view path);
/// Creates an asset from a file's bytes; `name` is its path. Throws if the file is invalid.
using AssetLoader = std::shared_ptr<Asset> (*)(const std::string& bytes, const std::string& name);
/// Registers the loader for a kind of asset. Call it during static initialisation, as texture.cpp does.
void registerAssetLoader(const char* kind, AssetLoader loader);
/// Calls the loader for `kind`. Throws a FormatError if there is none.
std::shared_ptr<Asset> makeAsset(const std::string& kind, const std::string& bytes, const std::string& name);
