#include "assets/bundle_mgr.h"
#include "foundation/res_config.h"
#include "foundation/singleton.h"
#include "platform/class_binding.h"
#include "platform/ui/canvas.h"

/// Loads sprite atlases from their bundles on first use and keeps them by name.
class AtlasManager : public SingletonScriptBehaviour<AtlasManager> {
   public:
    std::shared_ptr<canvas::Sprite> GetSprite(const std::string& atlasName, const std::string& spriteName);
    OrderedMap<std::string, std::shared_ptr<SpriteAtlas>> mAtlasDict;
    /// Returns null if there is no such atlas. `logsErrors`: logs an error if its bundle cannot be loaded.
    std::shared_ptr<SpriteAtlas> load(const std::string& atlasName, bool logsErrors);

   protected:
    void onAwake() override;
};

void AtlasManager::onAwake() {
    SingletonScriptBehaviour::onAwake();
    ResConfig::CreateAtlasRes();
}

/// Lets templates use the sprites of all atlases.
[[maybe_unused]] static const bool isRequestSet = [] {
    SpriteAtlas::request = [](const std::string& atlas) { return AtlasManager::GetInstance().load(atlas, false); };
    return true;
}();

std::shared_ptr<SpriteAtlas> AtlasManager::load(const std::string& atlasName, bool logsErrors) {
    if (const auto known = mAtlasDict.find(atlasName); known != mAtlasDict.end()) return known->second;
    const auto row = ResConfig::sAtlasDict().find(atlasName);
    if (row == ResConfig::sAtlasDict().end()) return nullptr;
    auto atlas = BundleMgr::GetInstance().LoadAsset<SpriteAtlas>(row->second.bundleName, row->second.atlasName);
    if (atlas)
        mAtlasDict[atlasName] = atlas;
    else if (logsErrors)
        Log::e("图集没有获取到。。。。。 atlasName=", atlasName);
    return atlas;
}

std::shared_ptr<canvas::Sprite> AtlasManager::GetSprite(const std::string& atlasName, const std::string& spriteName) {
    const auto atlas = load(atlasName, true);
    return atlas ? atlas->GetSprite(spriteName) : nullptr;
}

static ClassBinding<AtlasManager, Component> atlasManager("AtlasManager", {
    {"GetInstance", property(&AtlasManager::GetInstance)},
    {"GetSprite", &AtlasManager::GetSprite},
    {"mAtlasDict", &AtlasManager::mAtlasDict},
});
