#pragma once
#include "foundation/singleton.h"

/// Tells the attribution service what the game and its scripts report through `SendAppflyerPointEvent`.
class AppflyerMgr : public SingletonScriptBehaviour<AppflyerMgr> {
   public:
    bool mGetConversionData = false;  ///< a scene may want to hear where the player came from
    void initData();

   protected:
    // What the service then tells; the game makes nothing of it but a line of the log.
    virtual void onConversionDataSuccess(const std::string& data);
    virtual void onConversionDataFail(const std::string& error);
    virtual void onAppOpenAttribution(const std::string& data);
    virtual void onAppOpenAttributionFailure(const std::string& error);
    void onDestroy() override;
};
