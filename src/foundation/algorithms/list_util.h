#pragma once
#include <algorithm>
#include <vector>

#include "platform/error.h"

struct ListUtil {
    /// Returns whether a list of `total` items contains the range of `count` items from `off` on.
    static bool CheckRange(int total, int off, int count) {
        return total >= 0 && off >= 0 && count >= 0 && off <= total - count && (off < total || total == 0);
    }
    /// Returns the last index of `item` among the `count` items from `index` on, or -1.
    template <class T>
    static int LastIndexOf(const std::vector<T>& list, const T& item, int index, int count) {
        if (!CheckRange(static_cast<int>(list.size()), index, count)) throw RangeError("the range is outside of the list");
        for (int at = index + count - 1; at >= index; --at)
            if (list[static_cast<size_t>(at)] == item) return at;
        return -1;
    }
    template <class T>
    static int LastIndexOf(const std::vector<T>& list, const T& item, int index = 0) {
        return LastIndexOf(list, item, index, static_cast<int>(list.size()) - index);
    }
    /// Removes up to `num` items from the end and returns the number of remaining ones.
    template <class T>
    static int RemoveNum(std::vector<T>& list, int num) {
        list.resize(list.size() - std::min(list.size(), static_cast<size_t>(std::max(num, 0))));
        return static_cast<int>(list.size());
    }
};
