#pragma once
#include <atomic>
#include <optional>
#include <string_view>

#include "foundation/safed_queue.h"
#include "net/packet.h"

/// Carries messages from the network's thread to the main thread, in blocks as they were read: many small ones come at
/// the cost of one.
class ReceiveQueue {
   public:
    void push(PacketBlock messages) {  ///< network thread
        mQueuedBytes += messages.bytes.size();
        mBlocks.Enqueue(std::move(messages));
    }
    std::optional<Packet> pop();  ///< the oldest; its body is good until the next call
    bool contains(uint16_t id) const;  ///< a message of this kind
    bool isFull() const { return mQueuedBytes > MaxBytes; }

   private:
    static constexpr size_t MaxBytes = size_t{16} << 20;  // bytes
    std::atomic<size_t> mQueuedBytes = 0;
    SafedQueue<PacketBlock> mBlocks;
    PacketBlock mCurrentBlock;           // the one that is being taken out
    std::string_view mUnread;  // of it
};
