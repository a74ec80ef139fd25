#include "platform/routine.h"

#include <fmt/format.h>

#include <utility>

#include "platform/class.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/scripts/caught.h"

using Handle = std::coroutine_handle<RoutinePromise>;

Routine::~Routine() {
    if (mPromise) Handle::from_promise(*mPromise).destroy();
}

RoutinePromise::~RoutinePromise() = default;

Ref<Object> startRoutine(Component& host, Routine routine) {
    if (host.ended() || !host.object().activeInTree()) {
        logError(fmt::format("{} on {}: an inactive object starts no routine", className(host), host.object().name));
        return nullptr;
    }
    RoutinePromise* promise = std::exchange(routine.mPromise, nullptr);
    const Ref<Object> handle(promise);
    promise->begin(host);
    return handle ? handle : nullptr;
}

void RoutinePromise::begin(Component& host) {
    mHost = &host;
    mNext = host.mRoutines;
    if (mNext) mNext->mPrevious = this;
    host.mRoutines = this;
    auto& sleepers = Loop::get().mSleepers;
    mSleeper = sleepers.size();
    sleepers.push_back({.notBefore = ~0u, .routine = this});
    resume();
}

void stopRoutine(Ref<Object> routine) {
    if (auto* promise = static_cast<RoutinePromise*>(routine.get())) promise->stop();
}

void stopRoutines(Component& host) { RoutinePromise::stopAll(host); }

void RoutinePromise::stopAll(Component& host) {
    for (RoutinePromise* routine = host.mRoutines; routine;) {
        if (routine->mRunning || routine->mStopped) {
            routine->mStopped = true;
            routine = routine->mNext;
            continue;
        }
        routine->free();
        routine = host.mRoutines;  // what its end destroyed may have stopped others
    }
}

void RoutinePromise::resume() {
    if (mHasSelf && !mSelf) return stop();
    mRunning = true;
    struct AfterStep {  // also when an error that is no std::exception passes through
        RoutinePromise& routine;
        ~AfterStep() {
            routine.mRunning = false;
            if (routine.mStopped || Handle::from_promise(routine).done()) routine.free();
        }
    } afterStep{*this};
    Handle::from_promise(*this).resume();
}

void RoutinePromise::stop() {
    if (mRunning)
        mStopped = true;
    else
        free();
}

/// Unlinks first: the destructors of the routine's locals may do anything.
void RoutinePromise::free() {
    if (mPrevious)
        mPrevious->mNext = mNext;
    else
        mHost->mRoutines = mNext;
    if (mNext) mNext->mPrevious = mPrevious;
    Loop::get().mSleepers[mSleeper].routine = nullptr;
    Handles::release(*this);
    Handle::from_promise(*this).destroy();
}

/// Script errors of another kind pass: the script engine needs them to unwind.
void RoutinePromise::unhandled_exception() {
    try {
        throw;
    } catch (const std::exception& error) {
        logError(fmt::format("routine of {} on {}: {}", className(*mHost), mHost->object().name, error.what()));
        tellScripts(error);
    }
}

void RoutinePromise::sleep(uint8_t kind, double due, bool thisFrame) {
    const uint32_t frame = Loop::get().time().frame;
    Loop::get().mSleepers[mSleeper] = {due, thisFrame ? frame : frame + 1, kind, this};
}

std::suspend_always RoutinePromise::yield_value(NextFrame) {
    sleep(Frame, 0, false);
    return {};
}
std::suspend_always RoutinePromise::yield_value(EndOfFrame) {
    sleep(FrameEnd, 0, !Loop::get().mPainted);
    return {};
}
std::suspend_always RoutinePromise::yield_value(Seconds wait) {
    sleep(Time, Loop::get().time().now + wait.time, false);
    return {};
}
std::suspend_always RoutinePromise::yield_value(Until wait) {
    mTest = std::move(wait.test);
    sleep(Condition, 0, false);
    return {};
}

bool Loop::isDue(const Sleeper& sleeper) {
    if (sleeper.kind == RoutinePromise::Time) return sleeper.due <= mTime.now + Time::Early;
    if (sleeper.kind != RoutinePromise::Condition) return true;
    // A condition is a step of its routine: it may stop it, or destroy its host.
    RoutinePromise& routine = *sleeper.routine;
    if (routine.mHasSelf && !routine.mSelf) return true;
    bool holds = false;
    routine.mRunning = true;
    const bool fine = guarded("condition of a routine", [&] { holds = routine.mTest(); });
    routine.mRunning = false;
    if (!fine || routine.mStopped) {
        routine.free();
        return false;
    }
    return holds;
}

void Loop::runRoutines(bool endOfFrame) {
    for (size_t i = 0, count = mSleepers.size(); i < count; ++i) {
        const Sleeper sleeper = mSleepers[i];
        if (!sleeper.routine || sleeper.notBefore > mTime.frame) continue;
        if ((sleeper.kind == RoutinePromise::FrameEnd) == endOfFrame && isDue(sleeper)) sleeper.routine->resume();
    }
    if (!endOfFrame) return;
    size_t kept = 0;
    for (Sleeper& sleeper : mSleepers) {
        if (!sleeper.routine) continue;
        sleeper.routine->mSleeper = kept;
        mSleepers[kept++] = sleeper;
    }
    mSleepers.resize(kept);
}
