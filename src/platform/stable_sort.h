#pragma once
#include <algorithm>
#include <utility>
#include <vector>

// Sorting for comparisons that are no strict weak ordering: some criteria of the game's lists apply only when both
// items have a value. `std::sort` is undefined for these. The functions below end with any comparison, and keep every
// item.

/// Sorts by `before`. Equal items keep their order.
template <class T, class Before>
void stableSort(std::vector<T>& items, Before before) {
    const size_t count = items.size();
    std::vector<T> merged;
    for (size_t width = 1; width < count; width *= 2) {
        merged.clear();
        merged.reserve(count);
        for (size_t left = 0; left < count; left += 2 * width) {
            const size_t middle = std::min(left + width, count), end = std::min(middle + width, count);
            size_t a = left, b = middle;
            while (a < middle && b < end) merged.push_back(std::move(before(items[b], items[a]) ? items[b++] : items[a++]));
            while (a < middle) merged.push_back(std::move(items[a++]));
            while (b < end) merged.push_back(std::move(items[b++]));
        }
        items.swap(merged);
    }
}

/// Inserts an item into a sorted list, after all items equal to it.
template <class T, class Before>
void insertSorted(std::vector<T>& items, T item, Before before) {
    size_t first = 0, last = items.size();
    while (first < last) {
        const size_t middle = (first + last) / 2;
        if (before(item, items[middle]))
            last = middle;
        else
            first = middle + 1;
    }
    items.insert(items.begin() + static_cast<ptrdiff_t>(first), std::move(item));
}
