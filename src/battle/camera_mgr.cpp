#include "battle/camera_mgr.h"

#include "platform/class_table.h"

void CameraMgr::onAwake() {
    SingletonScriptBehaviour::onAwake();
    object().keepAcrossScenes();
}

void CameraMgr::ShowMainCamera() {
    if (mMainCameraObj) mMainCameraObj->setActive(true);
}

static Define<CameraMgr, Component> cameraMgr("CameraMgr", {
    {"GetInstance", getter(&CameraMgr::GetInstance)},
    {"mMainCameraObj", &CameraMgr::mMainCameraObj},
    {"mController", &CameraMgr::mController},
    {"ShowMainCamera", &CameraMgr::ShowMainCamera},
});
