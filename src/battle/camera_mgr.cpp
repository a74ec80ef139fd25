#include "battle/camera_mgr.h"

#include <algorithm>
#include <cmath>

#include "battle/hud/map_ui_mgr.h"
#include "battle/units/logic_hero.h"
#include "platform/class_table.h"
#include "platform/scene/visual.h"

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

// ------------------------------------------------------------------ the follow

void CameraController::look() { transform().setLocalPosition(mPrePos + mCameraOffset); }

void CameraController::SetCameraPos(Vec3 pos) {
    mPrePos = mNewPos = pos;
    mTime = 0;
    look();
    transform().setRotation(Quat::along(mCameraOffset * -1));
}
void CameraController::BindMajor(const LogicHero& hero) { SetCameraPos(hero.Pos()); }

void CameraController::BeginMove(Vec3 pos) {
    mInMove = true;
    mNewPos = pos;
    mTime = 0.35f;
}

void CameraController::lateUpdate() {
    if (mTime <= 0) return;
    const float dt = loop().time().dt;
    mTime -= dt;
    mPrePos = mPrePos + (mNewPos - mPrePos) * mCurve.evaluate(dt * 5);
    look();
}

// ------------------------------------------------------------------ the shake

void CameraShake::onAwake() {
    mCamera = object().get<Camera>();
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
/// Two waves that never meet again are wild enough, and the same in every run.
void CameraShake::update() {
    if (mRequestLst.empty() || !mCamera) return;
    const Time& time = loop().time();
    const float amount = std::ranges::max_element(mRequestLst, {}, &ShakeRequest::mShakeAmount)->mShakeAmount;
    std::erase_if(mRequestLst, [&](ShakeRequest& request) {
        if ((request.mShakeTime -= time.dt) <= 0) request.mShakeAmount -= time.dt * mShakeDecreaseSpeed;
        return request.mShakeAmount <= 0;
    });
    constexpr float Widest = 0.004f;  // of the picture, for a strength of 1
    const float reach = mRequestLst.empty() ? 0 : amount * Widest;
    mCamera->center = mCenter + Vec2{static_cast<float>(std::sin(time.now * 71)), static_cast<float>(std::cos(time.now * 53))} * reach;
}

static Define<CameraMgr, Component> cameraMgr("CameraMgr", {
    {"GetInstance", getter(&CameraMgr::GetInstance)},
    {"mMainCameraObj", &CameraMgr::mMainCameraObj},
    {"mController", &CameraMgr::mController},
    {"mShake", &CameraMgr::mShake},
    {"ShowMainCamera", &CameraMgr::ShowMainCamera},
    {"HideMainCamera", &CameraMgr::HideMainCamera},
    {"Shake", &CameraMgr::Shake},
});
static Define<CameraController, Component> cameraController("CameraController", {{"mCurve", &CameraController::mCurve}});
static Define<ShakeRequest> shakeRequest("ShakeRequest", {
    {"ShakeAmount", &ShakeRequest::mShakeAmount},
    {"ShakeTime", &ShakeRequest::mShakeTime},
});
static Define<CameraShake, Component> cameraShake("CameraShake", {
    {"mShakeLevelLst", &CameraShake::mShakeLevelLst},
    {"mShakeDecreaseSpeed", &CameraShake::mShakeDecreaseSpeed},
    {"ShakeLevel", &CameraShake::ShakeLevel},
    {"RequestShake", &CameraShake::RequestShake},
});
