#pragma once
#include <algorithm>
#include <atomic>
#include <deque>
#include <mutex>
#include <thread>

#include "platform/error.h"

/// Carries things from worker threads to the main thread, in the order in which each thread put them in. The lock spins:
/// it is held for one step of the queue only.
template <class T>
class SafedQueue {
   public:
    void Enqueue(T item) {
        std::lock_guard hold(mLock);
        mQueue.push_back(std::move(item));
    }
    /// An empty queue throws; the one thread that takes things out asks for `Count` first.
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
    /// True once `fits` says so of one of them. They cannot leave meanwhile, so it is to be quick.
    template <class Predicate>
    bool Any(Predicate predicate) const {
        std::lock_guard hold(mLock);
        return std::any_of(mQueue.begin(), mQueue.end(), predicate);
    }
    void Clear() {
        std::deque<T> gone;  // freed after the lock is open again
        std::lock_guard hold(mLock);
        gone.swap(mQueue);
    }

   private:
    struct SpinLock {
        std::atomic_flag taken;
        void lock() {
            while (taken.test_and_set(std::memory_order_acquire)) std::this_thread::yield();  // to whoever holds it
        }
        void unlock() { taken.clear(std::memory_order_release); }
    };
    mutable SpinLock mLock;
    std::deque<T> mQueue;
};
