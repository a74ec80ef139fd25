/*
 * Signs in with a fixed account if no connection has been made after a short wait, and then
 * answers each request for a nickname with the next name in a series.
 */
#include "startup/lone_player.h"

#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"
#include "net/router.h"

static constexpr const char* Account = "wanderer";

LonePlayer::LonePlayer() {
    for (const GameEvent asks : {GameEvent::NickNameOpen, GameEvent::NickNameFail})
        NotifyMgr::GetInstance().OnMsg(asks, [this](const Args&) { nameHimself(); }, this);
}
LonePlayer::~LonePlayer() {
    // The manager may already be gone at shutdown, and must not be created again just to
    // unsubscribe.
    NotifyMgr* const events = NotifyMgr::TryGetInstance();
    if (!events) return;
    for (const GameEvent asks : {GameEvent::NickNameOpen, GameEvent::NickNameFail}) events->UnMsg(asks, this);
}

void LonePlayer::step() {
    constexpr int Patience = 30;  // frames
    // Equality makes this a single check, at the 30th call.
    if (++mFrames != Patience || Router::GetInstance().HasSocket()) return;
    mTries = 1;
    SceneMgr::GetInstance().SendMsg(ESceneEvent::EnsureLogin1, {Account});
}

/// Names are taken, too.
void LonePlayer::nameHimself() {
    constexpr int Most = 9;
    if (mTries == 0 || mTries > Most) return;  // a script signed in, and knows what to say
    // Gives "Wanderer", then "Wanderer 2" up to "Wanderer 9".
    const std::string name = mTries == 1 ? "Wanderer" : "Wanderer " + std::to_string(mTries);
    ++mTries;
    SceneMgr::GetInstance().SendMsg(ESceneEvent::CreateName, {name});
}
