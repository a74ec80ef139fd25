#pragma once
#include <functional>
#include <memory>
#include <string>

#include "assets/asset_mgr.h"
#include "platform/media/media.h"
#include "platform/files/texture.h"
#include "platform/coroutine.h"

/// Gives the assets of bundles by the bundle's name, which is its path without ending, in any case. Bundles are loaded
/// when something of them is first wanted; what cannot be had is null, and the log says why.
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

    /// The bundle's scene takes the place of the one that is there. Without such a bundle that one stays.
    void LoadScene(const std::string& bundleName, const std::string& sceneName);
    /// The same within the next frame; `callBack` runs at the end of that frame.
    void LoadSceneAsync(const std::string& bundleName, const std::string& sceneName, std::function<void()> callBack);
    void RemoveBundle(const std::string& bundleName);

   private:
    Coroutine enterScene(std::shared_ptr<AssetBundleExt> bundle, std::function<void()> callBack);
};
