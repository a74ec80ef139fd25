/*
 * Signs the player in with Google or Facebook and hands the account to the game. Both ways end in
 * `enter`, which sends the id to the scene manager and the token to Firebase. An empty id in the
 * build settings switches a provider off, and a failed or cancelled attempt is only logged, so no
 * event follows it.
 */
#include "startup/login_services.h"

#include <sstream>

#include "flow/scene_mgr.h"
#include "foundation/build_settings.h"
#include "startup/firebase_mgr.h"
#include "startup/services.h"

/// The game's own sign-in goes out first: it does not wait for the other one.
static void enter(ESceneEvent event, const std::string& provider, const ServiceAnswer& account) {
    SceneMgr::GetInstance().SendMsg(event, {account.value("id")});
    Firebase::FirebaseMgr::GetInstance().CredentialSigin(provider, account.value("token"));
}

void Google::GoogleLoginMgr::SignIn() {
    const std::string clientId = BuildSettings::get().text("googleClientId");
    if (clientId.empty()) return Log::w("the sign-in with Google is switched off");
    Log::d("Calling SignIn");
    service("google").ask("signIn", {clientId}, [](const ServiceAnswer& answer) {
        if (answer.kind == ServiceAnswer::Failed) return Log::e("Got Error: ", answer.error);
        if (answer.kind == ServiceAnswer::Cancelled) return Log::d("Canceled");
        enter(ESceneEvent::LoginGoogleRequest, "google", answer);
        // Personal values are masked before they reach the log.
        Log::d("Welcome: ", masked(answer.value("name")), "!");
    });
}

void Facebook::FacebookLoginMgr::InitializeFacebook() {
    const std::string appId = BuildSettings::get().text("facebookAppId");
    if (appId.empty()) return Log::w("the sign-in with Facebook is switched off");
    // A later attempt finds the service running and goes straight to the login; the first one must
    // wait for the answer to "start".
    if (service("facebook").is("started")) return FacebookLogin();
    service("facebook").ask("start", {appId}, [self = Ref(this)](const ServiceAnswer& answer) {
        // A cancelled start counts as a failure too, as only `Done` leads on to the login.
        if (answer.kind != ServiceAnswer::Done) return Log::e("Failed to Initialize the Facebook SDK");
        self->FacebookLogin();
    });
}

void Facebook::FacebookLoginMgr::FacebookLogin() {
    service("facebook").ask("activate");
    service("facebook").ask("login", {"public_profile", "email"}, [](const ServiceAnswer& answer) {
        if (answer.kind == ServiceAnswer::Failed) return Log::e("Error: ", answer.error);
        if (answer.kind == ServiceAnswer::Cancelled) return Log::d("User cancelled login");
        Log::d("aToken.UserId: ", masked(answer.value("id")));
        // The permissions come as one text separated by blanks; an empty text logs nothing.
        std::istringstream permissions(answer.value("permissions"));
        for (std::string one; permissions >> one;) Log::d("perm: ", one);
        enter(ESceneEvent::LoginFacebookRequest, "facebook", answer);
    });
}
