#include "services/firebase_mgr.h"

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "services/external_service.h"

namespace Firebase {
void FirebaseMgr::initData() {
    if (BuildSettings::get().text("analyticsKey").empty()) return;
    Log::d("FireBase Init");
    service("firebase").request("start", {}, [self = Ref(this)](const ServiceResult& answer) {
        if (!self) return;
        if (answer.kind != ServiceResult::Done)
            return Log::e("FireBase Could not resolve all Firebase dependencies: ", answer.error);
        NotifyMgr::GetInstance().OnMsg(GameEvent::SendBuringPointEvent, relayReports("firebase", "Firebase SendEvent="),
                                       self.get());
        self->mReady = true;
        Log::d("FireBase Initialized");
    });
}

void FirebaseMgr::CredentialSigin(const std::string& provider, const std::string& token) {
    if (!mReady) return;
    const bool isGoogle = provider == "google";  // the two are told apart in the log alone
    Log::d("Firebase sign-in with an account of ", provider);
    service("firebase").request("signIn", {provider, token}, [isGoogle](const ServiceResult& answer) {
        const std::string player = masked(answer.value("name")) + " (" + masked(answer.value("id")) + ")";
        if (answer.kind == ServiceResult::Cancelled)
            Log::d(isGoogle ? "Firebase authTask.IsCanceled" : "SignInAndRetrieveDataWithCredentialAsync was canceled.");
        else if (answer.kind == ServiceResult::Failed)
            Log::e(isGoogle ? "Firebase authTask.IsFaulted  exception="
                            : "SignInAndRetrieveDataWithCredentialAsync encountered an error: ",
                   answer.error);
        else
            Log::d(isGoogle ? "Firebase User Login Successful : " : "User signed in successfully: ", player);
    });
}

void FirebaseMgr::OnDestory() {
    if (NotifyMgr* bus = NotifyMgr::TryGetInstance()) bus->UnMsg(GameEvent::SendBuringPointEvent, this);
}
}  // namespace Firebase
