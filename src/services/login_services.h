#pragma once
#include "foundation/singleton.h"

// Sign-ins with an account from elsewhere. What comes of one is a scene event with the account's id, from which the
// scene builds the sign-in at the game server. A refused or cancelled one is a log line.

namespace Google {
class GoogleLoginMgr : public SingletonBase<GoogleLoginMgr> {
   public:
    void SignIn();
};
}  // namespace Google

namespace Facebook {
class FacebookLoginMgr : public SingletonBase<FacebookLoginMgr> {
   public:
    void InitializeFacebook();

   private:
    void FacebookLogin();
};
}  // namespace Facebook
