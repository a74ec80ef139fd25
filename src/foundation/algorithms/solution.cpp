#include "foundation/algorithms/solution.h"

#include <algorithm>
#include <optional>

/// Returns the highest sum of picks that begin at `nums[first]`. The next pick is always two or three positions further.
/// `from[index]` is the highest sum that begins with `nums[index]`; it is filled from the end, which takes linear time.
static int64_t bestSum(const std::vector<int32_t>& nums, size_t first) {
    const size_t count = nums.size();
    std::vector<std::optional<int64_t>> from(count + 3);
    for (size_t index = count; index-- > first;) {
        int64_t value = nums[index];
        if (first == 0 && index == count - 1) {  // a neighbour of the first value: replaces that one if it is higher
            if (nums[0] >= nums[index]) continue;
            value -= nums[0];
        }
        from[index] = value + std::max(from[index + 2], from[index + 3]).value_or(0);
    }
    return from[first].value_or(0);
}

int32_t Solution::Rob(const std::vector<int32_t>& nums) {
    int64_t best = 0;
    if (nums.size() > 3)
        best = std::max({best, bestSum(nums, 0), bestSum(nums, 1)});
    else
        for (const int32_t value : nums) best = std::max<int64_t>(best, value);
    return static_cast<int32_t>(best);
}
