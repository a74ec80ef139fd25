#pragma once
#include <atomic>
#include <optional>
#include <string_view>

#include "foundation/safed_queue.h"
#include "net/packet.h"

/// The queue of received packets from the network thread to the main thread. Transfers them in the blocks in which they
/// were read, so that many small packets need a single lock.
class ReceiveQueue {
   public:
    void push(PacketBlock packets) {  ///< network thread
        mQueuedBytes += packets.bytes.size();
        mBlocks.Enqueue(std::move(packets));
    }
    /// Removes the oldest packet. Its body is valid until the next call. Main thread.
    std::optional<Packet> pop();
    bool contains(uint16_t id) const;                        ///< main thread
    bool isFull() const { return mQueuedBytes > MaxBytes; }  ///< any thread

   private:
    static constexpr size_t MaxBytes = size_t{16} << 20;
    std::atomic<size_t> mQueuedBytes = 0;
    SafedQueue<PacketBlock> mBlocks;
    PacketBlock mCurrentBlock;  // the block that `pop` reads from
    std::string_view mUnread;   // its remaining packets
};
