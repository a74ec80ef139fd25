#include "services/firebase_mgr.h"

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "services/external_service.h"

namespace Firebase {
void FirebaseMgr::initData() {
    if (BuildSettings::get().text("analyticsKey").empty()) return;
    Log::d("FireBase Init");
    service("firebase").request("start", {}, [self = Ref(this)](const ServiceResult& result) {
        if (!self) return;
        if (result.kind != ServiceResult::Done)
            return Log::e("FireBase Could not resolve all Firebase dependencies: ", result.error);
        NotifyMgr::GetInstance().OnMsg(GameEvent::SendBuringPointEvent, relayReports("firebase", "Firebase SendEvent="),
                                       self.get());
        self->mReady = true;
        Log::d("FireBase Initialized");
    });
}

void FirebaseMgr::CredentialSigin(const std::string& provider, const std::string& token) {
    if (!mReady) return;
    const bool isGoogle = provider == "google";  // only for the log lines
    Log::d("Firebase sign-in with an account of ", provider);
    service("firebase").request("signIn", {provider, token}, [isGoogle](const ServiceResult& result) {
        const std::string player = masked(result.value("name")) + " (" + masked(result.value("id")) + ")";
        if (result.kind == ServiceResult::Cancelled)
            Log::d(isGoogle ? "Firebase authTask.IsCanceled" : "SignInAndRetrieveDataWithCredentialAsync was canceled.");
        else if (result.kind == ServiceResult::Failed)
            Log::e(isGoogle ? "Firebase authTask.IsFaulted  exception="
                            : "SignInAndRetrieveDataWithCredentialAsync encountered an error: ",
                   result.error);
        else
            Log::d(isGoogle ? "Firebase User Login Successful : " : "User signed in successfully: ", player);
    });
}
}  // namespace Firebase
