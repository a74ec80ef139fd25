#pragma once
#include <map>
#include <memory>

#include "flow/scene_base.h"
#include "foundation/singleton.h"

/// The state machine of the scenes. `SendMsg` is the only way to request something of a scene: it changes the scene or
/// passes the event to the current one. The module `scenes` provides the scenes.
class SceneMgr : public SingletonBase<SceneMgr> {
   public:
    void InitData();  ///< creates the scenes and enters the load scene
    SceneBase* GetScene(ESCENESTATE state) const;  ///< null if the state has no scene
    /// Leaves the current scene and enters another. Throws and changes nothing if the new scene cannot use `body`.
    void SwitchScene(ESCENESTATE state, const Args& body = {});
    /// Sends unanswered requests again. Runs after each sign-in, also the automatic one of a reconnection.
    void RefreshScene();
    void SendMsg(ESceneEvent id, const Args& body = {});

    ESCENESTATE mCurState = ESCENESTATE::NONE;
    std::shared_ptr<SceneBase> mCurScene;
    bool mInLoginOut = false;    ///< the server ended the session
    bool mDeleteCancel = false;  ///< the server cancelled the deletion of the account

    /// Set by the module `scenes`, which this one must not include.
    struct Callbacks {
        std::function<std::map<ESCENESTATE, std::shared_ptr<SceneBase>>()> makeScenes;
        std::function<void(SceneMgr&)> regNetNotifys;           ///< adds the message handlers that work in every scene
        std::function<void(ESceneEvent, const Args&)> onEvent;  ///< called after the current scene, in every state
        std::function<void()> onRefresh;                        ///< called after `onRefresh` of the current scene
    };
    static Callbacks& callbacks();

   private:
    std::map<ESCENESTATE, std::shared_ptr<SceneBase>> mSceneLst;
};
