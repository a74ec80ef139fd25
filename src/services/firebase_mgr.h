#pragma once
#include "foundation/singleton.h"

namespace Firebase {
/// Relays what the game and its scripts report through `SendBuringPointEvent`, and signs the accounts of outside
/// sign-ins in to the service as well. Nobody waits for that.
class FirebaseMgr : public SingletonBase<FirebaseMgr> {
   public:
    void initData();
    /// With the token that "google" or "facebook" gave.
    void CredentialSigin(const std::string& provider, const std::string& token);

   protected:
    void OnDestory() override;

   private:
    bool mReady = false;
};
}  // namespace Firebase
