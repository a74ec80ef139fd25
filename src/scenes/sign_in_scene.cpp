#include "scenes/sign_in_scene.h"

#include "flow/loading_helper.h"
#include "flow/scene_mgr.h"
#include "foundation/build_settings.h"
#include "lobby/clear_data.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/player_data_mgr.h"
#include "net/message.pb.h"
#include "net/protobuf_extention.h"
#include "net/request.h"
#include "net/router.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"
#include "platform/text.h"
#include "services/sign_in_services.h"

SignInScene::SignInScene()
    : mServerUrl(BuildSettings::get().text("gameUrl")),
      mServerIp(BuildSettings::get().text("gameHost")),
      mServerPort(BuildSettings::get().text("gamePort")) {}

void SignInScene::onEnable(const Args& body) {
    mInCreateSocket = false;
    MenuScene::onEnable(body);
}

void SignInScene::regNotifies() {
    MenuScene::regNotifies();
    regNotify(GameEvent::NetConnect, [this](const Args& args) { HandleNetConnected(args); });
    regNetNotify(messageID::Slogin, [this](const std::string& body) { S2CLoginMsg(body); });
    regNetNotify(messageID::Sregedit, [this](const std::string& body) { S2CRegedit(body); });
    regNetNotify(messageID::ScreateName, [this](const std::string& body) { S2CNickName(body); });
}

void SignInScene::onEvent(ESceneEvent id, const Args& body) {
    const Args url{1, mServerUrl}, host{0, mServerIp, mServerPort};  // addresses for `Router::CreateSocket`
    switch (id) {
        case ESceneEvent::EnterUrl: mServerUrl = textArgument(body, 0); break;
        case ESceneEvent::EnterIp: {
            const std::string port = textArgument(body, 1);
            mServerIp = textArgument(body, 0);
            mServerPort = port;
            break;
        }
        case ESceneEvent::EnsureLogin:
            if (signIn(textArgument(body, 0), url)) mHaveRegedit = true;
            break;
        case ESceneEvent::EnsureLogin1: signIn(textArgument(body, 0), host); break;
        case ESceneEvent::LoginGoogleRequest:
        case ESceneEvent::LoginFacebookRequest: signInWithExternalAccount(textArgument(body, 0)); break;
        case ESceneEvent::LoginGoogle:
            if (protectedSettings().has("userId")) return signInWithExternalAccount(protectedSettings().text("userId"));
            Log::d("begin google Login");
            Google::GoogleLoginMgr::GetInstance().SignIn();
            break;
        case ESceneEvent::LoginFacebook:
            Log::d("begin Login FaceBook");
            Facebook::FacebookLoginMgr::GetInstance().InitializeFacebook();
            break;
        case ESceneEvent::EnterRegedit: sendRequest(messageID::Cregedit, {"name", "idNum"}, body); break;
        case ESceneEvent::CreateName: C2SCreateName(body); break;
        case ESceneEvent::OpenLobbyScene: EnterLobby(); break;
        case ESceneEvent::EnterDungeon: C2SCDungeonStart(body); break;
        default: break;
    }
}

bool SignInScene::signIn(const std::string& code, const Args& server) {
    bool isFirst = !std::exchange(mInCreateSocket, true);  // also if a script has opened the connection
    if (!Router::GetInstance().HasSocket()) {
        isFirst = true;
        Router::GetInstance().CloseSocket();  // a session that has given up reconnecting keeps its old address
        Router::GetInstance().CreateSocket(SocketType::TCP, server);
        SceneMgr::GetInstance().mInLoginOut = false;
    }
    mLoginCode = code;
    if (Router::GetInstance().IsOpen()) {  // otherwise `HandleNetConnected` sends it
        LobbyMessageMgr::SendLogin(code);
        Log::d("mConnected=", true);
    }
    return isFirst;
}

/// Signs in with a user id that an external service has confirmed.
void SignInScene::signInWithExternalAccount(const std::string& userId) {
    saveExternalAccount(userId);
    signIn(userId + "@" + userId, {0, mServerIp, mServerPort});
}

