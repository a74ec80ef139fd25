#pragma once
#include <functional>

#include "foundation/singleton.h"
#include "platform/coroutine.h"

/// Loads the game's tables and the profanity filter at the start: one table in each frame.
class ConfigMgr : public SingletonBase<ConfigMgr> {
   public:
    /// Starts the coroutines that load the data on `host`. Calls `loaded` one frame after the last table. An invalid
    /// table ends the loading: the error is logged and `loaded` is never called. A missing file gives an empty table.
    void initConfigs(Component& host, std::function<void()> loaded);
    bool failed() const { return mFailed; }  ///< an invalid table has ended the loading

   private:
    Coroutine initDfa();
    Coroutine loadConfigs(std::function<void()> loaded);
    bool mFailed = false;
};

/// Initialises constant lists of the battle that are not in tables. Implemented in `battle`.
void initBattleConstants();
