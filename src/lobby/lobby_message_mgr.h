#pragma once
#include <string>

#include "flow/scene_event.h"
#include "foundation/singleton.h"

/// The server's clock, the sign-in that follows every reconnection, and the guide's requests, which work in every scene.
class LobbyMessageMgr : public SingletonBase<LobbyMessageMgr> {
   public:
    /// Asks the server for the account of this code. The code is a credential: no log line may hold it.
    static void SendLogin(const std::string& code);

    /// From now on a new connection signs in again by itself. A second call changes nothing.
    void regNotifies();
    /// For all that the lobby shows. A line that breaks before it has come asks once more.
    void requestLists();
    void onEvent(ESceneEvent id, const Args& body);
    void onRefresh() {}

    int64_t mTime = 0;  ///< seconds, as the server last said; it does not run by itself
    /// Seconds that are left until a time of the server, below 0 once it is past. Whatever the server sends, it is a number.
    int64_t secondsUntil(int64_t time) const {
        return static_cast<int64_t>(static_cast<uint64_t>(time) - static_cast<uint64_t>(mTime));
    }
    bool mIsExitBattle = false;
    std::string mLoginCode;  ///< of the session that runs; empty for the stored one

   protected:
    void OnDestory() override;

   private:
    void S2CLogin(const std::string& body);
    void OnSocketConnect();
    bool mInitMgs = false, mWaitsForLists = false;
};
