#pragma once
#include <vector>

#include "platform/math.h"

/// Light that was baked for a scene: how bright it is over its ground, one number every few metres.
struct BakedLight {
    Vec2 origin;                     ///< x and z of the first number
    Vec2 cellSize{1, 1};                ///< metres to the next one, and to the next row
    size_t columns = 0;             ///< 0 without such a light
    std::vector<float> brightness;  ///< 1 changes nothing

    /// Between the numbers it goes over smoothly. Far away from all of them it is 1.
    float brightnessAt(Vec3 place) const;
};
BakedLight& bakedLight();
