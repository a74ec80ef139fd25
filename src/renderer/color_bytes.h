#pragma once
#include <algorithm>
#include <array>
#include <cstdint>

#include "platform/math.h"

/// A colour in a vertex buffer: red, green, blue, alpha.
using ColorBytes = std::array<uint8_t, 4>;

inline ColorBytes toBytes(Color color) {
    const auto part = [](float v) { return static_cast<uint8_t>(std::clamp(v, 0.0f, 1.0f) * 255 + 0.5f); };
    return {part(color.r), part(color.g), part(color.b), part(color.a)};
}
