/*
 * Keeps one scene current and moves between scenes. `InitData` gets the scenes and the network
 * handlers from the callbacks and then enters the load state, so the callbacks have to be set
 * before it runs. `SendMsg` turns four events into a `SwitchScene` and hands the others to the
 * current scene, then to the callback. The bindings at the end offer the same calls and the public
 * state to scripts.
 */
#include "flow/scene_mgr.h"

#include "platform/class_binding.h"

// A local static is created at the first call, so static initialisers in other source files can
// set the callbacks whatever order they run in.
SceneMgr::Callbacks& SceneMgr::callbacks() {
    static Callbacks instance;
    return instance;
}

void SceneMgr::InitData() {
    if (mCurState == ESCENESTATE::LOAD) return;  // the start is under way; scripts may restart from any other scene
    // On a restart this replaces the map, but `mCurScene` shares ownership of the old scene and
    // keeps it alive until `SwitchScene` has called its `onDisable`.
    if (callbacks().makeScenes) mSceneLst = callbacks().makeScenes();
    if (callbacks().regNetNotifys) callbacks().regNetNotifys(*this);
    SwitchScene(ESCENESTATE::LOAD);
}

SceneBase* SceneMgr::GetScene(ESCENESTATE state) const {
    const auto found = mSceneLst.find(state);
    return found == mSceneLst.end() ? nullptr : found->second.get();
}

/// Checks the state and the arguments before the current scene is left, so that the player never ends up without a scene.
void SceneMgr::SwitchScene(ESCENESTATE state, const Args& body) {
    // A request for the current state ends here, so its `body` is neither checked nor delivered.
    if (state == mCurState) return;
    const auto next = mSceneLst.find(state);
    if (next == mSceneLst.end()) return Log::e("there is no scene for the state ", enumText(state));
    next->second->validateArguments(body);
    if (mCurScene) mCurScene->onDisable();
    // State and scene are set before `onEnable`, so an event sent from there already reaches the
    // new scene.
    mCurState = state;
    mCurScene = next->second;
    mCurScene->onEnable(body);
}

void SceneMgr::SendMsg(ESceneEvent id, const Args& body) {
    // Only `EnterBattle` passes `body` on; the other three cases drop it. `EnterLoad` has no case
    // and goes to the current scene like an ordinary event.
    switch (id) {
        case ESceneEvent::EnterLobby: return SwitchScene(ESCENESTATE::LOBBY);
        case ESceneEvent::EnterBattle: return SwitchScene(ESCENESTATE::BATTLE, body);
        case ESceneEvent::EnterLogin: return SwitchScene(ESCENESTATE::LOGIN);
        case ESceneEvent::EnterMatch: return SwitchScene(ESCENESTATE::MATCH);
        default: break;
    }
    if (mCurScene) mCurScene->onEvent(id, body);
    // Runs even without a current scene. If the scene switched while it handled the event, the
    // callback gets the event after the switch.
    if (callbacks().onEvent) callbacks().onEvent(id, body);
}

void SceneMgr::RefreshScene() {
    if (mCurScene) mCurScene->onRefresh();
    if (callbacks().onRefresh) callbacks().onRefresh();
    NotifyMgr::GetInstance().SendMsg(GameEvent::RefreshScene);
}

// `#name` makes a string of the name, so an entry becomes `{"EnterLobby", 2}`.
static EnumBinding<ESceneEvent> sceneEvents("ESceneEvent", {
#define X(name, value) {#name, value},
    SCENE_EVENTS(X)
#undef X
});
static EnumBinding<ESCENESTATE> sceneStates(
    "ESCENESTATE", {{"NONE", 0}, {"LOAD", 1}, {"LOBBY", 2}, {"BATTLE", 3}, {"LOGIN", 4}, {"MATCH", 5}});
static ClassBinding<SceneMgr> sceneMgr("SceneMgr", {
    {"GetInstance", property(&SceneMgr::GetInstance)},
    {"InitData", &SceneMgr::InitData},
    {"GetScene", &SceneMgr::GetScene},
    {"SwitchScene", method([](SceneMgr& self, ESCENESTATE state, std::optional<Args> body) {
         // Default arguments do not carry over to a bound function, so a script that leaves out
         // `body` gets the empty `Args` from here.
         self.SwitchScene(state, body.value_or(Args()));
     })},
    {"RefreshScene", &SceneMgr::RefreshScene},
    {"SendMsg", method([](SceneMgr& self, ESceneEvent id, std::optional<Args> body) {
         self.SendMsg(id, body.value_or(Args()));
     })},
    {"mCurState", &SceneMgr::mCurState},
    {"mCurScene", &SceneMgr::mCurScene},
    {"mInLoginOut", &SceneMgr::mInLoginOut},
    {"mDeleteCancel", &SceneMgr::mDeleteCancel},
});
