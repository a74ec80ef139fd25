/*
 * Unpacks the blocks from the network thread one packet at a time and can look through the waiting
 * packets without removing any.
 */
#include "net/receive_queue.h"

std::optional<Packet> ReceiveQueue::pop() {
    if (mUnread.empty()) {
        if (mBlocks.Count() == 0) return std::nullopt;
        mCurrentBlock = mBlocks.Dequeue();
        mUnread = mCurrentBlock.bytes;
        // The block is subtracted as a whole, before its packets are taken.
        mQueuedBytes -= mUnread.size();
    }
    return takePacket(mUnread);
}

bool ReceiveQueue::contains(uint16_t id) const {
    const auto isIn = [id](std::string_view packets) {
        while (!packets.empty())
            if (takePacket(packets)->id == id) return true;
        return false;
    };
    return isIn(mUnread) || mBlocks.Any([&](const PacketBlock& block) { return isIn(block.bytes); });
}
