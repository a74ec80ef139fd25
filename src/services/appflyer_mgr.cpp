#include "services/appflyer_mgr.h"

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "platform/class_binding.h"
#include "services/external_service.h"

void AppflyerMgr::initData() {
    const std::string key = BuildSettings::get().text("attributionKey");
    if (key.empty()) return;
    if (mGetConversionData)
        service("attribution").onEvent = [this](const std::string& event, const std::string& detail, const std::string&) {
            if (event == "converted") onConversionDataSuccess(detail);
            if (event == "notConverted") onConversionDataFail(detail);
            if (event == "opened") onAppOpenAttribution(detail);
            if (event == "notOpened") onAppOpenAttributionFailure(detail);
        };
    service("attribution").request("start", {key});
    NotifyMgr::GetInstance().OnMsg(GameEvent::SendAppflyerPointEvent,
                                   relayReports("attribution", "sendappsflyer event="), this);
    Log::d("初始化appsflyer");
}

void AppflyerMgr::onConversionDataSuccess(const std::string& data) { Log::d("didReceiveConversionData ", data); }
void AppflyerMgr::onConversionDataFail(const std::string& error) { Log::d("didReceiveConversionDataWithError ", error); }
void AppflyerMgr::onAppOpenAttribution(const std::string& data) { Log::d("onAppOpenAttribution ", data); }
void AppflyerMgr::onAppOpenAttributionFailure(const std::string& error) { Log::d("onAppOpenAttributionFailure ", error); }

void AppflyerMgr::onDestroy() {
    service("attribution").onEvent = nullptr;
    SingletonScriptBehaviour::onDestroy();
}

static ClassBinding<AppflyerMgr, Component> appflyerMgr("AppflyerMgr", {
    {"mGetConversionData", &AppflyerMgr::mGetConversionData},
});
