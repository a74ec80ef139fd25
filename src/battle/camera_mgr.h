#pragma once
#include <vector>

#include "foundation/singleton.h"

class Camera;
class LogicHero;
class PrefabNode;

/// Looks at the hero from above and behind. Follows smoothly, and for up to 0.35 s after the hero has stopped.
class CameraController : public Component {
   public:
    Curve mCurve;                   ///< from a frame's time times 5 to the fraction of the remaining distance covered in it
    Vec3 mCameraOffset;             ///< position of the camera relative to the point that it looks at
    Ref<Transform> mAudioListener;  ///< moved to the hero's position, without the camera's delay
    float mTime = 0;                ///< seconds for which the camera still follows
    Vec3 mPrePos, mNewPos;          ///< the point that the camera looks at; the point that it moves to
    bool mInMove = false;           ///< for scripts: the hero moves. The camera itself stops when `mTime` is over
    // Not used in C++, only by scripts and templates.
    float mHalfHeight = 20, mMaxTime = 0;
    std::vector<Vec3> mPosPointLst;
    Ref<PrefabNode> mHpRed;
    void SetCameraPos(Vec3 pos);  ///< used before the hero exists
    void BindMajor(const LogicHero& hero);
    void BeginMove(Vec3 pos);
    void StopMove() { mInMove = false; }
    void UpdatePos();                            ///< jumps to the hero
    void UpCameraHeight() { mIsRaised = true; }  ///< moves the camera 4 m further away until `DownCameraHeight`
    void DownCameraHeight() { mIsRaised = false; }
    void lateUpdate() override;

   private:
    void updateTransform();
    void snapTo(Vec3 pos);
    float mRaise = 0;  ///< 0 in the normal position, 1 when fully raised
    bool mIsRaised = false;
};

/// Strength of a camera shake, and the seconds until it fades out.
struct ShakeRequest : Object {
    float mShakeAmount = 0, mShakeTime = 0;
};
/// Shakes the image of a camera. If several shakes run at once, only the strongest counts.
class CameraShake : public Component {
   public:
    Ref<Camera> mCamera;  ///< the camera on the same object, unless the template sets another
    std::vector<std::shared_ptr<ShakeRequest>> mShakeLevelLst;  ///< strength and time of each level
    float mShakeDecreaseSpeed = 10;                             ///< loss of strength per second once the time is over
    void ShakeLevel(int32_t level);                             ///< does nothing for an unknown level
    void RequestShake(float amount, float time);
    void onAwake() override;
    void update() override;

   private:
    Vec2 mCenter;
    std::vector<ShakeRequest> mRequestLst;
};

/// The camera of the battle. Its object survives scene changes.
class CameraMgr : public SingletonScriptBehaviour<CameraMgr> {
   public:
    Ref<SceneObject> mMainCameraObj;
    Ref<CameraController> mController;
    Ref<CameraShake> mShake;
    void ShowMainCamera();
    void HideMainCamera();  ///< the lobby's scenes have their own cameras
    void Shake(int32_t level);
    CameraController* Controller() const { return mController.get(); }

   protected:
    void onAwake() override;
};
