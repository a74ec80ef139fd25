#pragma once
#include "platform/loop.h"

// Timers count as elapsed `Time::Tolerance` early: 60 frames add up to a little less than a second.

/// Repeating timer: counts `timer` down and returns true when it reaches 0. Restarts it with `interval` seconds;
/// time beyond 0 is not carried over.
inline bool intervalElapsed(float& timer, float dt, float interval) {
    if ((timer -= dt) > Time::Tolerance) return false;
    timer = interval;
    return true;
}
/// One-shot timer: counts `timer` down and returns true from the first call that finds it at 0 or below.
inline bool delayElapsed(float& timer, float dt) {
    if (timer <= Time::Tolerance) return true;
    timer -= dt;
    return false;
}
/// One-shot timer that reports once: returns true only in the call in which `timer` runs out, and sets it to -1.
/// Start it with 0 or more seconds.
inline bool delayJustElapsed(float& timer, float dt) {
    if (timer < 0 || (timer -= dt) > Time::Tolerance) return false;
    timer = -1;
    return true;
}
