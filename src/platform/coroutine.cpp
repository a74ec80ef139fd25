#include "platform/coroutine.h"

#include <fmt/format.h>

#include <utility>

#include "platform/class.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/scripts/report_error.h"

using Handle = std::coroutine_handle<CoroutinePromise>;

Coroutine::~Coroutine() {
    if (mPromise) Handle::from_promise(*mPromise).destroy();
}

CoroutinePromise::~CoroutinePromise() = default;

Ref<Object> startCoroutine(Component& host, Coroutine routine) {
    if (host.isDestroyed() || !host.object().activeInHierarchy()) {
        logError(fmt::format("{} on {}: an inactive object starts no routine", className(host), host.object().name));
        return nullptr;
    }
    CoroutinePromise* promise = std::exchange(routine.mPromise, nullptr);
    const Ref<Object> handle(promise);
    promise->begin(host);
    return handle ? handle : nullptr;
}

void CoroutinePromise::begin(Component& host) {
    mHost = &host;
    mNext = host.mRoutines;
    if (mNext) mNext->mPrevious = this;
    host.mRoutines = this;
    auto& sleepers = Loop::get().mWaitingCoroutines;
    mWaitIndex = sleepers.size();
    sleepers.push_back({.firstFrame = ~0u, .routine = this});
    resume();
}

void stopCoroutine(Ref<Object> routine) {
    if (auto* promise = static_cast<CoroutinePromise*>(routine.get())) promise->stop();
}

void stopCoroutines(Component& host) { CoroutinePromise::stopAll(host); }

void CoroutinePromise::stopAll(Component& host) {
    for (CoroutinePromise* routine = host.mRoutines; routine;) {
        if (routine->mRunning || routine->mStopped) {
            routine->mStopped = true;
            routine = routine->mNext;
            continue;
        }
        routine->free();
        routine = host.mRoutines;  // what its end destroyed may have stopped others
    }
}

void CoroutinePromise::resume() {
    if (mHasSelf && !mSelf) return stop();
    mRunning = true;
    struct AfterStep {  // also when an error that is no std::exception passes through
        CoroutinePromise& routine;
        ~AfterStep() {
            routine.mRunning = false;
            if (routine.mStopped || Handle::from_promise(routine).done()) routine.free();
        }
    } afterStep{*this};
    Handle::from_promise(*this).resume();
}

void CoroutinePromise::stop() {
    if (mRunning)
        mStopped = true;
    else
        free();
}

/// Unlinks first: the destructors of the routine's locals may do anything.
void CoroutinePromise::free() {
    if (mPrevious)
        mPrevious->mNext = mNext;
    else
        mHost->mRoutines = mNext;
    if (mNext) mNext->mPrevious = mPrevious;
    Loop::get().mWaitingCoroutines[mWaitIndex].routine = nullptr;
    HandleTable::release(*this);
    Handle::from_promise(*this).destroy();
}

/// Script errors of another kind pass: the script engine needs them to unwind.
void CoroutinePromise::unhandled_exception() {
    try {
        throw;
    } catch (const std::exception& error) {
        logError(fmt::format("routine of {} on {}: {}", className(*mHost), mHost->object().name, error.what()));
        reportScriptError(error);
    }
}

void CoroutinePromise::suspendUntil(uint8_t kind, double due, bool thisFrame) {
    const uint32_t frame = Loop::get().time().frame;
    Loop::get().mWaitingCoroutines[mWaitIndex] = {due, thisFrame ? frame : frame + 1, kind, this};
}

std::suspend_always CoroutinePromise::yield_value(NextFrame) {
    suspendUntil(Frame, 0, false);
    return {};
}
std::suspend_always CoroutinePromise::yield_value(EndOfFrame) {
    suspendUntil(FrameEnd, 0, !Loop::get().mIsRendered);
    return {};
}
std::suspend_always CoroutinePromise::yield_value(Seconds wait) {
    suspendUntil(Time, Loop::get().time().now + wait.time, false);
    return {};
}
std::suspend_always CoroutinePromise::yield_value(Until wait) {
    mTest = std::move(wait.test);
    suspendUntil(Condition, 0, false);
    return {};
}

bool Loop::isDue(const WaitingCoroutine& sleeper) {
    if (sleeper.kind == CoroutinePromise::Time) return sleeper.due <= mTime.now + Time::Tolerance;
    if (sleeper.kind != CoroutinePromise::Condition) return true;
    // A condition is a step of its routine: it may stop it, or destroy its host.
    CoroutinePromise& routine = *sleeper.routine;
    if (routine.mHasSelf && !routine.mSelf) return true;
    bool holds = false;
    routine.mRunning = true;
    const bool fine = tryRun("condition of a routine", [&] { holds = routine.mTest(); });
    routine.mRunning = false;
    if (!fine || routine.mStopped) {
        routine.free();
        return false;
    }
    return holds;
}

void Loop::runRoutines(bool endOfFrame) {
    for (size_t i = 0, count = mWaitingCoroutines.size(); i < count; ++i) {
        const WaitingCoroutine sleeper = mWaitingCoroutines[i];
        if (!sleeper.routine || sleeper.firstFrame > mTime.frame) continue;
        if ((sleeper.kind == CoroutinePromise::FrameEnd) == endOfFrame && isDue(sleeper)) sleeper.routine->resume();
    }
    if (!endOfFrame) return;
    size_t kept = 0;
    for (WaitingCoroutine& sleeper : mWaitingCoroutines) {
        if (!sleeper.routine) continue;
        sleeper.routine->mWaitIndex = kept;
        mWaitingCoroutines[kept++] = sleeper;
    }
    mWaitingCoroutines.resize(kept);
}
