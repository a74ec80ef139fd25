#include "startup/appflyer_mgr.h"

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "startup/services.h"

void AppflyerMgr::initData() {
    const std::string key = BuildSettings::get().text("attributionKey");
    if (key.empty()) return;
    service("attribution").ask("start", {key});
    NotifyMgr::GetInstance().OnMsg(GameEvent::SendAppflyerPointEvent,
                                   relayReports("attribution", "sendappsflyer event="), this);
    Log::d("初始化appsflyer");
}

void AppflyerMgr::onDestroy() {
    if (NotifyMgr* bus = NotifyMgr::TryGetInstance()) bus->UnMsg(GameEvent::SendAppflyerPointEvent, this);
    SingletonScriptBehaviour::onDestroy();
}
