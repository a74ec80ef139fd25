/*
 * Restores the session after a lost connection and sends the guide events of scenes to the server.
 * A new connection leads to `OnSocketConnect`, which signs in again; the reply reaches `S2CLogin`,
 * which stores the new values and requests data. `mWaitsForLists` remembers across connections
 * whether the lists were still on their way. During the loading and login scenes this class stays
 * passive, as those handle the sign-in themselves. `regNotifies` has to run before any of this can
 * happen.
 */
#include "lobby/lobby_message_mgr.h"

#include "config/language_utils.h"
#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"
#include "foundation/res_config.h"
#include "lobby/player_data_mgr.h"
#include "net/message.pb.h"
#include "net/net_utils.h"
#include "net/protobuf_extention.h"
#include "net/request.h"
#include "net/router.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"

void LobbyMessageMgr::SendLogin(const std::string& code) {
    msg::cLogin login;
    login.set_code(code);
    login.set_pkg(device().packageId);
    login.set_platform(device().platform);
    login.set_channel(AppConfig::Channel);
    login.set_deviceid(device().id);
    login.set_devicemodel(device().model);
    login.set_ip(NetUtils::GetIP());
    login.set_language(LanguageUtils::GetLanguageType());
    // Despite its name, `Deserialize` is used here to turn the message into what is sent.
    Router::GetInstance().SendMsg(messageID::Clogin, ProtobufExtention::Deserialize(login));
}

void LobbyMessageMgr::regNotifies() {
    // Sets the flag and tests its old value in one step, so a second call does not register the
    // handlers twice.
    if (std::exchange(mInitMgs, true)) return;
    Router::GetInstance().OnMsg(messageID::Slogin, [this](const std::string& body) { S2CLogin(body); }, this);
    // The reply to the last request of `requestLists`.
    Router::GetInstance().OnMsg(messageID::SsuitRaffle, [this](const std::string&) { mWaitsForLists = false; }, this);
    NotifyMgr::GetInstance().OnMsg(GameEvent::NetConnect, [this](const Args&) { OnSocketConnect(); }, this);
}

/// `CsuitRaffle` stays the last request: its reply tells this class and the sign-in screen that all lists have arrived.
void LobbyMessageMgr::requestLists() {
    using enum messageID;
    // Stays true if the connection breaks before the last reply, which makes the next sign-in
    // request all lists again.
    mWaitsForLists = true;
    for (const messageID list : {Cplayer, CguideList, CroleList, CbagList, CdungeonList, CnpcList, CalchemyInfo, CfarmInfo,
                                 CtaskInfo, CshopInfo, CraffleInfo, CsevenInfo, CmailList, CmissionInfo, CsignInfo,
                                 CrelicInfo, CdrugHoleInfo, CstoreInfo, CsuitRaffle})
        Router::GetInstance().SendMsg(list);
}

/// Returns whether the current scene sends the sign-in itself and handles the reply.
static bool isSigningIn() {
    const ESCENESTATE state = SceneMgr::GetInstance().mCurState;
    return state == ESCENESTATE::LOAD || state == ESCENESTATE::LOGIN;
}

void LobbyMessageMgr::OnSocketConnect() {
    Log::d("OnSocketConnect");
    // A connection made during a logout must not sign the player in again.
    if (SceneMgr::GetInstance().mInLoginOut || isSigningIn()) return;
    const std::string stored = protectedSettings().text("playerName") + "@" + protectedSettings().text("playerKey");
    Log::d("reconnected: signing in again");
    // The code of this session takes precedence; the stored name and key, joined by `@`, serve
    // only if there is none.
    SendLogin(mLoginCode.empty() ? stored : mLoginCode);
}

/// Handles the reply to a sign-in after a reconnection. If the server refused it, the data stays unchanged.
void LobbyMessageMgr::S2CLogin(const std::string& body) {
    // This handler also receives replies to sign-ins that the login scene has sent, and leaves
    // them to it.
    if (isSigningIn()) return;
    const auto reply = parseMessage<msg::sLogin>(body);
    if (reply->result() != 0) {
        Log::d("the server refuses the sign-in after the reconnection, result=", reply->result());
        return NotifyMgr::GetInstance().SendMsg(GameEvent::LoginPassFail);
    }
    mTime = reply->time();
    PlayerDataMgr& player = PlayerDataMgr::GetInstance();
    player.mUid = reply->playerid();
    // If the lists had arrived before the interruption, refreshing the player's data is enough.
    if (mWaitsForLists)
        requestLists();
    else
        Router::GetInstance().SendMsg(messageID::Cplayer);
    if (player.mLimitTime < 0) return;  // the player signed in without a limit, and a reconnection sets none
    // Has to be read before the next line overwrites the limit. The event marks the change from
    // some time left to none: going from 300 to 0 sends it, while 0 to 0 does not.
    const bool couldPlay = player.mLimitTime > 0;
    player.mLimitTime = static_cast<float>(reply->playtime());
    if (couldPlay && reply->playtime() == 0) NotifyMgr::GetInstance().SendMsg(GameEvent::PlayTimeLimit);
}

// Events other than these two are ignored. A step needs the guide's id and the step, a finished
// guide only its id.
void LobbyMessageMgr::onEvent(ESceneEvent id, const Args& body) {
    if (id == ESceneEvent::GuideStep) sendRequest(messageID::CguideStep, {"id", "step"}, body);
    if (id == ESceneEvent::GuideFinish)
        Log::d("C2SGuideFinish data=", sendRequest(messageID::CguideFinish, {"id"}, body));
}

static ClassBinding<LobbyMessageMgr> lobbyMessageMgr("LobbyMessageMgr", {
    {"GetInstance", property(&LobbyMessageMgr::GetInstance)},
    {"onEvent", &LobbyMessageMgr::onEvent},
    {"onRefresh", &LobbyMessageMgr::onRefresh},
    {"regNotifies", &LobbyMessageMgr::regNotifies},
    {"mTime", &LobbyMessageMgr::mTime},
    {"mIsExitBattle", &LobbyMessageMgr::mIsExitBattle},
});
