#include "startup/firebase_mgr.h"

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "startup/services.h"

namespace Firebase {
void FirebaseMgr::initData() {
    if (BuildSettings::get().text("analyticsKey").empty()) return;
    Log::d("FireBase Init");
    service("firebase").ask("start", {}, [self = Ref(this)](const ServiceAnswer& answer) {
        if (!self) return;
        if (answer.kind != ServiceAnswer::Done)
            return Log::e("FireBase Could not resolve all Firebase dependencies: ", answer.error);
        NotifyMgr::GetInstance().OnMsg(GameEvent::SendBuringPointEvent, relayReports("firebase"), self.get());
        self->mReady = true;
        Log::d("FireBase Initialized");
    });
}

void FirebaseMgr::CredentialSigin(const std::string& provider, const std::string& token) {
    if (!mReady) return;
    Log::d("Firebase sign-in with an account of ", provider);
    service("firebase").ask("signIn", {provider, token}, [](const ServiceAnswer& answer) {
        if (answer.kind == ServiceAnswer::Cancelled)
            Log::d("Firebase authTask.IsCanceled");
        else if (answer.kind == ServiceAnswer::Failed)
            Log::e("Firebase authTask.IsFaulted  exception=", answer.error);
        else
            Log::d("Firebase User Login Successful");
    });
}

void FirebaseMgr::OnDestory() {
    if (NotifyMgr* bus = NotifyMgr::TryGetInstance()) bus->UnMsg(GameEvent::SendBuringPointEvent, this);
}
}  // namespace Firebase
