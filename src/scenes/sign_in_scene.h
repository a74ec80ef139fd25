#pragma once
#include "scenes/menu_scene.h"

/// Base of the load scene and the login scene: signs in to the game server and enters the lobby. A script starts the
/// sign-in by a scene event with the account. The first such event opens the connection; the sign-in is sent when the
/// connection is open, and again after each reconnection.
class SignInScene : public MenuScene {
   public:
    SignInScene();
    void onEnable(const Args& body) override;
    void onEvent(ESceneEvent id, const Args& body) override;
    void HandleNetConnected(const Args&);
    void S2CLoginMsg(const std::string& body);

   protected:
    void regNotifies() override;
    virtual void EnterLobby() = 0;
    /// Stores a user id that an external service has confirmed.
    virtual void saveExternalAccount(const std::string& /*userId*/) {}
    /// Reports a milestone to the analytics and the attribution service, by the name that each of them uses.
    virtual void reportMilestone(const char* /*analytics*/, const char* /*attribution*/) {}

   private:
    /// Returns true for the first sign-in over a connection.
    bool signIn(const std::string& code, const Args& server);
    void signInWithExternalAccount(const std::string& userId);
    void clearPreviousData(int64_t player);
    void limitPlayTime(int32_t seconds);
    void finishSignIn(bool isNewPlayer);
    void SendPlayerMsgs();
    void S2CRegedit(const std::string& body);
    void S2CNickName(const std::string& body);

    std::string mServerUrl, mServerIp, mServerPort;
    std::string mLoginCode;        // a credential: must not be logged
    bool mInCreateSocket = false;  // a sign-in was started since the scene was entered
    bool mHaveRegedit = false;     // `EnsureLogin` was used at any time: requires the legal name and limits the play time
    bool mIsNewPlayer = false;     // whether the player chooses a nickname after the registration
};
