#include "platform/memory_pool.h"

#include <memory_resource>

static std::pmr::memory_resource& memory() {
#ifdef __SANITIZE_ADDRESS__
    return *std::pmr::new_delete_resource();
#else
    static auto& pool = *new std::pmr::unsynchronized_pool_resource;  // never destroyed: static objects can still use it
    return pool;
#endif
}
void* MemoryPool::allocateBytes(size_t size) { return memory().allocate(size); }
void MemoryPool::freeBytes(void* block, size_t size) { memory().deallocate(block, size); }
