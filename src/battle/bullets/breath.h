#pragma once
#include <algorithm>

/// The radius of a ring that opens and closes, with a pause at either end.
struct Breath {
    float radius = 0, least = 0, most = 0;
    float way = 1, rests = 0;  ///< out or in, after so many seconds

    void step(float dt, float speed, float pause) {
        if (rests > 0) return void(rests -= dt);
        radius = std::clamp(radius + way * speed * dt, least, std::max(least, most));
        if (way > 0 ? radius < most : radius > least) return;
        way = -way;
        rests = pause;
    }
};
