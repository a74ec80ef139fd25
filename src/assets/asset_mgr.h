#pragma once
#include <optional>
#include <string>
#include <vector>

#include "foundation/singleton.h"
#include "platform/files/assets.h"

/// One loaded bundle. Its count is the number of loaded bundles that need it and of those who hold it.
class AssetBundleExt : public Object {
   public:
    AssetBundleExt(std::string key, std::unique_ptr<Bundle> bundle, std::vector<std::string> depends)
        : abPath(std::move(key)), mBundle(std::move(bundle)), mDepends(std::move(depends)) {}

    int ReferCount() const { return mReferCount; }
    void Hold() { ++mReferCount; }
    void unHold() { --mReferCount; }
    /// Null when the bundle has no such asset. A broken one, or a bundle that was released, logs why.
    std::shared_ptr<Asset> LoadAsset(const std::string& name);
    /// The path of the one scene that a scene's bundle holds; empty for other bundles.
    std::string scene() const;
    /// What was taken from it lives on for as long as somebody holds it.
    void ReleaseBundle() { mBundle.reset(); }

    const std::string abPath;
    const std::vector<std::string>& depends() const { return mDepends; }

   private:
    std::unique_ptr<Bundle> mBundle;
    std::vector<std::string> mDepends;
    int mReferCount = 0;
};

/// Keeps every loaded bundle by its key, the file's path within the folder of downloads, and loads with each what it
/// needs.
class AssetMgr : public SingletonBase<AssetMgr> {
   public:
    using BundlePtr = std::shared_ptr<AssetBundleExt>;

    /// Null without the list of bundles, or with a log line when the bundle cannot be opened.
    BundlePtr LoadAssetBundle(const std::string& key);
    /// The same for a bundle that needs no other and stands in no list.
    BundlePtr LoadVideoBundle(const std::string& key);
    /// Releases the bundle whoever needs it, and then what it alone needed.
    void RemoveBundle(const std::string& key);
    /// Releases the bundle alone: what it needed stays.
    void UnLoadBundle(const BundlePtr& bundle);

   private:
    bool loadManifest();
    BundlePtr open(const std::string& key, std::vector<std::string> depends);
    void removeDependBundles(const std::string& key);

    std::optional<OrderedMap<std::string, std::vector<std::string>>> mManifest;
    OrderedMap<std::string, BundlePtr> mAssetBundleDict;
    std::vector<std::string> mLoading;  // those whose needs are being loaded, so that a circle ends
};
