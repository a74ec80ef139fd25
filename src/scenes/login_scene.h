#pragma once
#include "scenes/sign_in_scene.h"

/// The scene after leaving the lobby, for signing in again or with another account.
class LoginScene : public SignInScene {
   public:
    void onEnable(const Args& body) override;

   protected:
    void EnterLobby() override;
};
