#pragma once
#include <functional>

#include "foundation/singleton.h"

/// Keeps the loading screen up for a least time, so that it does not flash: who has finished loading hands over what
/// follows, which also closes the screen.
class LoadingHelper : public SingletonBase<LoadingHelper> {
   public:
    void BeginLoading(int32_t delay);  ///< milliseconds
    /// Runs `next` now or at the end of the least time; a later call in that time replaces it.
    void CloseLoading(std::function<void()> next);

   private:
    std::function<void()> mCallBack;
    bool mWait = false;
    int32_t mWaitId = 0;  // an older wait never ends a newer one
};