void SignInScene::HandleNetConnected(const Args&) {
    Log::d("网络 重新登录。。。。。");
    LobbyMessageMgr::SendLogin(mLoginCode);
}

void SignInScene::S2CLoginMsg(const std::string& body) {
    const auto reply = parseMessage<msg::sLogin>(body);
    Log::d("HandleLoginMsg=", reply);
    mIsNewPlayer = false;
    if (reply->result() != 0) {
        Log::d("the server refuses the sign-in, result=", reply->result());
        return raiseEvent(GameEvent::LoginPassFail);
    }
    clearPreviousData(reply->playerid());
    LobbyMessageMgr::GetInstance().mTime = reply->time();
    LobbyMessageMgr::GetInstance().mLoginCode = mLoginCode;
    PlayerDataMgr::GetInstance().mUid = reply->playerid();
    const bool isNew = reply->isnew() == 0;  // 0: the player has no nickname yet
    if (mHaveRegedit && reply->regeditstate() == 0) {  // 0: not registered yet
        mIsNewPlayer = isNew;
        raiseEvent(GameEvent::OpenRegedit);
    } else if (mHaveRegedit && reply->playtime() == 0) {
        raiseEvent(GameEvent::PlayTimeLimit);
    } else {
        if (mHaveRegedit) limitPlayTime(reply->playtime());
        finishSignIn(isNew);
    }
    if (reply->istoday() != 0) reportMilestone("LoginbyActiveUser", "Login\u00A0by\u00A0Active\u00A0User");
    LobbyMessageMgr::GetInstance().regNotifies();
}

/// Clears the previous session's data before the server sends the lists, because many of them only add entries. Clears
/// the account's data too when a different player signs in.
void SignInScene::clearPreviousData(int64_t player) {
    static int64_t lastPlayer = 0;
    const int64_t before = std::exchange(lastPlayer, player);
    const bool hasSessionData = PlayerDataMgr::GetInstance().mUid != 0;  // the last session ended without `ExitLobby`
    if (hasSessionData) clearSessionData();
    if (before != 0 && before != player) clearAccountData();
}

void SignInScene::limitPlayTime(int32_t seconds) {
    PlayerDataMgr::GetInstance().mLimitTime = static_cast<float>(seconds);
    SceneObject& global = *Global::GlobalObj();
    if (seconds > 0 && !global.get<PlayerDataScript>()) global.add<PlayerDataScript>();
}

void SignInScene::finishSignIn(bool isNewPlayer) {
    if (isNewPlayer)
        raiseEvent(GameEvent::NickNameOpen);
    else
        SendPlayerMsgs();
}

void SignInScene::SendPlayerMsgs() {
    reportMilestone("Login", "Login");
    LobbyMessageMgr::GetInstance().requestLists();
    raiseEvent(GameEvent::RequestPlayerMsg);
    LoadingHelper::GetInstance().BeginLoading(1000);
}

void SignInScene::S2CRegedit(const std::string& body) {
    const auto reply = parseMessage<msg::sRegedit>(body);
    if (reply->result() == msg::fail) return raiseEvent(GameEvent::RegeditFail);
    if (reply->playtime() == 0) return raiseEvent(GameEvent::PlayTimeLimit);
    limitPlayTime(reply->playtime());
    finishSignIn(mIsNewPlayer);
}

void SignInScene::S2CNickName(const std::string& body) {
    const auto reply = parseMessage<msg::sCreateName>(body);
    if (reply->result() != msg::ok) return raiseEvent(GameEvent::NickNameFail, {toValidUtf8(reply->nickname())});
    SendPlayerMsgs();
}

static ClassBinding<SignInScene, SceneBase> signInScene("SignInScene", {
    {"HandleNetConnected", &SignInScene::HandleNetConnected},
    {"S2CLoginMsg", &SignInScene::S2CLoginMsg},
});
