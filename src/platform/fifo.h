#pragma once
#include <utility>
#include <vector>

/// A first-in, first-out queue in a ring buffer. The buffer never shrinks, so a queue in constant use allocates nothing.
template <class T>
class Fifo {
   public:
    bool empty() const { return mCount == 0; }
    size_t size() const { return mCount; }
    void push(T item) {
        if (mCount == mRing.size()) grow();
        mRing[(mFirst + mCount++) % mRing.size()] = std::move(item);
    }
    T& front() { return mRing[mFirst]; }
    T pop() {
        T item = std::exchange(mRing[mFirst], T());
        mFirst = (mFirst + 1) % mRing.size();
        --mCount;
        return item;
    }

   private:
    void grow() {
        std::vector<T> more(std::max<size_t>(8, mRing.size() * 2));
        for (size_t i = 0; i < mCount; ++i) more[i] = std::move(mRing[(mFirst + i) % mRing.size()]);
        mRing.swap(more);
        mFirst = 0;
    }
    std::vector<T> mRing;
    size_t mFirst = 0, mCount = 0;
};
