#include "foundation/algorithms/solution.h"

#include <algorithm>
#include <optional>

/// Returns the highest sum that includes `nums[first]`. After a pick, the next one is two or three positions further.
/// `from[key]` is the highest sum that begins with `nums[key]`; it is filled from the end, which takes linear time.
static int64_t bestSum(const std::vector<int32_t>& nums, size_t first) {
    const size_t count = nums.size();
    std::vector<std::optional<int64_t>> from(count + 3);
    for (size_t key = count; key-- > first;) {
        int64_t value = nums[key];
        if (first == 0 && key == count - 1) {  // a neighbour of the first value: can only replace it
            if (nums[0] >= nums[key]) continue;
            value -= nums[0];
        }
        from[key] = value + std::max(from[key + 2], from[key + 3]).value_or(0);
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
