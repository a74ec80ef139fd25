#include "scenes/login_scene.h"

#include "flow/scene_mgr.h"
#include "lobby/guide_data_mgr.h"
#include "lobby/lobby_message_mgr.h"
#include "net/router.h"
#include "platform/class_binding.h"
#include "scenes/lobby_scene.h"
#include "scenes/lobby_world.h"

void LoginScene::onEnable(const Args& body) {
    SignInScene::onEnable(body);
    SceneMgr& scenes = SceneMgr::GetInstance();
    scenes.mInLoginOut = false;
    if (Router::GetInstance().HasSocket()) Router::GetInstance().CloseSocket();  // a script left the lobby without `ExitLobby`
    LobbyMessageMgr::DoDestroyInstance();
    Log::d("LoginScene 发送ClearGuide");
    raiseEvent(GameEvent::ClearGuide);
    GuideDataMgr::GetInstance().mCurLst.clear();
    if (auto* lobby = dynamic_cast<LobbyScene*>(scenes.GetScene(ESCENESTATE::LOBBY))) lobby->resetForNextPlayer();

    raiseEvent(GameEvent::CloseAllUI);
    const bool loads = loadLobbyWorld([] {
        raiseEvent(GameEvent::CloseLoadingUI);
        raiseEvent(GameEvent::OpenLoginUI, {1});
    });
    if (loads) raiseEvent(GameEvent::OpenLoadingUI);
}

/// Opens the lobby without loading: `onEnable` has loaded its world.
void LoginScene::EnterLobby() {
    raiseEvent(GameEvent::CloseLoadingUI);
    raiseEvent(GameEvent::OpenLobbyUI, {3});  // 3: from the login scene
    SceneMgr::GetInstance().SendMsg(ESceneEvent::EnterLobby);
}

static ClassBinding<LoginScene, SignInScene> loginScene("LoginScene", {});
