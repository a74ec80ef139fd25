#pragma once
#include "flow/scene_base.h"

/// What all scenes outside of a battle share: from each of them a dungeon can be started.
class MenuScene : public SceneBase {
   protected:
    void regNotifies() override;
    void C2SCDungeonStart(const Args& body);
    std::string C2SCreateName(const Args& body);  ///< returns what was sent
    static void raiseEvent(GameEvent event, const Args& args = {}) { NotifyMgr::GetInstance().SendMsg(event, args); }

   private:
    void S2CDungeonStart(const std::string& body);
    std::optional<int32_t> mMapId;  // asked for last; the reply does not name it
};
