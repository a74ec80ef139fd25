#include "startup/launch_app.h"

#include "battle/core/game_consts.h"
#include "config/language_utils.h"
#include "flow/scene_mgr.h"
#include "platform/class_binding.h"
#include "platform/ui/localisation.h"
#include "services/ads_mgr.h"
#include "services/appflyer_mgr.h"
#include "services/firebase_mgr.h"

Ref<LaunchApp> LaunchApp::sInstance;

void LaunchApp::onStart() {
    mFailed = true;  // unless all of the following succeeds
    GameConsts::initConsts();
    LogicConsts::InitAnimators();
    LanguageUtils::LanguageType = LanguageUtils::GetLanguageType();
    ui::setFont(LanguageUtils::FontName());
    SceneMgr::GetInstance().InitData();  // enters the load scene at once
    Firebase::FirebaseMgr::GetInstance().initData();
    AppflyerMgr::GetInstance().initData();
    AdsMgr::GetInstance().InitData();
    mFailed = false;
}

void LaunchApp::Destroy() {
    if (sInstance) sInstance->DestroyLauchUI();
}

void LaunchApp::ShowMainCamera() {
    if (sInstance) sInstance->DestoryLauch();
    sInstance = nullptr;
}

void LaunchApp::DestroyLauchUI() {
    if (mUIPannel) mUIPannel->destroy();
    mUIPannel = nullptr;
}

void LaunchApp::DestoryLauch() {
    if (mLauchObj) mLauchObj->destroy();
}

static ClassBinding<LaunchApp, Component> launchApp("LaunchApp", {
    {"sInstance", &LaunchApp::sInstance},
    {"mUIPannel", &LaunchApp::mUIPannel},
    {"mLauchObj", &LaunchApp::mLauchObj},
    {"Destroy", &LaunchApp::Destroy},
    {"ShowMainCamera", &LaunchApp::ShowMainCamera},
    {"DestroyLauchUI", &LaunchApp::DestroyLauchUI},
    {"DestoryLauch", &LaunchApp::DestoryLauch},
});
