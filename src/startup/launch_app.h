#pragma once
#include "platform/ui/ui_panel.h"
#include "platform/scene/object.h"

/// The first component of the first scene. Initialises the program, enters the load scene, and keeps the launch screen
/// until the scripts have opened a screen.
class LaunchApp : public Component {
   public:
    static Ref<LaunchApp> sInstance;

    static void Destroy();         ///< removes the launch panel, when tables, texts and scripts are loaded
    static void ShowMainCamera();  ///< removes the rest of the launch screen, when the first scene of the scripts is visible
    void DestroyLauchUI();
    void DestoryLauch();

    Ref<UIPanel> mUIPannel;        ///< the panel of `LaunchView`
    Ref<SceneObject> mLauchObj;    ///< parent of the launch screen's objects, such as its camera

    void onAwake() override { sInstance = this; }
    void onStart() override;
    void onDestroy() override { sInstance = nullptr; }
    bool failed() const { return mFailed; }  ///< whether an error has ended the start

   private:
    bool mFailed = false;
};
