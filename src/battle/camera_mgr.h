#pragma once
#include "foundation/singleton.h"

class LogicHero;

/// Looks at the hero from above and behind, and follows him for a moment longer than he walks.
class CameraController : public Component {
   public:
    Curve mCurve;  ///< which part of the way to him it goes, by the frame's time times 5
    void SetCameraPos(Vec3 pos);         ///< before there is a hero
    void BindMajor(const LogicHero& hero);
    void BeginMove(Vec3 pos);
    void StopMove() { mInMove = false; }
    void lateUpdate() override;

   private:
    void look();
    Vec3 mCameraOffset{0, 25, -23.5f}, mPrePos, mNewPos;
    float mTime = 0;
    bool mInMove = false;
};

/// The camera that shows the world, through all scenes.
class CameraMgr : public SingletonScriptBehaviour<CameraMgr> {
   public:
    Ref<SceneObject> mMainCameraObj;
    Ref<CameraController> mController;
    void ShowMainCamera();
    void HideMainCamera();  ///< the lobby's stages have cameras of their own
    CameraController* Controller() const { return mController.get(); }

   protected:
    void onAwake() override;
};
