#include "foundation/solution.h"

#include <algorithm>
#include <optional>

/// The next pick is two or three places further on. Walks from the end, so that a long ring takes no longer than its
/// length: `from` has the best sum of a row that begins with a value, and nothing where none may begin.
static int64_t bestSum(const std::vector<int32_t>& nums, size_t first) {
    const size_t count = nums.size();
    std::vector<std::optional<int64_t>> from(count + 3);
    for (size_t key = count; key-- > first;) {
        int64_t value = nums[key];
        if (first == 0 && key == count - 1) {  // the neighbour of the first value can only take its place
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
