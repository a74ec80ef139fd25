/*
 * Starts a timer when loading begins and holds back the callback of `CloseLoading` until it fires;
 * after that, callbacks run at once.
 */
#include "flow/loading_helper.h"

#include "foundation/notify_mgr.h"

void LoadingHelper::BeginLoading(int32_t delay) {
    mWait = true;
    mCallBack = nullptr;
    // The cast keeps the fraction: 1500 becomes 1.5, where integer division would give 1.
    Loop::get().delay(static_cast<float>(delay) / 1000, this, [this, wait = ++mWaitId] {
        if (wait != mWaitId) return;
        mWait = false;
        // The member is emptied before the call, so a callback that `next` itself stores is not
        // wiped afterwards.
        if (const auto next = std::exchange(mCallBack, nullptr)) next();
    });
    NotifyMgr::GetInstance().SendMsg(GameEvent::OpenLoadingUI);
}

void LoadingHelper::CloseLoading(std::function<void()> next) {
    if (mWait)
        mCallBack = std::move(next);
    else
        next();
}
