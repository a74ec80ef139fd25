#pragma once
#include <map>
#include <memory>

#include "flow/scene_base.h"
#include "foundation/singleton.h"

/// Which scene is current, and the one way to ask something of it. The room `scenes` brings the scenes.
class SceneMgr : public SingletonBase<SceneMgr> {
   public:
    void InitData();  ///< makes the scenes and enters the load scene
    SceneBase* GetScene(ESCENESTATE state) const;
    void SwitchScene(ESCENESTATE state, const Args& body = {});
    void RefreshScene();
    void SendMsg(ESceneEvent id, const Args& body = {});

    ESCENESTATE mCurState = ESCENESTATE::NONE;
    std::shared_ptr<SceneBase> mCurScene;
    bool mInLoginOut = false;    ///< the server ended the session
    bool mDeleteCancel = false;  ///< the server cancelled the deletion of the account

    /// What the rooms below provide: the scenes, and the last receiver of every event.
    struct Callbacks {
        std::function<std::map<ESCENESTATE, std::shared_ptr<SceneBase>>()> makeScenes;
        std::function<void(SceneMgr&)> regNetNotifys;
        std::function<void(ESceneEvent, const Args&)> onEvent;
        std::function<void()> onRefresh;
    };
    static Callbacks& callbacks();

   private:
    std::map<ESCENESTATE, std::shared_ptr<SceneBase>> mSceneLst;
};
