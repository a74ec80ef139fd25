#include "services/login_services.h"

#include <sstream>

#include "flow/scene_mgr.h"
#include "foundation/build_settings.h"
#include "services/firebase_mgr.h"
#include "services/external_service.h"

/// The game's own sign-in goes out first: it does not wait for the other one.
static void signInToGame(ESceneEvent event, const std::string& provider, const ServiceResult& account) {
    SceneMgr::GetInstance().SendMsg(event, {account.value("id")});
    Firebase::FirebaseMgr::GetInstance().CredentialSigin(provider, account.value("token"));
}

void Google::GoogleLoginMgr::SignIn() {
    const std::string clientId = BuildSettings::get().text("googleClientId");
    if (clientId.empty()) return Log::w("the sign-in with Google is switched off");
    Log::d("Calling SignIn");
    service("google").request("signIn", {clientId}, [](const ServiceResult& answer) {
        if (answer.kind == ServiceResult::Failed) return Log::e("Got Error: ", answer.error);
        if (answer.kind == ServiceResult::Cancelled) return Log::d("Canceled");
        signInToGame(ESceneEvent::LoginGoogleRequest, "google", answer);
        Log::d("Welcome: ", masked(answer.value("name")), "!");
    });
}

void Facebook::FacebookLoginMgr::InitializeFacebook() {
    const std::string appId = BuildSettings::get().text("facebookAppId");
    if (appId.empty()) return Log::w("the sign-in with Facebook is switched off");
    if (service("facebook").hasState("started")) return FacebookLogin();
    service("facebook").request("start", {appId}, [self = Ref(this)](const ServiceResult& answer) {
        if (answer.kind != ServiceResult::Done) return Log::e("Failed to Initialize the Facebook SDK");
        self->FacebookLogin();
    });
}

void Facebook::FacebookLoginMgr::FacebookLogin() {
    service("facebook").request("activate");
    service("facebook").request("login", {"public_profile", "email"}, [](const ServiceResult& answer) {
        if (answer.kind == ServiceResult::Failed) return Log::e("Error: ", answer.error);
        if (answer.kind == ServiceResult::Cancelled) return Log::d("User cancelled login");
        Log::d("aToken.UserId: ", masked(answer.value("id")));
        std::istringstream permissions(answer.value("permissions"));
        for (std::string one; permissions >> one;) Log::d("perm: ", one);
        signInToGame(ESceneEvent::LoginFacebookRequest, "facebook", answer);
    });
}
