#pragma once
#include "platform/loop.h"

/// Starts a cooldown and returns true, or returns false while one is running. `readyAt` is the loop time at which it ends, so the
/// cooldown continues while the battle is paused.
inline bool tryStartCooldown(double& readyAt, float seconds) {
    const double now = Loop::get().time().now;
    if (readyAt > now) return false;
    readyAt = now + static_cast<double>(seconds);
    return true;
}
