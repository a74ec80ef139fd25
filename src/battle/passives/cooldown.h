#pragma once
#include "platform/loop.h"

/// A cooldown in real time: it continues while the battle is paused.
class Cooldown {
   public:
    /// Returns true and starts the cooldown, or returns false while it is running.
    bool tryStart(float seconds) {
        const double now = Loop::get().time().now;
        if (mNextTime > now) return false;
        mNextTime = now + static_cast<double>(seconds);
        return true;
    }

   private:
    double mNextTime = 0;
};
