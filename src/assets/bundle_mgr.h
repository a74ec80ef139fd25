#pragma once
#include <functional>
#include <memory>
#include <string>

#include "assets/asset_mgr.h"
#include "platform/media/video_player.h"
#include "platform/files/texture.h"

/// Loads assets from bundles. A bundle's name is its path without extension, in upper or lower case. Bundles are loaded
/// on first use. The functions return null if the bundle or the asset is missing.
class BundleMgr : public SingletonBase<BundleMgr> {
   public:
    bool PreLoadBundle(const std::string& bundleName) { return LoadBundle(bundleName) != nullptr; }
    std::shared_ptr<AssetBundleExt> LoadBundle(const std::string& bundleName);
    template <class T>
    std::shared_ptr<T> LoadAsset(const std::string& bundleName, const std::string& assetName) {
        const auto bundle = LoadBundle(bundleName);
        return bundle ? std::dynamic_pointer_cast<T>(bundle->LoadAsset(assetName)) : nullptr;
    }
    std::shared_ptr<Asset> LoadPrefab(const std::string& bundleName, const std::string& assetName) {
        return LoadAsset<Asset>(bundleName, assetName);
    }
    std::shared_ptr<AudioClip> LoadAudioClip(const std::string& bundleName, const std::string& audioName);
    std::shared_ptr<Texture> LoadSprite(const std::string& bundleName, const std::string& spriteName);
    std::shared_ptr<VideoClip> LoadVideoClip(const std::string& bundleName, const std::string& videoName);

    /// Replaces the current scene by that of the bundle, which has only one: `sceneName` is ignored. The current scene
    /// stays if the bundle cannot be loaded.
    void LoadScene(const std::string& bundleName, const std::string& sceneName);
    /// Replaces the scene in the next frame and calls `callBack` at the end of that frame. Returns false and does neither if
    /// there is no such scene.
    bool LoadSceneAsync(const std::string& bundleName, const std::string& sceneName, std::function<void()> callBack);
    void RemoveBundle(const std::string& bundleName);
};
