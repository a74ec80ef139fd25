/*
 * Opens asset bundles from the download folder and keeps one record for each key until it is
 * removed. A request for a bundle first loads the dependencies that the manifest lists, then opens
 * the bundle and raises the count of each dependency that is loaded. Removal goes the other way:
 * it lowers these counts and removes dependencies that reach 0. Errors while opening are logged
 * and give null.
 */
#include "assets/asset_mgr.h"

#include <algorithm>

#include "foundation/res_config.h"
#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/files/storage.h"

std::shared_ptr<Asset> AssetBundleExt::LoadAsset(const std::string& name) {
    std::shared_ptr<Asset> asset;
    if (!mBundle)
        Log::e("Asset Not in Bundle  assetName=", name);
    else
        tryRun(abPath, [&] { asset = mBundle->load(name); });
    return asset;
}

std::string AssetBundleExt::scene() const {
    return mBundle && !mBundle->scenes().empty() ? mBundle->scenes()[0] : std::string();
}

/// Opens a bundle of the installed release. A damaged one is deleted, so that the update at the next start restores it.
static std::unique_ptr<Bundle> openInstalledBundle(const std::string& key) {
    const std::string path = AssetBundleConfig::AssetBundle_PATH() + key;
    // The callback owns a copy of the path, because the bundle lives longer than this function.
    // Its own tryRun covers the case that the file cannot be deleted.
    return std::make_unique<Bundle>(path, [path] { tryRun("a damaged bundle is not restored", [&] { removeFiles(path); }); });
}

/// Reads the manifest, {"bundle key": [keys of all its dependencies, in the order of loading]}. False if there is none.
bool AssetMgr::loadManifest() {
    // The manifest is read once. After a failure or a missing file mManifest stays empty, so the
    // next request tries again.
    if (mManifest) return true;
    const std::string path = AssetBundleConfig::AssetBundle_PATH() + AssetBundleConfig::ASSET_FILENAME;
    if (!fileExists(path)) return false;
    return tryRun(path, [&] {
        const auto bundle = openInstalledBundle(AssetBundleConfig::ASSET_FILENAME);
        const auto asset = std::dynamic_pointer_cast<TextAsset>(bundle->load("AssetBundleManifest"));
        if (!asset) throw CastError("the bundle has no text AssetBundleManifest");
        // Filled separately and moved at the end, so that an error halfway leaves no partial
        // manifest.
        OrderedMap<std::string, std::vector<std::string>> all;
        const auto listed = parseJson(asset->bytes, path).as<Value::Map>();
        for (const auto& [key, depends] : *listed)
            for (auto& list = all[key]; const Value& dependency : listOf(depends)) list.push_back(dependency.as<std::string>());
        mManifest = std::move(all);
    });
}

AssetMgr::BundlePtr AssetMgr::LoadAssetBundle(const std::string& key) {
    if (const auto known = mAssetBundleDict.find(key); known != mAssetBundleDict.end()) return known->second;
    // A key in mLoading closes a circle. If A and B depend on each other, loading A loads B, whose
    // request for A returns null here; B is then opened without holding A, and A is opened and
    // holds B.
    if (!loadManifest() || std::ranges::find(mLoading, key) != mLoading.end()) return nullptr;
    const auto listed = mManifest->find(key);
    // A bundle that the manifest does not list is opened as one without dependencies.
    const auto depends = listed == mManifest->end() ? std::vector<std::string>() : listed->second;
    mLoading.push_back(key);
    for (const std::string& dependency : depends) LoadAssetBundle(dependency);
    mLoading.pop_back();
    const BundlePtr bundle = open(key, depends);
    // Looks each dependency up again, because one that failed to open has no entry. It does not
    // stop the bundle from loading.
    for (const std::string& dependency : depends)
        if (const auto used = mAssetBundleDict.find(dependency); bundle && used != mAssetBundleDict.end()) used->second->Hold();
    return bundle;
}

AssetMgr::BundlePtr AssetMgr::LoadVideoBundle(const std::string& key) {
    const auto known = mAssetBundleDict.find(key);
    if (known != mAssetBundleDict.end()) return known->second;
    const BundlePtr bundle = open(key, {});
    if (bundle) Log::d("loadVideoAb----abPath=", key, " fullPath=", AssetBundleConfig::AssetBundle_PATH() + key);
    return bundle;
}

AssetMgr::BundlePtr AssetMgr::open(const std::string& key, std::vector<std::string> depends) {
    try {
        if (!isSafePath(key)) throw ArgumentError("the path is outside of the download folder");
        // The right side is evaluated before the entry is created, so an exception leaves no null
        // entry for later requests to find.
        return mAssetBundleDict[key] = makeRecord<AssetBundleExt>(key, openInstalledBundle(key), std::move(depends));
    } catch (const std::exception& error) {
        Log::e("AssetManager Don't have AssetBundle name=", key, ": ", error.what());
        return nullptr;
    }
}

void AssetMgr::RemoveBundle(const std::string& key) {
    const auto found = mAssetBundleDict.find(key);
    if (found == mAssetBundleDict.end()) return;
    // This copy keeps the record alive for the loop over its dependencies. The entry is erased
    // before that loop, so circular dependencies find nothing and end.
    const BundlePtr bundle = found->second;
    mAssetBundleDict.erase(found);
    bundle->ReleaseBundle();
    for (const std::string& dependency : bundle->depends()) removeDependBundles(dependency);
}

void AssetMgr::removeDependBundles(const std::string& key) {
    const auto found = mAssetBundleDict.find(key);
    if (found == mAssetBundleDict.end()) return;
    // If two bundles depend on this one, the count goes from 2 to 1 with the first removal and to
    // 0 with the second, which removes it. Loading a bundle directly does not raise its count;
    // only Hold keeps it beyond its last user.
    found->second->unHold();
    if (found->second->ReferCount() <= 0) RemoveBundle(key);
}

void AssetMgr::UnLoadBundle(const BundlePtr& bundle) {
    const auto found = mAssetBundleDict.find(bundle->abPath);
    // A newer record may have the same key by now; it stays, and only the given one is closed.
    if (found != mAssetBundleDict.end() && found->second == bundle) mAssetBundleDict.erase(found);
    bundle->ReleaseBundle();
}

static ClassBinding<AssetBundleExt> assetBundleExt("AssetBundleExt", {
    {"ReferCount", property(&AssetBundleExt::ReferCount)},
    {"Hold", &AssetBundleExt::Hold},
    {"unHold", &AssetBundleExt::unHold},
    {"LoadAsset", &AssetBundleExt::LoadAsset},
});
