#pragma once
#include "foundation/singleton.h"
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
