#include "services/sign_in_services.h"

#include <sstream>

#include "flow/scene_mgr.h"
#include "foundation/build_settings.h"
#include "services/firebase_mgr.h"
#include "services/external_service.h"

/// Signs in to the game server, and then to the analytics service, for which the game does not wait.
static void signInToGame(ESceneEvent event, const std::string& provider, const ServiceResult& account) {
    SceneMgr::GetInstance().SendMsg(event, {account.value("id")});
    Firebase::FirebaseMgr::GetInstance().CredentialSigin(provider, account.value("token"));
}

void Google::GoogleLoginMgr::SignIn() {
    const std::string clientId = BuildSettings::get().text("googleClientId");
    if (clientId.empty()) return Log::w("sign-in with Google is disabled: googleClientId is not set");
    Log::d("Calling SignIn");
    service("google").request("signIn", {clientId}, [](const ServiceResult& result) {
        if (result.kind == ServiceResult::Failed) return Log::e("Got Error: ", result.error);
        if (result.kind == ServiceResult::Cancelled) return Log::d("Canceled");
        signInToGame(ESceneEvent::LoginGoogleRequest, "google", result);
        Log::d("Welcome: ", masked(result.value("name")), "!");
    });
}

void Facebook::FacebookLoginMgr::InitializeFacebook() {
    const std::string appId = BuildSettings::get().text("facebookAppId");
    if (appId.empty()) return Log::w("sign-in with Facebook is disabled: facebookAppId is not set");
    if (service("facebook").hasState("started")) return FacebookLogin();
    service("facebook").request("start", {appId}, [self = Ref(this)](const ServiceResult& result) {
        if (result.kind != ServiceResult::Done) return Log::e("Failed to Initialize the Facebook SDK");
        self->FacebookLogin();
    });
}

void Facebook::FacebookLoginMgr::FacebookLogin() {
    service("facebook").request("activate");
    service("facebook").request("signIn", {"public_profile", "email"}, [](const ServiceResult& result) {
        if (result.kind == ServiceResult::Failed) return Log::e("Error: ", result.error);
        if (result.kind == ServiceResult::Cancelled) return Log::d("User cancelled login");
        Log::d("aToken.UserId: ", masked(result.value("id")));
        std::istringstream permissions(result.value("permissions"));
        for (std::string permission; permissions >> permission;) Log::d("perm: ", permission);
        signInToGame(ESceneEvent::LoginFacebookRequest, "facebook", result);
    });
}
