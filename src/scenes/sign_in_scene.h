#pragma once
#include "scenes/menu_scene.h"

/// What the load scene and the login scene share: the way from an account's code to the lobby. A script names the
/// account by a scene event; the connection is opened by the first one and carries the sign-in as soon as it stands,
/// again after every reconnection.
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
    /// A user whom an outside service vouched for.
    virtual void saveExternalAccount(const std::string& /*userId*/) {}
    /// A milestone for analytics and attribution, which name it differently.
    virtual void reportMilestone(const char* /*analytics*/, const char* /*attribution*/) {}

   private:
    /// True for the first sign-in over a connection.
    bool signIn(const std::string& code, const Args& server);
    void signInWithExternalAccount(const std::string& userId);
    void clearPreviousData(int64_t player);
    void limitPlayTime(int32_t seconds);
    void finishSignIn(bool isNewPlayer);
    void SendPlayerMsgs();
    void S2CRegedit(const std::string& body);
    void S2CNickName(const std::string& body);

    std::string mServerUrl, mServerIp, mServerPort;
    std::string mLoginCode;        // a credential
    bool mInCreateSocket = false;  // somebody signs in already
    bool mHaveRegedit = false;     // legal name and play time are asked for
    bool mIsNewPlayer = false;     // a nickname is due after the registration
};
