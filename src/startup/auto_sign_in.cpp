#include "startup/auto_sign_in.h"

#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"
#include "net/router.h"

static constexpr const char* Account = "wanderer";

AutoSignIn::AutoSignIn() {
    for (const GameEvent event : {GameEvent::NickNameOpen, GameEvent::NickNameFail})
        NotifyMgr::GetInstance().OnMsg(event, [this](const Args&) { sendNickname(); }, this);
}

void AutoSignIn::update() {
    constexpr int DelayFrames = 30;
    if (++mFrames != DelayFrames || Router::GetInstance().HasSocket()) return;
    mNicknameAttempts = 1;
    SceneMgr::GetInstance().SendMsg(ESceneEvent::EnsureLogin1, {Account});
}

/// Sends a nickname. Each time the server refuses one, the next has a higher number.
void AutoSignIn::sendNickname() {
    constexpr int MaxNicknameAttempts = 9;
    if (mNicknameAttempts == 0 || mNicknameAttempts > MaxNicknameAttempts) return;  // the script that signed in has to send it
    const std::string name = mNicknameAttempts == 1 ? "Wanderer" : "Wanderer " + std::to_string(mNicknameAttempts);
    ++mNicknameAttempts;
    SceneMgr::GetInstance().SendMsg(ESceneEvent::CreateName, {name});
}
