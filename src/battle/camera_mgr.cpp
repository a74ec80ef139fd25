#include "battle/camera_mgr.h"

#include "battle/hud/map_ui_mgr.h"
#include "battle/units/logic_hero.h"
#include "platform/class_table.h"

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

static Define<CameraMgr, Component> cameraMgr("CameraMgr", {
    {"GetInstance", getter(&CameraMgr::GetInstance)},
    {"mMainCameraObj", &CameraMgr::mMainCameraObj},
    {"mController", &CameraMgr::mController},
    {"ShowMainCamera", &CameraMgr::ShowMainCamera},
    {"HideMainCamera", &CameraMgr::HideMainCamera},
});
static Define<CameraController, Component> cameraController("CameraController", {{"mCurve", &CameraController::mCurve}});
