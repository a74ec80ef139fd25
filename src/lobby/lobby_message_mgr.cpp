#include "lobby/lobby_message_mgr.h"

#include "platform/class_table.h"

void LobbyMessageMgr::regNotifies() { mInitMgs = true; }
void LobbyMessageMgr::onEvent(ESceneEvent, const Args&) {}
void LobbyMessageMgr::OnDestory() { mInitMgs = false; }

static Define<LobbyMessageMgr> lobbyMessageMgr("LobbyMessageMgr", {
    {"GetInstance", getter(&LobbyMessageMgr::GetInstance)},
    {"onEvent", &LobbyMessageMgr::onEvent},
    {"onRefresh", &LobbyMessageMgr::onRefresh},
    {"regNotifies", &LobbyMessageMgr::regNotifies},
    {"mTime", &LobbyMessageMgr::mTime},
    {"mIsExitBattle", &LobbyMessageMgr::mIsExitBattle},
});
