#pragma once
#include <array>
#include <optional>
#include <string>

#include "scenes/menu_scene.h"

/// The lobby scene. Sends the requests of the scripts to the server and passes the replies to managers and scripts. Three
/// requests whose loss the player would notice are sent again after each reconnection until the reply arrives.
class LobbyScene : public MenuScene {
   public:
    void onEnable(const Args& body) override;
    void onEvent(ESceneEvent id, const Args& body) override;
    void onRefresh() override;
    void ExitLobby();
    void resetForNextPlayer();
    void InitScene() {}

    bool mInitMsg = false;  ///< whether `LobbyMessageMgr` signs in after reconnections

   protected:
    void regNotifies() override;

   private:
    struct Pending {
        messageID id;
        std::optional<std::string> body{};  // empty unless the request is waiting for its reply
    };
    std::array<Pending, 3> mPending{{{messageID::CpowerBuy}, {messageID::CsignReGet}, {messageID::CcreateName}}};
    void setPending(messageID id, std::optional<std::string> body);
};
