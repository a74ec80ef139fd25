#pragma once
#include <atomic>
#include <optional>
#include <string_view>

#include "foundation/safed_queue.h"
#include "net/frame.h"

/// Carries messages from the network's thread to the main thread, in blocks as they were read: many small ones come at
/// the cost of one.
class Inbox {
   public:
    void add(Frames messages) {  ///< network thread
        mWaiting += messages.all.size();
        mBlocks.Enqueue(std::move(messages));
    }
    std::optional<Frame> take();  ///< the oldest; its body is good until the next call
    bool holds(uint16_t id) const;  ///< a message of this kind
    bool full() const { return mWaiting > Most; }

   private:
    static constexpr size_t Most = size_t{16} << 20;  // bytes
    std::atomic<size_t> mWaiting = 0;
    SafedQueue<Frames> mBlocks;
    Frames mBlock;           // the one that is being taken out
    std::string_view mLeft;  // of it
};
