#include "scenes/lobby_scene.h"

#include "assets/audio_manager.h"
#include "flow/scene_mgr.h"
#include "lobby/clear_data.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/player_data_mgr.h"
#include "net/protobuf_extention.h"
#include "net/request.h"
#include "net/router.h"
#include "platform/class_binding.h"
#include "platform/message.h"
#include "scenes/lobby_requests.h"
#include "scenes/reply_handlers.h"

static constexpr int32_t LobbyMusicId = 1;

void LobbyScene::onEnable(const Args& body) {
    setPending(messageID::CcreateName, {});
    setPending(messageID::CpowerBuy, {});
    MenuScene::onEnable(body);
    if (!std::exchange(mInitMsg, true)) LobbyMessageMgr::GetInstance().regNotifies();
    SceneMgr& scenes = SceneMgr::GetInstance();
    if (scenes.mInLoginOut) {  // the server ended the session during another scene
        Router::GetInstance().CloseSocket();
        return raiseEvent(GameEvent::OpenErrorView, {1});  // 1: the session has ended
    }
    if (std::exchange(scenes.mDeleteCancel, false)) raiseEvent(GameEvent::OpenErrorView, {14});  // 14: the account is kept
    AudioManager::GetInstance().PlayBGM(LobbyMusicId);
}

void LobbyScene::regNotifies() {
    MenuScene::regNotifies();
    for (const ReplyHandler& reply : lobbyReplyHandlers())
        regNetNotify(reply.id, [this, &reply](const std::string& body) {
            setPending(requestOf(reply.id), {});
            reply.handler(body);
        });
}

void LobbyScene::setPending(messageID id, std::optional<std::string> body) {
    for (Pending& pending : mPending)
        if (pending.id == id) pending.body = std::move(body);
}

void LobbyScene::onEvent(ESceneEvent id, const Args& body) {
    if (id == ESceneEvent::ExitLobby) return ExitLobby();
    if (id == ESceneEvent::EnterDungeon) return C2SCDungeonStart(body);
    if (id == ESceneEvent::CreateName) return setPending(messageID::CcreateName, C2SCreateName(body));
    if (id == ESceneEvent::NickName) {
        PlayerDataMgr::GetInstance().mName = arg<std::string>(body, 0);
        return;
    }
    const LobbyRequest* row = lobbyRequestFor(id);
    if (!row) return;
    const auto request = sendRequest(row->id, row->fields, body);
    if (row->logPrefix) Log::d(row->logPrefix, row->fields.empty() ? "" : toText(*request));
    setPending(row->id, ProtobufExtention::Deserialize(*request));
}

void LobbyScene::onRefresh() {
    for (const Pending& pending : mPending)
        if (pending.body) Router::GetInstance().SendMsg(pending.id, *pending.body);
}

void LobbyScene::ExitLobby() {
    Router::GetInstance().CloseSocket();
    clearSessionData();
    raiseEvent(GameEvent::ExitLobby);
    SceneMgr::GetInstance().SendMsg(ESceneEvent::EnterLogin);
}

/// Resets the state of the player who signed out. An unanswered request for missed sign-in rewards must not be sent
/// again for the next player.
void LobbyScene::resetForNextPlayer() {
    mInitMsg = false;
    setPending(messageID::CsignReGet, {});
}

static ClassBinding<LobbyScene, SceneBase> lobbyScene("LobbyScene", {
    {"InitScene", &LobbyScene::InitScene},
    {"mInitMsg", &LobbyScene::mInitMsg},
    {"GetReplyName", &replyNameFor},
});
