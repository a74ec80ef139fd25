#include "startup/launch_view.h"

#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"
#include "platform/class_table.h"
#include "platform/storage.h"

bool LaunchView::sAlwaysYes = false;

void LaunchView::initData(UIPanel*) {}

void LaunchView::OpenPrivacyPage() {
    settings().set("privacy", int64_t{1});
    settings().save();
    SceneMgr::GetInstance().SendMsg(ESceneEvent::BeginHotUpdate);
}

void LaunchView::Release() { object().destroy(); }

void LaunchView::update() {}

static Define<LaunchView, Component> launchView("LaunchView", {});
