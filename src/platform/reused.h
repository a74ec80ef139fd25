#pragma once
#include <cstddef>
#include <vector>

/// Memory for what comes and goes all the time: what one thing leaves the next of its size gets, so that a frame asks the system
/// for none. Main thread only. Where a tool watches who uses what is gone, it is the system's own.
struct ReusedMemory {
    static void* take(size_t size);
    static void giveBack(void* place, size_t size);

    /// For lists whose owners live for a moment.
    template <class T>
    struct For {
        using value_type = T;
        For() = default;
        template <class Other>
        For(const For<Other>&) {}
        T* allocate(size_t count) { return static_cast<T*>(take(count * sizeof(T))); }
        void deallocate(T* place, size_t count) { giveBack(place, count * sizeof(T)); }
        friend bool operator==(const For&, const For&) { return true; }
    };
};
template <class T>
using ReusedList = std::vector<T, ReusedMemory::For<T>>;
