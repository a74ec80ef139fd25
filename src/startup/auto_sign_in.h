#pragma once
#include "platform/ref.h"

/// Signs in automatically when the client runs without a window, and chooses a nickname for a new player. Waits 30 frames
/// first, in which a script may sign in instead.
class AutoSignIn : public Object {
   public:
    AutoSignIn();
    void update();  ///< to be called in each frame once the scripts run

   private:
    void sendNickname();
    int mFrames = 0, mNicknameAttempts = 0;  // attempts stay 0 if a script signs in
};

/// Prints the steps of a game without a window. Scripts print their own lines in between.
void printStatusOnEvents();
