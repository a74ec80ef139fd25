#pragma once
#include <functional>

#include "foundation/singleton.h"

/// Keeps the loading screen open for a minimum time, so that it does not flicker.
class LoadingHelper : public SingletonBase<LoadingHelper> {
   public:
    void BeginLoading(int32_t delay);  ///< opens the loading screen for at least `delay` milliseconds
    /// Calls `next` as soon as the minimum time has passed; `next` has to close the screen (`GameEvent::CloseLoadingUI`).
    /// Another call before that replaces `next`, and `BeginLoading` discards it.
    void CloseLoading(std::function<void()> next);

   private:
    std::function<void()> mCallBack;
    bool mWait = false;
    int32_t mWaitId = 0;  // of the latest `BeginLoading`; the timers of earlier ones are ignored
};
