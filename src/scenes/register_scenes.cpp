#include "flow/scene_mgr.h"
#include "lobby/lobby_message_mgr.h"
#include "net/router.h"
#include "scenes/battle_report.h"
#include "scenes/battle_scene.h"
#include "scenes/lobby_scene.h"
#include "scenes/load_scene.h"
#include "scenes/login_scene.h"
#include "scenes/reply_handlers.h"

/// Provides `SceneMgr`, which must not include this module, with the scenes and the handlers for server messages.
static const bool isRegistered = [] {
    SceneMgr::callbacks() = {
        .makeScenes = [] {
            return std::map<ESCENESTATE, std::shared_ptr<SceneBase>>{
                {ESCENESTATE::LOAD, makeRecord<LoadScene>()},
                {ESCENESTATE::LOGIN, makeRecord<LoginScene>()},
                {ESCENESTATE::LOBBY, makeRecord<LobbyScene>()},
                {ESCENESTATE::BATTLE, makeRecord<BattleScene>()},
            };
        },
        .regNetNotifys = [](SceneMgr& scenes) {
            for (const ReplyHandler& reply : globalReplyHandlers()) Router::GetInstance().OnMsg(reply.id, reply.handler, &scenes);
        },
        .onEvent = [](ESceneEvent id, const Args& body) { LobbyMessageMgr::GetInstance().onEvent(id, body); },
        .onRefresh = [] {
            LobbyMessageMgr::GetInstance().onRefresh();
            if (SceneMgr::GetInstance().mCurState != ESCENESTATE::BATTLE) sendStoredBattleReport();  // a battle repeats its own
        },
    };
    return true;
}();
