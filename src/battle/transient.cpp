#include "battle/transient.h"

#include <memory_resource>

#include "platform/class.h"
#include "platform/log.h"

void logFailure(const Object& who, const std::exception& error) {
    const std::string name = className(who);
    logRepeating(name + ": " + error.what(), name);
}

void Transient::Release() {
    if (std::exchange(mIsOver, true)) return;
    if (mList) mList->forget(*this);
    try {
        end();
    } catch (const std::exception& error) {
        logFailure(*this, error);
    }
    for (HeldThing* held = mHeld; held; held = held->mNext) held->giveBack();
    Handles::release(*this);
    Loop::get().bury(std::unique_ptr<Object>(this));
}

/// What is over leaves its memory to the next one of its size, except where a tool watches who uses what is gone.
static std::pmr::memory_resource& memory() {
#ifdef __SANITIZE_ADDRESS__
    return *std::pmr::new_delete_resource();
#else
    static auto& pool = *new std::pmr::unsynchronized_pool_resource;  // objects may outlive this file's statics
    return pool;
#endif
}
void* Transient::operator new(size_t size) { return memory().allocate(size); }
void Transient::operator delete(void* place, size_t size) { memory().deallocate(place, size); }
