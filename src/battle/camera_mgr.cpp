#include "battle/camera_mgr.h"

#include <algorithm>
#include <cmath>

#include "assets/prefab_node.h"
#include "battle/core/countdown.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/units/unit_mgr.h"
#include "platform/class_binding.h"
#include "platform/scene/renderables.h"

void CameraMgr::onAwake() {
    SingletonScriptBehaviour::onAwake();
    object().keepAcrossScenes();
}

void CameraMgr::ShowMainCamera() {
    if (mMainCameraObj) mMainCameraObj->setActive(true);
}
void CameraMgr::HideMainCamera() {
    if (mMainCameraObj) mMainCameraObj->setActive(false);
}

void CameraMgr::Shake(int32_t level) {
    if (mShake) mShake->ShakeLevel(level);
}

// ------------------------------------------------------------------ following the hero

void CameraController::updateTransform() {
    constexpr float RaiseDistance = 4;
    const float down = 1 - mRaise;
    transform().setLocalPosition(mPrePos + mCameraOffset + normalise(mCameraOffset) * (RaiseDistance * (1 - down * down)));
    if (mAudioListener) mAudioListener->setPosition(mNewPos);
    if (MapUIMgr* mapUI = MapUIMgr::TryGetInstance()) mapUI->UpdatePos();
}
void CameraController::snapTo(Vec3 pos) {
    mPrePos = mNewPos = pos;
    mTime = 0;
    updateTransform();
}

void CameraController::SetCameraPos(Vec3 pos) {
    mCameraOffset = {0, 25, -23.5f};
    mIsRaised = false;
    mRaise = 0;
    snapTo(pos);
    transform().setRotation(Quat::lookRotation(mCameraOffset * -1));
}
void CameraController::UpdatePos() {
    if (const LogicHero* const hero = UnitMgr::GetInstance().mMajor.get()) snapTo(hero->Pos());
}
void CameraController::BindMajor(const LogicHero& hero) { SetCameraPos(hero.Pos()); }

void CameraController::BeginMove(Vec3 pos) {
    mInMove = true;
    mNewPos = pos;
    mTime = 0.35f;
}

void CameraController::lateUpdate() {
    constexpr float RaiseTime = 0.3f;  // seconds
    const float dt = loop().time().dt;
    const float raise = std::clamp(mRaise + (mIsRaised ? dt : -dt) / RaiseTime, 0.0f, 1.0f);
    if (mTime <= 0 && raise == mRaise) return;
    mRaise = raise;
    if (mTime > 0) mPrePos = mPrePos + (mNewPos - mPrePos) * mCurve.evaluate(dt * 5);
    countDown(mTime, dt);
    updateTransform();
}

// ------------------------------------------------------------------ shake

void CameraShake::onAwake() {
    if (!mCamera) mCamera = object().get<Camera>();
    if (mCamera) mCenter = mCamera->center;
}
void CameraShake::ShakeLevel(int32_t level) {
    if (static_cast<size_t>(level) < mShakeLevelLst.size()) mRequestLst.push_back(*mShakeLevelLst[size_t(level)]);
}
void CameraShake::RequestShake(float amount, float time) {
    ShakeRequest& request = mRequestLst.emplace_back();
    request.mShakeAmount = amount;
    request.mShakeTime = time;
}
/// Moves the image by two waves of different frequency: it looks random, but is the same in every run.
void CameraShake::update() {
    if (mRequestLst.empty() || !mCamera) return;
    const Time& time = loop().time();
    const float amount = std::ranges::max_element(mRequestLst, {}, &ShakeRequest::mShakeAmount)->mShakeAmount;
    std::erase_if(mRequestLst, [&](ShakeRequest& request) {
        if (countDown(request.mShakeTime, time.dt)) request.mShakeAmount -= time.dt * mShakeDecreaseSpeed;
        return request.mShakeAmount <= 0;
    });
    constexpr float MaxOffset = 0.004f;  // fraction of the image for a strength of 1
    const float offset = mRequestLst.empty() ? 0 : amount * MaxOffset;
    const Vec2 direction{static_cast<float>(std::sin(time.now * 71)), static_cast<float>(std::cos(time.now * 53))};
    mCamera->center = mCenter + direction * offset;
}

static ClassBinding<CameraMgr, Component> cameraMgr("CameraMgr", {
    {"GetInstance", property(&CameraMgr::GetInstance)},
    {"mMainCameraObj", &CameraMgr::mMainCameraObj},
    {"mController", &CameraMgr::mController},
    {"mShake", &CameraMgr::mShake},
    {"ShowMainCamera", &CameraMgr::ShowMainCamera},
    {"HideMainCamera", &CameraMgr::HideMainCamera},
    {"Shake", &CameraMgr::Shake},
});
static ClassBinding<CameraController, Component> cameraController("CameraController", {
    {"mCurve", &CameraController::mCurve},
    {"mCameraOffset", &CameraController::mCameraOffset},
    {"mAudioListener", &CameraController::mAudioListener},
    {"mTime", &CameraController::mTime},
    {"mPrePos", &CameraController::mPrePos},
    {"mNewPos", &CameraController::mNewPos},
    {"mInMove", &CameraController::mInMove},
    {"mHalfHeight", &CameraController::mHalfHeight},
    {"mMaxTime", &CameraController::mMaxTime},
    {"mPosPointLst", &CameraController::mPosPointLst},
    {"mHpRed", &CameraController::mHpRed},
    {"SetCameraPos", &CameraController::SetCameraPos},
    {"BindMajor", &CameraController::BindMajor},
    {"UpdatePos", &CameraController::UpdatePos},
    {"BeginMove", &CameraController::BeginMove},
    {"StopMove", &CameraController::StopMove},
    {"UpCameraHeight", &CameraController::UpCameraHeight},
    {"DownCameraHeight", &CameraController::DownCameraHeight},
});
static ClassBinding<ShakeRequest> shakeRequest("ShakeRequest", {
    {"mShakeAmount", &ShakeRequest::mShakeAmount}, {"ShakeAmount", &ShakeRequest::mShakeAmount},
    {"mShakeTime", &ShakeRequest::mShakeTime}, {"ShakeTime", &ShakeRequest::mShakeTime},
    {"UpdateShakeAmount", method([](ShakeRequest& self, float amount) { self.mShakeAmount = amount; })},
    {"UpdateShakeTime", method([](ShakeRequest& self, float time) { self.mShakeTime = time; })},
});
static ClassBinding<CameraShake, Component> cameraShake("CameraShake", {
    {"mCamera", &CameraShake::mCamera},
    {"mShakeLevelLst", &CameraShake::mShakeLevelLst},
    {"mShakeDecreaseSpeed", &CameraShake::mShakeDecreaseSpeed},
    {"ShakeLevel", &CameraShake::ShakeLevel},
    {"RequestShake", &CameraShake::RequestShake},
});
