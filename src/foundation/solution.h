#pragma once
#include <cstdint>
#include <vector>

/// The best sum of values picked from a ring in which no two picked ones are neighbours.
struct Solution {
    static int32_t Rob(const std::vector<int32_t>& nums);
};
