#pragma once
#include "foundation/singleton.h"
#include "platform/ui/canvas.h"

/// Sprite atlases by name, loaded once from their bundles.
class AtlasManager : public SingletonScriptBehaviour<AtlasManager> {
   public:
    std::shared_ptr<canvas::Sprite> GetSprite(const std::string& atlasName, const std::string& spriteName);
    OrderedMap<std::string, std::shared_ptr<SpriteAtlas>> mAtlasDict;
    /// Null without such an atlas; `logs` says so.
    std::shared_ptr<SpriteAtlas> load(const std::string& atlasName, bool logsErrors);

   protected:
    void onAwake() override;
};
