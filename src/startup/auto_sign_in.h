#pragma once
#include "platform/ref.h"

/// Where nobody sits before the screen, somebody has to sign in. Gives the scripts a moment to do so themselves, and then goes
/// on to the lobby under a name of its own.
class AutoSignIn : public Object {
   public:
    AutoSignIn();
    ~AutoSignIn() override;
    void update();  ///< once a frame, from the moment on at which the scripts run

   private:
    void sendNickname();
    int mFrames = 0, mNicknameAttempts = 0;
};
