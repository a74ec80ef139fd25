#pragma once
#include <vector>

#include "foundation/singleton.h"

class Camera;
class LogicHero;
class PrefabNode;

/// Looks at the hero from above and behind, and follows him for a moment longer than he walks.
class CameraController : public Component {
   public:
    Curve mCurve;  ///< which part of the way to him it goes, by the frame's time times 5
    Vec3 mCameraOffset;  ///< from where it looks at him
    Ref<Transform> mAudioListener;  ///< stands where the hero does, whatever the camera still shows
    float mTime = 0;     ///< for which it still follows
    Vec3 mPrePos, mNewPos;  ///< what it looks at, and what it goes after
    bool mInMove = false;
    // For scripts and templates alone.
    float mHalfHeight = 20, mMaxTime = 0;
    std::vector<Vec3> mPosPointLst;
    Ref<PrefabNode> mHpRed;
    void SetCameraPos(Vec3 pos);         ///< before there is a hero
    void BindMajor(const LogicHero& hero);
    void BeginMove(Vec3 pos);
    void StopMove() { mInMove = false; }
    void UpdatePos();         ///< is at the hero's place at once
    void UpCameraHeight() { mIsRaised = true; }  ///< shows more, until it comes down again
    void DownCameraHeight() { mIsRaised = false; }
    void lateUpdate() override;

   private:
    void updateTransform();
    void snapTo(Vec3 pos);
    float mRaise = 0;  ///< 1 when it is all the way up
    bool mIsRaised = false;
};

/// How strongly the picture shakes, and how long before that fades away.
struct ShakeRequest : Object {
    float mShakeAmount = 0, mShakeTime = 0;
};
/// Shakes what a camera shows. Of several at once the strongest is seen.
class CameraShake : public Component {
   public:
    Ref<Camera> mCamera;  ///< the one on its object, unless the template names another
    std::vector<std::shared_ptr<ShakeRequest>> mShakeLevelLst;  ///< what a level means
    float mShakeDecreaseSpeed = 10;                             ///< strength lost in a second, once the time is over
    void ShakeLevel(int32_t level);  ///< nothing for one that is not in the list
    void RequestShake(float amount, float time);
    void onAwake() override;
    void update() override;

   private:
    Vec2 mCenter;
    std::vector<ShakeRequest> mRequestLst;
};

/// The camera that shows the world, through all scenes.
class CameraMgr : public SingletonScriptBehaviour<CameraMgr> {
   public:
    Ref<SceneObject> mMainCameraObj;
    Ref<CameraController> mController;
    Ref<CameraShake> mShake;
    void ShowMainCamera();
    void HideMainCamera();  ///< the lobby's stages have cameras of their own
    void Shake(int32_t level);
    CameraController* Controller() const { return mController.get(); }

   protected:
    void onAwake() override;
};
