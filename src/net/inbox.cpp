#include "net/inbox.h"

std::optional<Frame> Inbox::take() {
    if (mLeft.empty()) {
        if (mBlocks.Count() == 0) return std::nullopt;
        mBlock = mBlocks.Dequeue();
        mLeft = mBlock.all;
        mWaiting -= mLeft.size();
    }
    return takeFrame(mLeft);
}

bool Inbox::holds(uint16_t id) const {
    const auto isIn = [id](std::string_view messages) {
        while (!messages.empty())
            if (takeFrame(messages)->id == id) return true;
        return false;
    };
    return isIn(mLeft) || mBlocks.Any([&](const Frames& block) { return isIn(block.all); });
}
