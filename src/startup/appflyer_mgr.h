#pragma once
#include "foundation/singleton.h"

/// Tells the attribution service what the game and its scripts report through `SendAppflyerPointEvent`.
class AppflyerMgr : public SingletonScriptBehaviour<AppflyerMgr> {
   public:
    void initData();

   protected:
    void onDestroy() override;
};
