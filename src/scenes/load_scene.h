#pragma once
#include "scenes/sign_in_scene.h"
#include "startup/launch_view.h"

/// The first scene after the start: consent, resource update, loading of tables, texts and scripts, and the first
/// sign-in.
class LoadScene : public SignInScene {
   public:
    void onEnable(const Args& body) override;
    void onDisable() override;
    void onEvent(ESceneEvent id, const Args& body) override;

   protected:
    void regNotifies() override;
    void EnterLobby() override;
    void saveExternalAccount(const std::string& userId) override;
    void reportMilestone(const char* analytics, const char* attribution) override;

   private:
    void onHotUpdateOver();
    Ref<LaunchView> mView;
};
