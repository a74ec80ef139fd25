#pragma once
#include <array>
#include <optional>
#include <string>

#include "scenes/menu_scene.h"

/// The lobby: turns what the scripts ask for into requests, and the replies into what they show. Three requests whose
/// loss a player would notice are sent again after a reconnection, until their reply comes.
class LobbyScene : public MenuScene {
   public:
    void onEnable(const Args& body) override;
    void onEvent(ESceneEvent id, const Args& body) override;
    void onRefresh() override;
    void ExitLobby();
    void resetForNextPlayer();
    void InitScene() {}

    bool mInitMsg = false;  ///< the sign-in after reconnections is taken care of

   protected:
    void regNotifies() override;

   private:
    struct Pending {
        messageID id;
        std::optional<std::string> body{};
    };
    std::array<Pending, 3> mPending{{{messageID::CpowerBuy}, {messageID::CsignReGet}, {messageID::CcreateName}}};
    void setPending(messageID id, std::optional<std::string> body);
};
