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

/// Returns null if the bundle cannot be loaded or has no scene.
static std::shared_ptr<Template> loadSceneOf(const std::shared_ptr<AssetBundleExt>& bundle) {
    return bundle ? std::dynamic_pointer_cast<Template>(bundle->LoadAsset(bundle->scene())) : nullptr;
}

/// Replaces the current scene and releases the bundle of the new one.
static void enterScene(const std::shared_ptr<AssetBundleExt>& bundle, const Template& scene) {
    Loop::get().destroyScene();
    scene.instantiate();
    AssetMgr::GetInstance().UnLoadBundle(bundle);
}

void BundleMgr::LoadScene(const std::string& bundleName, const std::string&) {
    const auto bundle = LoadBundle(bundleName);
    const auto scene = loadSceneOf(bundle);
    if (!scene) return Log::e("there is no scene in ", bundleName);
    enterScene(bundle, *scene);
}

static Coroutine enterSceneInNextFrame(std::shared_ptr<AssetBundleExt> bundle, std::shared_ptr<Template> scene,
                                       std::function<void()> callBack) {
    co_yield NextFrame();
    enterScene(bundle, *scene);
    co_yield EndOfFrame();
    if (callBack) callBack();
}

bool BundleMgr::LoadSceneAsync(const std::string& bundleName, const std::string&, std::function<void()> callBack) {
    const auto bundle = LoadBundle(bundleName);
    const auto scene = loadSceneOf(bundle);
    if (scene) startCoroutine(persistentCoroutineHost(), enterSceneInNextFrame(bundle, scene, std::move(callBack)));
    return scene != nullptr;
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
