#pragma once
#include <cstddef>
#include <vector>

/// Memory for what comes and goes all the time: what one thing leaves the next of its size gets, so that a frame asks the system
/// for none. Main thread only. Where a tool watches who uses what is gone, it is the system's own.
struct MemoryPool {
    static void* allocateBytes(size_t size);
    static void freeBytes(void* place, size_t size);

    /// For lists whose owners live for a moment.
    template <class T>
    struct Allocator {
        using value_type = T;
        Allocator() = default;
        template <class Other>
        Allocator(const Allocator<Other>&) {}
        T* allocate(size_t count) { return static_cast<T*>(allocateBytes(count * sizeof(T))); }
        void deallocate(T* place, size_t count) { freeBytes(place, count * sizeof(T)); }
        friend bool operator==(const Allocator&, const Allocator&) { return true; }
    };
};
template <class T>
using PooledVector = std::vector<T, MemoryPool::Allocator<T>>;
