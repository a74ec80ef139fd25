#pragma once
#include "foundation/singleton.h"

/// The camera that shows the world, through all scenes.
class CameraMgr : public SingletonScriptBehaviour<CameraMgr> {
   public:
    Ref<SceneObject> mMainCameraObj;
    Ref<Component> mController;  ///< moves it after the hero
    void ShowMainCamera();

   protected:
    void onAwake() override;
};
