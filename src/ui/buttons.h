#pragma once
#include "foundation/singleton.h"
#include "foundation/task_queue.h"
#include "platform/ui/canvas.h"

/// Detects clicks: a press and a release close together. Raises `OnClickEvent` at once or after `ResponseTime`.
class ButtonBase : public ScriptBehaviour, public PointerHandler {
   public:
    Curve DownCure, UpCure;  ///< animation after press and release: a factor by seconds, see `AnimatedButton`
    bool HaveDowCure = true, HaveUpCure = true;  ///< unused by the C++ code, accessed by scripts
    Ref<SceneObject> ControlRoot;                ///< the object that is animated
    Signal<> OnClickEvent;
    bool ClickImmediate = true;
    float ResponseTime = 0.2f;                   ///< delay in seconds if `ClickImmediate` is false
    static inline float MaxClickDisSqr = 1200;   ///< limit of the distance between press and release, in squared pixels

    void OnPointerDown(PointerEvent* event) override;
    void OnPointerUp(PointerEvent* event) override;
    void OnPointerClick(PointerEvent*) override {}
    void update() override { HandleTask(); }

   protected:
    void onEnable() override;
    virtual void HandleTask();       ///< runs in each frame
    virtual bool HandleClickTask();  ///< waits for `ResponseTime`; true when it has raised the click
    virtual bool BeginClickTask();   ///< starts a delayed click; false if one is pending

    bool bOnPress = false;
    float mClickCurTime = 0;

   private:
    static constexpr int ClickTask = 100;
    TaskQueue<int> mClickTaskQueue;
    Vec2 downPos;
};

/// Animates `ControlRoot` along `DownCure` after a press and along `UpCure` after the release.
class AnimatedButton : public ButtonBase {
   public:
    void OnPointerDown(PointerEvent* event) override;
    void OnPointerUp(PointerEvent* event) override;
    void BeginDownAnimation();
    void BeginUpAnimation();

   protected:
    enum Task { None, Down = 1, Up = 2 };
    void onEnable() override;
    void onDisable() override;
    void HandleTask() override;
    virtual void applyStart(Task task) = 0;                 ///< sets the first state of the animation
    virtual void applyFactor(Task task, float factor) = 0;  ///< applies the current value of the curve
    virtual void resetTarget() = 0;                         ///< puts `ControlRoot` into its normal state

   private:
    void play(Task task, const Curve& curve);
    TaskQueue<int> mTaskQueue;
    float ShowTime = 0, mCurShowTime = 0;  // seconds: length of the animation, time since its start
};

/// Moves `ControlRoot` to `DownTargetPos` after a press and to its original position after the release. During the animation
/// these positions are multiplied by the value of the curve.
class ButtonMove : public AnimatedButton {
   public:
    Vec3 DownTargetPos{0, -10, 0};

   protected:
    void onAwake() override;
    void applyStart(Task task) override;
    void applyFactor(Task task, float factor) override;
    void resetTarget() override;

   private:
    Vec3 OriginPos;
};

/// Scales `ControlRoot`.
class ButtonScale : public AnimatedButton {
   protected:
    void applyStart(Task task) override;
    void applyFactor(Task task, float factor) override;
    void resetTarget() override { applyFactor(Up, 1); }
};

/// Also shows `mTargetImage` while a delayed click is pending, with the opacity of `ClickAlphaCurve`.
class ButtonScaleAlpha : public ButtonScale {
   public:
    Curve ClickAlphaCurve;
    Ref<canvas::Image> mTargetImage;

   protected:
    void onStart() override;
    void onEnable() override;
    bool HandleClickTask() override;
    bool BeginClickTask() override;

   private:
    void showImage(bool shown);
    Color mSourceColor, mCurColor;
};

/// Calls one script function for each click of the button on the same object.
class ClickForwarder : public ScriptBehaviour {
   public:
    std::function<void()> onClick;
    void Click();
    void SetActiveSafe(bool bEnable);

   protected:
    void onStart() override;
    void onDestroy() override { onClick = nullptr; }
    virtual Signal<>* source() const = 0;  ///< the button's click signal; null without a button
};
/// Forwards the clicks of a `ButtonBase`.
class ButtonExt : public ClickForwarder {
   protected:
    Signal<>* source() const override;
};
/// Forwards the clicks of a `canvas::Button`.
class ButtonExt2 : public ClickForwarder {
   protected:
    Signal<>* source() const override;
};
