#pragma once
#include "flow/scene_base.h"

namespace msg {
class cDungeonEnd;
class sDungeonStart;
}

/// The battle scene. Starts a battle, reports its result to the server and returns to the lobby. Unanswered
/// requests are sent again after a reconnection.
class BattleScene : public SceneBase {
   public:
    void validateArguments(const Args& body) const override;
    void onEnable(const Args& body) override;
    void onDisable() override;
    void onEvent(ESceneEvent id, const Args& body) override;
    void onRefresh() override;

   protected:
    void regNotifies() override;

   private:
    void C2SEndDungeon();
    void sendReport() const;
    void C2SRevive(int32_t type);
    void C2SReRoll();
    void S2CEndDungeon(const std::string& body);
    void S2CRevive(const std::string& body);
    void S2CReRoll(const std::string& body);
    void ExitBattle();
    void tearDown();

    int32_t mMapId = 0, mReviveType = 1;
    std::shared_ptr<msg::sDungeonStart> mDungeonData;
    std::shared_ptr<msg::cDungeonEnd> mDungeonEndData;
    bool mSendRevive = false, mSendDungeon = false, mSendReRoll = false;  // unanswered requests
    bool mHasEnded = false;
};
