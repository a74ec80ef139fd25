#pragma once
#include <vector>

#include "platform/math.h"

/// The baked light of a scene: the brightness of its ground on a regular grid.
struct BakedLight {
    Vec2 origin;                    ///< x and z of the first grid point
    Vec2 cellSize{1, 1};            ///< metres between columns and between rows
    size_t columns = 0;             ///< 0 if the scene has no baked light
    std::vector<float> brightness;  ///< by row; 1 leaves colours unchanged

    /// Returns the brightness at a world position, interpolated between grid points; 1 at more than five cells from the
    /// grid.
    float brightnessAt(Vec3 position) const;
};
/// The baked light of the current scene.
BakedLight& bakedLight();
