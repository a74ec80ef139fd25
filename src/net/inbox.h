#pragma once
#include <optional>
#include <string_view>

#include "foundation/safed_queue.h"
#include "net/frame.h"

/// Carries messages from the network's thread to the main thread, in blocks as they were read: many small ones come at
/// the cost of one.
class Inbox {
   public:
    void add(Frames messages) { mBlocks.Enqueue(std::move(messages)); }  ///< network thread
    std::optional<Frame> take();  ///< the oldest; its body is good until the next call
    bool empty() const { return mLeft.empty() && mBlocks.Count() == 0; }

   private:
    SafedQueue<Frames> mBlocks;
    Frames mBlock;           // the one that is being taken out
    std::string_view mLeft;  // of it
};
