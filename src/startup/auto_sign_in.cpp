#include "startup/auto_sign_in.h"

#include <cstdio>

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

void printStatusOnEvents() {
    constexpr std::pair<GameEvent, const char*> Steps[] = {
        {GameEvent::HotUpdateLocalOver, "checking for updates"},
        {GameEvent::HotUpdateOver, "up to date"},
        {GameEvent::RequestPlayerMsg, "signed in"},
        {GameEvent::LoginPassFail, "sign-in refused by the server"},
        {GameEvent::NetClosed, "cannot reach the game server"},
        {GameEvent::OpenLobbyUI, "lobby opened"},
        {GameEvent::OpenBattleUI, "battle started"},
        {GameEvent::OpenBattleResultUI, "battle finished"},
    };
    const Value receiver("status");  // any value: nothing removes these listeners
    for (const auto& [event, step] : Steps)
        NotifyMgr::GetInstance().OnMsg(event, [step](const Args&) {
            std::puts(step);
            std::fflush(stdout);
        }, receiver);
}
