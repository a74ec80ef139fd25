#pragma once
#include "foundation/singleton.h"

// Sign-in with an external account. On success the current scene gets an event with the account's id and signs in to
// the game server. A refused or cancelled sign-in is only logged.

namespace Google {
class GoogleLoginMgr : public SingletonBase<GoogleLoginMgr> {
   public:
    void SignIn();
};
}  // namespace Google

namespace Facebook {
class FacebookLoginMgr : public SingletonBase<FacebookLoginMgr> {
   public:
    void InitializeFacebook();  ///< signs in; starts the service first if necessary

   private:
    void FacebookLogin();
};
}  // namespace Facebook
