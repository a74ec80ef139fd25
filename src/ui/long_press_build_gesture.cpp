/*
 * Turns the touches on a host element into the events of a long press gesture. One touch is
 * tracked at a time by its id: `begin` claims it and starts the hold timer, `onHold`, `move` and
 * `end` act only while it is claimed, and `end` or `Cancel` releases it. Two flags record whether
 * a hold or a drag has happened, which decides the events that follow.
 */
#include "ui/long_press_build_gesture.h"

#include "platform/ui/binding_helpers.h"

std::shared_ptr<LongPressBuildGesture> LongPressBuildGesture::create(ui::Element* host) {
    const auto gesture = makeRecord<LongPressBuildGesture>();
    gesture->mHost = host;
    constexpr float HoldTime = 1;
    gesture->mTimerEvent->mInterval = HoldTime;
    // The gesture owns the timer event, so a strong reference in the callback would form a cycle
    // that keeps both alive.
    gesture->mTimerEvent->mCallBack = [weak = std::weak_ptr(gesture)] {
        if (const auto self = weak.lock()) self->onHold();
    };
    gesture->Enable(true);
    return gesture;
}

void LongPressBuildGesture::Enable(bool value) {
    if (!value) stopTimer();
    if (!mHost) return;
    // Needs a `shared_ptr` that already owns the gesture, so `create` calls this only after
    // construction. It also keeps the gesture alive while the listeners that own it are removed
    // below.
    const auto self = shared_from_this();
    using Handler = void (LongPressBuildGesture::*)(ui::Event&);
    for (const auto& [type, handler] : {std::pair<const char*, Handler>{"onTouchBegin", &LongPressBuildGesture::begin},
                                        {"onTouchMove", &LongPressBuildGesture::move},
                                        {"onTouchEnd", &LongPressBuildGesture::end}}) {
        // Removing first keeps a repeated `Enable(true)` from adding a handler twice.
        mHost->on(type).remove(this);
        if (value) mHost->on(type).add(this, [self, handle = handler](ui::Event& touch) { ((*self).*handle)(touch); });
    }
}

void LongPressBuildGesture::Dispose() {
    Enable(false);
    mHost = nullptr;
}

void LongPressBuildGesture::Cancel() {
    stopTimer();
    mTouchId = -1;
}

void LongPressBuildGesture::stopTimer() {
    if (ObjectMgr* timers = ObjectMgr::GetInstance()) timers->RemoveEvent(mTimerEvent);
}

void LongPressBuildGesture::begin(ui::Event& touch) {
    if (!mCanEvent || mTouchId != -1) return;
    mAfterPress = false;
    mInClick = true;
    mTouchId = touch.touchId;
    if (mCanDrag) dispatch("onLongPressBegin", &touch);
    if (ObjectMgr* timers = ObjectMgr::GetInstance(); timers && mUsePress) {
        // The same timer event serves every touch, so the time of the previous one must be
        // cleared.
        mTimerEvent->mCurTime = 0;
        timers->AddEvent(mTimerEvent);
    }
    touch.captureTouch();
}

void LongPressBuildGesture::move(ui::Event& touch) {
    // With `mUsePress`, moves before the hold are dropped and leave `mInClick` set: a finger that
    // slides for 0.4 s and lifts still counts as a click.
    if (!mCanEvent || !mCanDrag || mTouchId != touch.touchId || (mUsePress && !mAfterPress)) return;
    mInClick = false;
    dispatch("onLongPressMove", &touch);
}

/// Runs after the hold time. The touch may have ended: after a press and release in the same frame the timer still runs,
/// because `ObjectMgr` removes timers before it adds new ones.
void LongPressBuildGesture::onHold() {
    stopTimer();
    if (mTouchId == -1) return;
    mAfterPress = true;
    mInClick = false;
    dispatch("onLongPressAction");
}

void LongPressBuildGesture::end(ui::Event& touch) {
    if (mTouchId != touch.touchId) return;
    // Comes before the check of `mCanEvent`: if events are switched off during a touch, its id is
    // still released. Otherwise `begin` would refuse every later touch.
    Cancel();
    if (!mCanEvent) return;
    if (mInClick) dispatch("onLongPressClick");
    dispatch("onLongPressEnd");
}

using namespace ui;
#define GESTURE_EVENT(name, type) \
    { #name, property(+[](LongPressBuildGesture& of) -> HandlerList& { return of.on(type); }) }

static ClassBinding<LongPressBuildGesture, Dispatcher> gesture("LongPressBuildGesture", {
    {"new", &LongPressBuildGesture::create},
    {"TRIGGER", &LongPressBuildGesture::TRIGGER},
    {"INTERVAL", &LongPressBuildGesture::INTERVAL},
    {"host", property(&LongPressBuildGesture::host)},
    {"InClick", property(&LongPressBuildGesture::InClick, &LongPressBuildGesture::setInClick)},
    {"trigger", &LongPressBuildGesture::trigger},
    {"interval", &LongPressBuildGesture::interval},
    {"holdRangeRadius", &LongPressBuildGesture::holdRangeRadius},
    {"mCanEvent", &LongPressBuildGesture::mCanEvent},
    {"mCanDrag", &LongPressBuildGesture::mCanDrag},
    {"mUsePress", &LongPressBuildGesture::mUsePress},
    {"Enable", &LongPressBuildGesture::Enable},
    {"Dispose", &LongPressBuildGesture::Dispose},
    {"Cancel", &LongPressBuildGesture::Cancel},
    GESTURE_EVENT(onBegin, "onLongPressBegin"),
    GESTURE_EVENT(onMove, "onLongPressMove"),
    GESTURE_EVENT(onPressAction, "onLongPressAction"),
    GESTURE_EVENT(onClick, "onLongPressClick"),
    GESTURE_EVENT(onEnd, "onLongPressEnd"),
});
