#pragma once
#include "foundation/singleton.h"

namespace Firebase {
/// Sends the event `SendBuringPointEvent` of the game and its scripts to the analytics service. Also signs in there
/// with the player's external account; the game does not wait for that.
class FirebaseMgr : public SingletonBase<FirebaseMgr> {
   public:
    void initData();
    /// Signs in with a token from `provider`, which is "google" or "facebook".
    void CredentialSigin(const std::string& provider, const std::string& token);

   private:
    bool mReady = false;
};
}  // namespace Firebase
