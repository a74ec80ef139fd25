/*
 * Runs coroutines piece by piece on behalf of a host component. Starting one links it into the
 * host's list, gives it an entry in Loop::mWaitingCoroutines and runs it to its first co_yield.
 * Each co_yield rewrites that entry with what to wait for, and Loop::runCoroutines() resumes those
 * that are due. A coroutine that is running cannot be destroyed, so stopping it then only sets a
 * mark, and free() follows once control has returned.
 */
#include "platform/coroutine.h"

#include <fmt/format.h>

#include <utility>

#include "platform/class.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/scripts/report_error.h"

using Handle = std::coroutine_handle<CoroutinePromise>;

// startCoroutine() takes the promise out, so a started coroutine is left to free().
Coroutine::~Coroutine() {
    if (mPromise) Handle::from_promise(*mPromise).destroy();
}

CoroutinePromise::~CoroutinePromise() = default;

Ref<Object> startCoroutine(Component& host, Coroutine coroutine) {
    if (host.isDestroyed() || !host.object().activeInHierarchy()) {
        logError(fmt::format("{} on {}: cannot start a coroutine on an inactive object", className(host), host.object().name));
        return nullptr;
    }
    CoroutinePromise* promise = std::exchange(coroutine.mPromise, nullptr);
    // Taken before begin(), which can run the coroutine to its end and free it; the bare pointer
    // would then dangle.
    const Ref<Object> handle(promise);
    promise->begin(host);
    return handle ? handle : nullptr;
}

void CoroutinePromise::begin(Component& host) {
    mHost = &host;
    mNext = host.mCoroutines;
    if (mNext) mNext->mPrevious = this;
    host.mCoroutines = this;
    // The entry must exist before resume(), because suspend() and free() write to it by index.
    auto& waiting = Loop::get().mWaitingCoroutines;
    mWaitIndex = waiting.size();
    waiting.push_back({.firstFrame = ~0u, .promise = this});  // not due before the first co_yield sets what it waits for
    resume();
}

void stopCoroutine(Ref<Object> coroutine) {
    // The cast is unchecked, so the handle must come from startCoroutine().
    if (auto* promise = static_cast<CoroutinePromise*>(coroutine.get())) promise->stop();
}

void stopCoroutines(Component& host) { CoroutinePromise::stopAll(host); }

void CoroutinePromise::stopAll(Component& host) {
    for (CoroutinePromise* coroutine = host.mCoroutines; coroutine;) {
        if (coroutine->mRunning || coroutine->mStopped) {
            coroutine->mStopped = true;
            coroutine = coroutine->mNext;
            continue;
        }
        coroutine->free();
        coroutine = host.mCoroutines;  // destructors of its locals can have stopped others
    }
}

void CoroutinePromise::resume() {
    // The promise may be gone when this returns, so callers must not touch it afterwards.
    if (mHasSelf && !mSelf) return stop();
    mRunning = true;
    struct Finish {  // runs for exceptions that are no std::exception, too
        CoroutinePromise& coroutine;
        ~Finish() {
            coroutine.mRunning = false;
            // final_suspend() keeps an ended coroutine's frame, so done() can still be asked and
            // free() destroys it.
            if (coroutine.mStopped || Handle::from_promise(coroutine).done()) coroutine.free();
        }
    } finish{*this};
    Handle::from_promise(*this).resume();
}

void CoroutinePromise::stop() {
    if (mRunning)
        mStopped = true;
    else
        free();
}

/// Unlinks the coroutine first, because the destructors of its locals can start and stop others.
void CoroutinePromise::free() {
    if (mPrevious)
        mPrevious->mNext = mNext;
    else
        mHost->mCoroutines = mNext;
    if (mNext) mNext->mPrevious = mPrevious;
    // Cleared, not erased, so that the indices of the other entries stay valid.
    Loop::get().mWaitingCoroutines[mWaitIndex].promise = nullptr;
    HandleTable::release(*this);
    // Must come last, since the promise lies in the memory this frees.
    Handle::from_promise(*this).destroy();
}

/// Logs the exception that ended the coroutine. The script engine unwinds with exceptions of its own, which must pass.
void CoroutinePromise::unhandled_exception() {
    try {
        throw;
    } catch (const std::exception& error) {
        logError(fmt::format("coroutine of {} on {}: {}", className(*mHost), mHost->object().name, error.what()));
        reportScriptError(error);
    }
}

// A wait begun in frame 10 gets firstFrame 11, or 10 with `thisFrame`. So even Seconds(0) waits
// for the next frame.
void CoroutinePromise::suspend(uint8_t kind, double due, bool thisFrame) {
    const uint32_t frame = Loop::get().time().frame;
    Loop::get().mWaitingCoroutines[mWaitIndex] = {due, thisFrame ? frame : frame + 1, kind, this};
}

std::suspend_always CoroutinePromise::yield_value(NextFrame) {
    suspend(UntilNextFrame, 0, false);
    return {};
}
std::suspend_always CoroutinePromise::yield_value(EndOfFrame) {
    suspend(UntilEndOfFrame, 0, !Loop::get().mIsRendered);
    return {};
}
std::suspend_always CoroutinePromise::yield_value(Seconds wait) {
    suspend(UntilTime, Loop::get().time().now + wait.time, false);
    return {};
}
std::suspend_always CoroutinePromise::yield_value(Until wait) {
    mTest = std::move(wait.test);
    suspend(UntilCondition, 0, false);
    return {};
}

bool Loop::isDue(const WaitingCoroutine& waiting) {
    if (waiting.kind == CoroutinePromise::UntilTime) return waiting.due <= mTime.now + Time::Tolerance;
    if (waiting.kind != CoroutinePromise::UntilCondition) return true;
    // The condition runs as a part of the coroutine, because it can stop the coroutine or destroy its host.
    CoroutinePromise& coroutine = *waiting.promise;
    // The condition may use `this`, so it must not run once that object is gone.
    if (coroutine.mHasSelf && !coroutine.mSelf) return true;  // resume() then ends the coroutine
    bool isMet = false;
    coroutine.mRunning = true;
    const bool succeeded = tryRun("condition of a coroutine", [&] { isMet = coroutine.mTest(); });
    coroutine.mRunning = false;
    // Returning false keeps runCoroutines() from resuming the freed promise.
    if (!succeeded || coroutine.mStopped) {
        coroutine.free();
        return false;
    }
    return isMet;
}

void Loop::runCoroutines(bool endOfFrame) {
    // The count is fixed first: coroutines started meanwhile have already run to their first
    // co_yield.
    for (size_t i = 0, count = mWaitingCoroutines.size(); i < count; ++i) {
        // A copy, because resuming can overwrite the entry or make the vector reallocate.
        const WaitingCoroutine waiting = mWaitingCoroutines[i];
        if (!waiting.promise || waiting.firstFrame > mTime.frame) continue;
        // Conditions are tested only in the pass that is not the end of the frame.
        if ((waiting.kind == CoroutinePromise::UntilEndOfFrame) == endOfFrame && isDue(waiting)) waiting.promise->resume();
    }
    if (!endOfFrame) return;
    // With the second of three entries ended, the third moves from index 2 to 1 and its mWaitIndex
    // follows. The order is kept.
    size_t remaining = 0;  // removes the entries of ended coroutines
    for (WaitingCoroutine& waiting : mWaitingCoroutines) {
        if (!waiting.promise) continue;
        waiting.promise->mWaitIndex = remaining;
        mWaitingCoroutines[remaining++] = waiting;
    }
    mWaitingCoroutines.resize(remaining);
}
