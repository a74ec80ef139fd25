#include "assets/bundle_mgr.h"

#include <algorithm>

#include "foundation/res_config.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/scene/template.h"

/// Returns the key in `AssetMgr`: "res/Atlas" becomes "res/atlas.ab".
static std::string bundleKey(std::string bundleName) {
    std::ranges::transform(bundleName, bundleName.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
    return bundleName + AssetBundleConfig::SUFFIX;
}

std::shared_ptr<AssetBundleExt> BundleMgr::LoadBundle(const std::string& bundleName) {
    return AssetMgr::GetInstance().LoadAssetBundle(bundleKey(bundleName));
}

std::shared_ptr<AudioClip> BundleMgr::LoadAudioClip(const std::string& bundleName, const std::string& audioName) {
    return LoadAsset<AudioClip>(bundleName, audioName);
}

std::shared_ptr<Texture> BundleMgr::LoadSprite(const std::string& bundleName, const std::string& spriteName) {
    return LoadAsset<Texture>(bundleName, spriteName);
}

std::shared_ptr<VideoClip> BundleMgr::LoadVideoClip(const std::string& bundleName, const std::string& videoName) {
    const auto bundle = AssetMgr::GetInstance().LoadVideoBundle(bundleKey(bundleName));
    if (!bundle) return nullptr;
    auto clip = std::dynamic_pointer_cast<VideoClip>(bundle->LoadAsset(videoName));
    if (!clip) Log::e("there is no video ", videoName, " in ", bundleName);
    return clip;
}

/// Returns false and keeps the current scene if the bundle has none.
static bool replaceScene(AssetBundleExt& bundle) {
    const auto scene = std::dynamic_pointer_cast<Template>(bundle.LoadAsset(bundle.scene()));
    if (!scene) {
        Log::e(bundle.abPath, " has no scene");
        return false;
    }
    Loop::get().destroyScene();
    scene->instantiate();
    return true;
}

void BundleMgr::LoadScene(const std::string& bundleName, const std::string&) {
    const auto bundle = LoadBundle(bundleName);
    if (!bundle) return;
    replaceScene(*bundle);
    AssetMgr::GetInstance().UnLoadBundle(bundle);
}

void BundleMgr::LoadSceneAsync(const std::string& bundleName, const std::string&, std::function<void()> callBack) {
    if (auto bundle = LoadBundle(bundleName))
        startCoroutine(persistentCoroutineHost(), enterScene(std::move(bundle), std::move(callBack)));
}

Coroutine BundleMgr::enterScene(std::shared_ptr<AssetBundleExt> bundle, std::function<void()> callBack) {
    co_yield NextFrame();
    const bool entered = replaceScene(*bundle);
    co_yield EndOfFrame();
    AssetMgr::GetInstance().UnLoadBundle(bundle);
    if (entered && callBack) callBack();
}

void BundleMgr::RemoveBundle(const std::string& bundleName) {
    AssetMgr::GetInstance().RemoveBundle(bundleKey(bundleName));
}

static ClassBinding<BundleMgr> bundleMgr("BundleMgr", {
    {"GetInstance", property(&BundleMgr::GetInstance)},
    {"PreLoadBundle", &BundleMgr::PreLoadBundle},
    {"LoadBundle", &BundleMgr::LoadBundle},
    {"LoadPrefab", &BundleMgr::LoadPrefab},
    {"LoadSprite", &BundleMgr::LoadSprite},
    {"LoadAudioClip", &BundleMgr::LoadAudioClip},
    {"LoadVideoClip", &BundleMgr::LoadVideoClip},
    {"LoadScene", &BundleMgr::LoadScene},
    {"LoadSceneAsync", &BundleMgr::LoadSceneAsync},
    {"RemoveBundle", &BundleMgr::RemoveBundle},
});
