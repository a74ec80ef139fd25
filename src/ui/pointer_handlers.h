#pragma once
#include "foundation/singleton.h"
#include "platform/ui/canvas.h"

// Components that pass pointer and UI events to script functions.

/// Base of components that react to drags. By itself it ignores them.
class DragBase : public ScriptBehaviour, public PointerHandler {};

/// Marks an object as a joystick for scripts, which move the hero themselves.
class Joystick : public ScriptBehaviour {};

class DragHander : public DragBase {
   public:
    std::function<void(PointerEvent*, int32_t)> mAction;  ///< second argument: 0 begin, 1 move, 2 end of the drag
    void OnBeginDrag(PointerEvent* event) override { callAction(event, 0); }
    void OnDrag(PointerEvent* event) override { callAction(event, 1); }
    void OnEndDrag(PointerEvent* event) override { callAction(event, 2); }

   protected:
    void onDestroy() override { mAction = nullptr; }

   private:
    void callAction(PointerEvent* event, int32_t step);
};

/// Calls a script function when the slider on the same object changes.
class DragSlider : public ScriptBehaviour {
   public:
    std::function<void()> mAction;
    void ChngedValue(float value);
    void SetActiveSafe(bool bEnable);

   protected:
    void onStart() override;
    void onDestroy() override { mAction = nullptr; }
};

class PointerDownHander : public ScriptBehaviour, public PointerHandler {
   public:
    std::function<void(PointerEvent*)> mAction;
    void OnPointerDown(PointerEvent* event) override;

   protected:
    void onDestroy() override { mAction = nullptr; }
};
class PointerUpHander : public ScriptBehaviour, public PointerHandler {
   public:
    std::function<void(PointerEvent*)> mAction;
    void OnPointerUp(PointerEvent* event) override;

   protected:
    void onDestroy() override { mAction = nullptr; }
};

/// A toggle that calls a script function when it changes.
class ToggleExt : public canvas::Toggle {
   public:
    std::function<void(bool)> OnValueChange;
    void onStart() override;
};

/// Scales its object along a curve and changes a text during that animation.
class TextChangeScale : public ScriptBehaviour {
   public:
    Ref<Transform> mTarget;   ///< unused by the C++ code, accessed by scripts
    Ref<canvas::Text> mText;  ///< the text that changes
    Curve mCurve;             ///< scale by seconds
    float mChangeTime = 0.3f; ///< seconds from the start of the curve until the text changes
    void ChangeScale(const std::string& content);
    void update() override;

   protected:
    virtual float CureValue(float time) const { return mCurve.evaluate(time); }

   private:
    bool mInChange = false, mHaveChangeContent = false;
    float mcurTime = 0, mMaxTime = 0;
    std::string mContent;
};

/// An icon that can be dragged. Passes its `index`, and its original position `mCenterPos`, to script functions.
class BuildHander : public ScriptBehaviour, public PointerHandler {
   public:
    Ref<canvas::Image> mIcon;  ///< unused by the C++ code, accessed by scripts
    std::function<void(RectTransform*, int32_t)> mPointDownAction;
    std::function<void(PointerEvent*, Vec2)> mDragAction;  ///< also called for the press
    std::function<void(PointerEvent*, Vec2)> mPointUpAction;
    Vec2 mCenterPos;
    int32_t index = 0;

    void OnDrag(PointerEvent* event) override;
    void OnPointerUp(PointerEvent* event) override;
    void OnPointerDown(PointerEvent* event) override;

   protected:
    void onAwake() override { mCenterPos = RectTransform::of(object()).anchoredPosition(); }
    void onDestroy() override;
};
