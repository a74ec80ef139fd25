#pragma once
#include <algorithm>
#include <vector>

#include "platform/error.h"

struct ListUtil {
    /// Whether `count` items from `off` on lie in a list of `total`.
    static bool CheckRange(int total, int off, int count) {
        return total >= 0 && off >= 0 && count >= 0 && off <= total - count && (off < total || total == 0);
    }
    /// The last place of `item` among `count` items from `index` on, -1 without one.
    template <class T>
    static int LastIndexOf(const std::vector<T>& list, const T& item, int index, int count) {
        if (!CheckRange(static_cast<int>(list.size()), index, count)) throw RangeError("no such part of the list");
        for (int at = index + count - 1; at >= index; --at)
            if (list[static_cast<size_t>(at)] == item) return at;
        return -1;
    }
    template <class T>
    static int LastIndexOf(const std::vector<T>& list, const T& item, int index = 0) {
        return LastIndexOf(list, item, index, static_cast<int>(list.size()) - index);
    }
    /// Takes up to `num` items off the end and gives the number of those left.
    template <class T>
    static int RemoveNum(std::vector<T>& list, int num) {
        list.resize(list.size() - std::min(list.size(), static_cast<size_t>(std::max(num, 0))));
        return static_cast<int>(list.size());
    }
};
