#include "ui/long_press_build_gesture.h"

#include "platform/ui/binding_helpers.h"

std::shared_ptr<LongPressBuildGesture> LongPressBuildGesture::create(ui::Element* host) {
    const auto made = std::make_shared<LongPressBuildGesture>();
    made->mHost = host;
    constexpr float HoldTime = 1;
    made->mTimerEvent->mInterval = HoldTime;
    made->mTimerEvent->mCallBack = [gesture = std::weak_ptr(made)] {
        if (const auto alive = gesture.lock()) alive->onHold();
    };
    made->Enable(true);
    return made;
}

void LongPressBuildGesture::Enable(bool value) {
    if (!mHost) return;
    const auto self = shared_from_this();  // the host may be the last that holds it
    using Act = void (LongPressBuildGesture::*)(ui::Event&);
    for (const auto& [type, handler] : {std::pair<const char*, Act>{"onTouchBegin", &LongPressBuildGesture::begin},
                                     {"onTouchMove", &LongPressBuildGesture::move},
                                     {"onTouchEnd", &LongPressBuildGesture::end}}) {
        mHost->on(type).remove(this);
        if (value) mHost->on(type).add(this, [self, act = handler](ui::Event& touch) { ((*self).*act)(touch); });
    }
    if (!value) stopTimer();
}

void LongPressBuildGesture::Dispose() {
    const auto self = shared_from_this();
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
        mTimerEvent->mCurTime = 0;
        timers->AddEvent(mTimerEvent);
    }
    touch.captureTouch();
}

void LongPressBuildGesture::move(ui::Event& touch) {
    if (!mCanEvent || !mCanDrag || mTouchId != touch.touchId || (mUsePress && !mAfterPress)) return;
    mInClick = false;
    dispatch("onLongPressMove", &touch);
}

/// A tap within one frame leaves the timer running, because timers are removed before others are added.
void LongPressBuildGesture::onHold() {
    stopTimer();
    if (mTouchId == -1) return;
    mAfterPress = true;
    mInClick = false;
    dispatch("onLongPressAction");
}

void LongPressBuildGesture::end(ui::Event& touch) {
    if (!mCanEvent || mTouchId != touch.touchId) return;
    Cancel();
    if (mInClick) dispatch("onLongPressClick");
    dispatch("onLongPressEnd");
}

using namespace ui;
#define GESTURE_EVENT(name, type) \
    { #name, property(+[](LongPressBuildGesture& of) -> Listener& { return of.on(type); }) }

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
