#include "startup/launch_app.h"

#include "flow/scene_mgr.h"
#include "platform/class_table.h"
#include "platform/device.h"

Ref<LaunchApp> LaunchApp::sInstance;

void LaunchApp::start() { SceneMgr::GetInstance().InitData(); }

void LaunchApp::Destroy() {
    if (sInstance) sInstance->DestroyLauchUI();
}

void LaunchApp::ShowMainCamera() {
    if (sInstance) sInstance->DestoryLauch();
    sInstance = nullptr;
}

void LaunchApp::DestroyLauchUI() {
    if (mUIPannel) mUIPannel->remove();
    mUIPannel = nullptr;
}

void LaunchApp::DestoryLauch() {
    if (mLauchObj) mLauchObj->destroy();
    ++device().assetUnloads;
    ++device().collections;
}

static Define<LaunchApp, Component> launchApp("LaunchApp", {
    {"sInstance", &LaunchApp::sInstance},
    {"mUIPannel", &LaunchApp::mUIPannel},
    {"mLauchObj", &LaunchApp::mLauchObj},
    {"Destroy", &LaunchApp::Destroy},
    {"ShowMainCamera", &LaunchApp::ShowMainCamera},
    {"DestroyLauchUI", &LaunchApp::DestroyLauchUI},
    {"DestoryLauch", &LaunchApp::DestoryLauch},
});
