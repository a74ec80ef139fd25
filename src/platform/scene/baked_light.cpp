/*
 * Interpolates the brightness of the ground from a grid of baked values, and keeps the one grid
 * that all callers share.
 */
#include "platform/scene/baked_light.h"

#include <algorithm>

float BakedLight::brightnessAt(Vec3 position) const {
    constexpr float Far = 5;  // in cells
    if (columns == 0) return 1;
    const size_t rows = brightness.size() / columns;
    const auto lastX = static_cast<float>(columns - 1), lastY = static_cast<float>(rows - 1);
    float x = (position.x - origin.x) / cellSize.x, y = (position.z - origin.y) / cellSize.y;
    if (x < -Far || y < -Far || x > lastX + Far || y > lastY + Far) return 1;
    x = std::clamp(x, 0.0f, lastX);
    y = std::clamp(y, 0.0f, lastY);
    // Stopping at the second last column and row keeps the neighbours inside the grid, which
    // therefore needs two of each. With 4 columns, x = 3 gives left 2 and partX 1.
    const size_t left = std::min(static_cast<size_t>(x), columns - 2), low = std::min(static_cast<size_t>(y), rows - 2);
    const float partX = x - static_cast<float>(left), partY = y - static_cast<float>(low);
    const auto across = [&](size_t row) {
        const float* const from = &brightness[row * columns + left];
        return from[0] + (from[1] - from[0]) * partX;
    };
    return across(low) + (across(low + 1) - across(low)) * partY;
}

BakedLight& bakedLight() {
    static BakedLight light;
    return light;
}
