#include "net/inbox.h"

std::optional<Frame> Inbox::take() {
    if (mLeft.empty()) {
        if (mBlocks.Count() == 0) return std::nullopt;
        mBlock = mBlocks.Dequeue();
        mLeft = mBlock.all;
    }
    return takeFrame(mLeft);
}
