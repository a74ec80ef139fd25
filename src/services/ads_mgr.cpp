#include "services/ads_mgr.h"

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "platform/class_binding.h"
#include "services/external_service.h"

/// The log lines for the events of the service.
static constexpr struct {
    const char *event, *line, *info = nullptr;
} LogLines[] = {
    {"started", "AdsMgr: I got SdkInitialization CompletedEvent"},
    {"opened", "AdsMgr: I got ReardedVideoOnAdOpenedEvent With AdInfo "},
    {"closed", "AdsMgr: I got ReardedVideoOnAdClosedEvent With AdInfo "},
    {"available", "AdsMgr: I got ReardedVideoOnAd Available With AdInfo "},
    {"unavailable", "AdsMgr: I got ReardedVideoOnAd Unavailable"},
    {"failed", "AdsMgr: I got RewardedVideoAd OpenedEvent With Error", "And AdInfo "},
    {"rewarded", "AdsMgr: I got ReardedVideoOnAd RewardedEvent With Placement", "And AdInfo "},
    {"clicked", "AdsMgr: I got ReardedVideoOnAd ClickedEvent With Placement", "And AdInfo "},
};

void AdsMgr::onAwake() {
    SingletonScriptBehaviour::onAwake();
    if (appKey.empty()) appKey = BuildSettings::get().text("advertisingKey");
    if (!appKey.empty())
        service("advertising").onEvent = [this](const std::string& event, const std::string& detail, const std::string& info) {
            handle(event, detail, info);
        };
}

void AdsMgr::onDestroy() {
    service("advertising").onEvent = nullptr;
    SingletonScriptBehaviour::onDestroy();
}

void AdsMgr::onStart() {
    if (appKey.empty()) return;
    Log::d("AdsMgr: starting the advertising service");
    service("advertising").request("start", {appKey});
}

void AdsMgr::onAppPause(bool paused) {
    if (!appKey.empty()) service("advertising").request(paused ? "pause" : "resume");
}

void AdsMgr::ShowRewardVideo(std::function<void(int32_t)> callback) {
    mCallBack = std::move(callback);
    if (!appKey.empty() && service("advertising").hasState("ready")) {
        mVideoRewarded = false;
        service("advertising").request("show");
        return;
    }
    Log::d("AdsMgr: no video is ready");
    NotifyMgr::GetInstance().SendMsg(GameEvent::AdVideoUnavailable);
    finish(NoVideo);
}

void AdsMgr::handle(const std::string& event, const std::string& detail, const std::string& info) {
    for (const auto& known : LogLines)
        if (event == known.event) Log::d(known.line, detail, known.info, info);
    if (event == "rewarded") {
        mVideoRewarded = true;
        finish(Watched);
    } else if (event == "failed") {
        finish(NotShown);
    } else if (event == "closed" && !mVideoRewarded) {
        finish(ClosedEarly);
    }
}

/// Reports the result. Clears the callback first, because a listener may request the next video.
void AdsMgr::finish(Result result) {
    const auto callback = std::exchange(mCallBack, {});
    if (result == Watched)
        NotifyMgr::GetInstance().SendMsg(GameEvent::AdVideoRewarded);
    else
        NotifyMgr::GetInstance().SendMsg(GameEvent::AdVideoFailed, {int32_t{result}});
    if (callback) callback(result);
}

static ClassBinding<AdsMgr, Component> adsMgr("AdsMgr", {
    {"GetInstance", property(&AdsMgr::GetInstance)},
    {"appKey", &AdsMgr::appKey},
    {"InitData", &AdsMgr::InitData},
    {"ShowRewardVideo", &AdsMgr::ShowRewardVideo},
});
