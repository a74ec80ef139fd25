#pragma once
#include <algorithm>
#include <atomic>
#include <deque>
#include <mutex>
#include <thread>

#include "platform/error.h"

/// A thread-safe queue from worker threads to the main thread. Keeps the order of each producer. Uses a spin lock,
/// because the lock is held for a single queue operation only.
template <class T>
class SafedQueue {
   public:
    void Enqueue(T item) {
        std::lock_guard hold(mLock);
        mQueue.push_back(std::move(item));
    }
    /// Throws if the queue is empty. Check `Count` first, which is safe as long as only one thread dequeues.
    T Dequeue() {
        std::lock_guard hold(mLock);
        if (mQueue.empty()) throw InvalidOperation("the queue is empty");
        T item = std::move(mQueue.front());
        mQueue.pop_front();
        return item;
    }
    int Count() const {
        std::lock_guard hold(mLock);
        return static_cast<int>(mQueue.size());
    }
    /// Returns whether any item matches. `predicate` runs under the lock, so it must be fast.
    template <class Predicate>
    bool Any(Predicate predicate) const {
        std::lock_guard hold(mLock);
        return std::any_of(mQueue.begin(), mQueue.end(), predicate);
    }
    void Clear() {
        std::deque<T> removed;  // destroyed after the lock is released
        std::lock_guard hold(mLock);
        removed.swap(mQueue);
    }

   private:
    struct SpinLock {
        std::atomic_flag taken;
        void lock() {
            while (taken.test_and_set(std::memory_order_acquire)) std::this_thread::yield();
        }
        void unlock() { taken.clear(std::memory_order_release); }
    };
    mutable SpinLock mLock;
    std::deque<T> mQueue;
};
