#pragma once
#include <optional>
#include <string>
#include <vector>

#include "foundation/singleton.h"
#include "platform/files/assets.h"

/// A loaded asset bundle. Its reference count is the number of loaded bundles that depend on it, plus calls of `Hold`.
class AssetBundleExt : public Object {
   public:
    AssetBundleExt(std::string key, std::unique_ptr<Bundle> bundle, std::vector<std::string> depends)
        : abPath(std::move(key)), mBundle(std::move(bundle)), mDepends(std::move(depends)) {}

    int ReferCount() const { return mReferCount; }
    void Hold() { ++mReferCount; }
    void unHold() { --mReferCount; }
    /// Returns null if the bundle has no such asset. Also logs an error if the asset is broken or the bundle was
    /// released.
    std::shared_ptr<Asset> LoadAsset(const std::string& name);
    /// Returns the path of the scene in a scene bundle; empty for other bundles.
    std::string scene() const;
    /// Closes the bundle. Assets loaded from it stay valid.
    void ReleaseBundle() { mBundle.reset(); }

    const std::string abPath;  ///< the key in `AssetMgr`
    const std::vector<std::string>& depends() const { return mDepends; }

   private:
    std::unique_ptr<Bundle> mBundle;
    std::vector<std::string> mDepends;
    int mReferCount = 0;
};

/// Keeps the loaded bundles by key, which is the file's path in the download folder. Loads the dependencies of a bundle
/// before the bundle itself.
class AssetMgr : public SingletonBase<AssetMgr> {
   public:
    using BundlePtr = std::shared_ptr<AssetBundleExt>;

    /// Returns null if there is no manifest yet, or if the bundle cannot be opened, with an error in the log.
    BundlePtr LoadAssetBundle(const std::string& key);
    /// Loads a bundle without dependencies, which need not be in the manifest. Null, with an error, if it cannot be
    /// opened.
    BundlePtr LoadVideoBundle(const std::string& key);
    /// Releases the bundle even if others depend on it, and those of its dependencies that nothing else uses.
    void RemoveBundle(const std::string& key);
    /// Releases the bundle, but not its dependencies.
    void UnLoadBundle(const BundlePtr& bundle);

   private:
    bool loadManifest();
    BundlePtr open(const std::string& key, std::vector<std::string> depends);
    void removeDependBundles(const std::string& key);  // reduces the count of one bundle, and removes it at 0

    std::optional<OrderedMap<std::string, std::vector<std::string>>> mManifest;
    OrderedMap<std::string, BundlePtr> mAssetBundleDict;
    std::vector<std::string> mLoading;  // bundles whose dependencies are being loaded; ends circular dependencies
};
