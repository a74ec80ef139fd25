#pragma once
#include "foundation/object_mgr.h"
#include "platform/ui/ui.h"

/// Tells what a finger does on an element: begin, a hold of one second, drag steps after it, a click when it let go
/// before, and the end. It lives while it is enabled or somebody holds it.
class LongPressBuildGesture : public ui::Dispatcher, public std::enable_shared_from_this<LongPressBuildGesture> {
   public:
    static std::shared_ptr<LongPressBuildGesture> create(ui::Element* host);
    static inline float TRIGGER = 1.5f, INTERVAL = 1;

    ui::Element* host() const { return mHost.get(); }
    bool InClick() const { return mInClick; }
    void setInClick(bool click) { mInClick = click; }
    bool mCanEvent = true;  ///< touches count at all
    bool mCanDrag = true;   ///< begin and steps are told
    bool mUsePress = true;  ///< the hold counts, and steps only after it
    float trigger = TRIGGER, interval = INTERVAL;  ///< for the scripts
    int32_t holdRangeRadius = 50;                  ///< the same

    void Enable(bool value);
    void Dispose();
    void Cancel();  ///< forgets the touch without an end

   private:
    void begin(ui::Event& touch);
    void move(ui::Event& touch);
    void end(ui::Event& touch);
    void onHold();
    void stopTimer();
    Ref<ui::Element> mHost;
    int mTouchId = -1;
    bool mInClick = true, mAfterPress = false;
    std::shared_ptr<TimerEvent> mTimerEvent = std::make_shared<TimerEvent>();
};
