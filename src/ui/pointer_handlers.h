#pragma once
#include "foundation/singleton.h"
#include "platform/ui/canvas.h"

// Small components that hand what the player does to functions of the scripts.

class DragBase : public ScriptBehaviour, public PointerHandler {};

class DragHander : public DragBase {
   public:
    std::function<void(PointerEvent*, int32_t)> mAction;  ///< with 0 at the begin, 1 for each step, 2 at the end
    void OnBeginDrag(PointerEvent* event) override { callAction(event, 0); }
    void OnDrag(PointerEvent* event) override { callAction(event, 1); }
    void OnEndDrag(PointerEvent* event) override { callAction(event, 2); }

   protected:
    void onDestroy() override { mAction = nullptr; }

   private:
    void callAction(PointerEvent* event, int32_t step);
};

/// Follows the slider on its object.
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

class ToggleExt : public canvas::Toggle {
   public:
    std::function<void(bool)> OnValueChange;
    void onStart() override;
};

/// Shows another text in the middle of a pulse.
class TextChangeScale : public ScriptBehaviour {
   public:
    Ref<Transform> mTarget;
    Ref<canvas::Text> mText;
    Curve mCurve;             ///< seconds to a scale
    float mChangeTime = 0.3f; ///< seconds into the pulse
    void ChangeScale(const std::string& content);
    void update() override;

   protected:
    virtual float CureValue(float time) const { return mCurve.evaluate(time); }

   private:
    bool mInChange = false, mHaveChangeContent = false;
    float mcurTime = 0, mMaxTime = 0;
    std::string mContent;
};

/// An icon that can be dragged: says which one it is and where it belongs.
class BuildHander : public ScriptBehaviour, public PointerHandler {
   public:
    Ref<canvas::Image> mIcon;
    std::function<void(RectTransform*, int32_t)> mPointDownAction;
    std::function<void(PointerEvent*, Vec2)> mDragAction;  ///< a press counts as the first step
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
