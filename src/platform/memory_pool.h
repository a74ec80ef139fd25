#pragma once
#include <cstddef>
#include <vector>

/// A memory pool for short-lived objects. A freed block serves the next allocation of its size, so that a frame allocates
/// nothing from the system. Main thread only. Builds with the address sanitizer use the system's allocator, which lets the
/// sanitizer find uses after free.
struct MemoryPool {
    static void* allocateBytes(size_t size);
    static void freeBytes(void* block, size_t size);

    /// A standard allocator on the pool, for containers in short-lived objects.
    template <class T>
    struct Allocator {
        using value_type = T;
        Allocator() = default;
        template <class Other>
        Allocator(const Allocator<Other>&) {}
        T* allocate(size_t count) { return static_cast<T*>(allocateBytes(count * sizeof(T))); }
        void deallocate(T* block, size_t count) { freeBytes(block, count * sizeof(T)); }
        friend bool operator==(const Allocator&, const Allocator&) { return true; }
    };
};
template <class T>
using PooledVector = std::vector<T, MemoryPool::Allocator<T>>;
