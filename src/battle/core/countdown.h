#pragma once
#include <algorithm>

#include "platform/loop.h"

/// Counts `timer` down and returns true when it has reached 0. A rest below `Time::Tolerance` becomes 0, because 60 frames add up
/// to a little less than a second.
inline bool countDown(float& timer, float dt) {
    timer -= dt;
    if (timer > Time::Tolerance) return false;
    timer = std::min(timer, 0.0f);
    return true;
}
/// Repeating timer: returns true when `timer` reaches 0, and restarts it with `interval` seconds. Time beyond 0 is not carried
/// over.
inline bool intervalElapsed(float& timer, float dt, float interval) {
    if (!countDown(timer, dt)) return false;
    timer = interval;
    return true;
}
/// One-shot timer: counts `timer` down and returns true from the first call that finds it at 0 or below.
inline bool delayElapsed(float& timer, float dt) {
    if (timer <= 0) return true;
    countDown(timer, dt);
    return false;
}
/// One-shot timer that reports once: returns true only in the call in which `timer` runs out, and sets it to -1.
/// Start it with 0 or more seconds.
inline bool delayJustElapsed(float& timer, float dt) {
    if (timer < 0 || !countDown(timer, dt)) return false;
    timer = -1;
    return true;
}
