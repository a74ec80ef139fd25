#pragma once

/// Counts down; true where it runs out, and begins again then with nothing carried over.
inline bool intervalElapsed(float& timer, float dt, float again) {
    if ((timer -= dt) > 0) return false;
    timer = again;
    return true;
}
/// Counts down once; true from the step on that finds nothing left.
inline bool delayElapsed(float& timer, float dt) {
    if (timer <= 0) return true;
    timer -= dt;
    return false;
}
/// Counts from 0 or more down; true in the step in which it ends, once, and below 0 from then on.
inline bool delayJustElapsed(float& timer, float dt) {
    if (timer < 0 || (timer -= dt) > 0) return false;
    timer = -1;
    return true;
}

