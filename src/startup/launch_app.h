#pragma once
#include "platform/ui/ui_panel.h"
#include "platform/scene/object.h"

/// The first component of the first scene: brings the program from nothing to the running load scene, and holds the
/// launch screen until the scripts have one of their own.
class LaunchApp : public Component {
   public:
    static Ref<LaunchApp> sInstance;

    static void Destroy();         ///< takes the launch panel away: tables, texts and scripts are ready
    static void ShowMainCamera();  ///< takes the rest away: the scripts' first scene can be seen
    void DestroyLauchUI();
    void DestoryLauch();

    Ref<UIPanel> mUIPannel;        ///< where the launch view draws
    Ref<SceneObject> mLauchObj;    ///< the launch screen's own things, its camera among them

    void onAwake() override { sInstance = this; }
    void onStart() override;
    void onDestroy() override { sInstance = nullptr; }
    bool failed() const { return mFailed; }  ///< nothing will come of this start

   private:
    bool mFailed = false;
};
