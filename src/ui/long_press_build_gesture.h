#pragma once
#include "foundation/object_mgr.h"
#include "platform/loop.h"
#include "platform/ui/ui.h"

/// Detects long presses and drags on a UI element. Dispatches `onLongPressBegin`, `onLongPressAction` after a hold of one
/// second, `onLongPressMove` while dragging, `onLongPressClick` after a touch without hold or drag, and `onLongPressEnd`.
/// The host's touch listeners own the gesture while it is enabled.
class LongPressBuildGesture : public ui::Dispatcher, public std::enable_shared_from_this<LongPressBuildGesture> {
   public:
    static std::shared_ptr<LongPressBuildGesture> create(ui::Element* host);
    static inline float TRIGGER = 1.5f, INTERVAL = 1;

    ui::Element* host() const { return mHost.get(); }
    bool InClick() const { return mInClick; }
    void setInClick(bool click) { mInClick = click; }
    bool mCanEvent = true;  ///< false: ignores all touches
    bool mCanDrag = true;   ///< false: no `onLongPressBegin` and `onLongPressMove`
    bool mUsePress = true;  ///< dragging starts after the hold; false: at once, and there is no hold
    float trigger = TRIGGER, interval = INTERVAL;  ///< unused by the C++ code, accessed by scripts
    int32_t holdRangeRadius = 50;                  ///< unused by the C++ code, accessed by scripts

    void Enable(bool value);
    void Dispose();
    void Cancel();  ///< ignores the rest of the touch, without `onLongPressEnd`

   private:
    void begin(ui::Event& touch);
    void move(ui::Event& touch);
    void end(ui::Event& touch);
    void onHold();
    void stopTimer();
    Ref<ui::Element> mHost;
    int mTouchId = -1;
    bool mInClick = true, mAfterPress = false;  // neither hold nor drag so far; hold detected
    std::shared_ptr<TimerEvent> mTimerEvent = makeRecord<TimerEvent>();
};
