#pragma once
#include "scenes/sign_in_scene.h"

/// Where a player signs in who left the lobby, perhaps with another account.
class LoginScene : public SignInScene {
   public:
    void onEnable(const Args& body) override;

   protected:
    void EnterLobby() override;
};
