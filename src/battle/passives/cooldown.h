#pragma once
#include "platform/loop.h"

/// Lets something happen, and not again for so many seconds. They pass while the battle stands still, too.
class Cooldown {
   public:
    bool tryStart(float seconds) {
        const double now = Loop::get().time().now;
        if (mNextTime > now) return false;
        mNextTime = now + static_cast<double>(seconds);
        return true;
    }

   private:
    double mNextTime = 0;
};
