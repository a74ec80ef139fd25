#pragma once
#include "foundation/singleton.h"

/// Sends the event `SendAppflyerPointEvent` of the game and its scripts to the attribution service.
class AppflyerMgr : public SingletonScriptBehaviour<AppflyerMgr> {
   public:
    bool mGetConversionData = false;  ///< set by a scene to get the callbacks below
    void initData();

   protected:
    // Callbacks of the service about the advertisement or link that led to the installation. The game only logs them.
    virtual void onConversionDataSuccess(const std::string& data);
    virtual void onConversionDataFail(const std::string& error);
    virtual void onAppOpenAttribution(const std::string& data);
    virtual void onAppOpenAttributionFailure(const std::string& error);
    void onDestroy() override;
};
