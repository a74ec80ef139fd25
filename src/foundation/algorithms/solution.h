#pragma once
#include <cstdint>
#include <vector>

/// Returns the highest sum of values from a ring, in which no two neighbours may be picked.
struct Solution {
    static int32_t Rob(const std::vector<int32_t>& nums);
};
