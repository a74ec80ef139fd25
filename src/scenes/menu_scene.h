#pragma once
#include "flow/scene_base.h"

/// Base of all scenes other than the battle. Each of them can start a dungeon.
class MenuScene : public SceneBase {
   protected:
    void regNotifies() override;
    void C2SCDungeonStart(const Args& body);
    std::string C2SCreateName(const Args& body);  ///< returns the body of the sent message

   private:
    void S2CDungeonStart(const std::string& body);
    std::optional<int32_t> mMapId;  // of the latest request, because the reply does not contain it
    int mWaitingStarts = 0;         // number of unanswered requests
};
