#pragma once
#include <string>

#include "flow/scene_event.h"
#include "foundation/singleton.h"

/// Keeps the server's time, signs in again after each reconnection, and sends the requests of the guide in every scene.
class LobbyMessageMgr : public SingletonBase<LobbyMessageMgr> {
   public:
    /// Sends the sign-in request with the code of an account. The code is a credential: never log it.
    static void SendLogin(const std::string& code);

    /// Registers the listeners that sign in again after a reconnection. A second call changes nothing.
    void regNotifies();
    /// Requests all data that the lobby shows. If the connection is lost before everything has arrived, requests it
    /// again after the reconnection.
    void requestLists();
    void onEvent(ESceneEvent id, const Args& body);
    void onRefresh() {}

    int64_t mTime = 0;  ///< the server's time in seconds, as last reported; does not advance in between
    /// Returns the seconds until a time of the server, negative if it has passed. Unsigned arithmetic, because the
    /// server may send any value and a signed overflow is undefined.
    int64_t secondsUntil(int64_t time) const {
        return static_cast<int64_t>(static_cast<uint64_t>(time) - static_cast<uint64_t>(mTime));
    }
    bool mIsExitBattle = false;  ///< the lobby was entered from a battle; for scripts
    std::string mLoginCode;  ///< of the current session; if empty, the stored account is used

   private:
    void S2CLogin(const std::string& body);
    void OnSocketConnect();
    bool mInitMgs = false;        // the listeners are registered
    bool mWaitsForLists = false;  // some of the lists of `requestLists` have not arrived
};
