#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/zip.h"
#include "platform/ref.h"
#include "platform/value.h"

/// Something that came with the content: a template, a picture, a sound. Whoever holds it keeps it.
class Asset : public Object {
   public:
    std::string name;  ///< its path within the content
};

class TextAsset : public Asset {
   public:
    std::string bytes;
};

/// A file of assets: an archive with an index {"assets": {path: {"kind", "file"}}, "scenes": [paths]}.
class Bundle : public Object {
   public:
    /// Throws an IoError or a FormatError when it is no such file.
    explicit Bundle(const std::string& path);
    ~Bundle() override;
    /// Null when the bundle has no asset of this name; broken ones throw. A second call gives the same one.
    std::shared_ptr<Asset> load(const std::string& name);
    std::vector<std::string> names() const;
    const std::vector<std::string>& scenes() const { return mScenes; }

   private:
    struct Entry {
        std::string kind, file;
        std::weak_ptr<Asset> loaded;
    };
    ZipReader mArchive;
    OrderedMap<std::string, Entry> mEntries;
    std::vector<std::string> mScenes;
};

/// An asset that came with the program itself, outside of all bundles; null without one. The same asset is made once.
std::shared_ptr<Asset> loadResource(const std::string& path);
/// An asset by its path within the content, wherever it lies: in a bundle that is open, or with the program.
std::shared_ptr<Asset> findAsset(const std::string& path);

/// Which kind of asset a file of the content is, by its folder and ending. The packer writes it into the bundles.
std::string assetKind(std::string_view path);
/// Makes an asset of the given kind from its file: kinds are words in the bundles' indexes.
using AssetLoader = std::shared_ptr<Asset> (*)(const std::string& bytes, const std::string& name);
void registerAssetLoader(const char* kind, AssetLoader make);
std::shared_ptr<Asset> makeAsset(const std::string& kind, const std::string& bytes, const std::string& name);
