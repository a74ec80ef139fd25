#pragma once
#include <functional>

#include "foundation/singleton.h"
#include "platform/coroutine.h"

/// Loads the game's data at the start: the word list and the first table at once, then one table a frame.
class ConfigMgr : public SingletonBase<ConfigMgr> {
   public:
    /// `loaded` is called one frame after the last table. A table that cannot be read ends the load: the log says why,
    /// and `loaded` is never called. A missing file is an empty table.
    void initConfigs(Component& host, std::function<void()> loaded);
    bool failed() const { return mFailed; }

   private:
    Coroutine initDfa();
    Coroutine loadConfigs(std::function<void()> loaded);
    bool mFailed = false;
};

/// Lists that the battle keeps beside the tables. The room `battle` provides it.
void makeBattleLists();
