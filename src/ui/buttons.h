#pragma once
#include "foundation/singleton.h"
#include "foundation/task_queue.h"
#include "platform/ui/canvas.h"

/// Decides what a click is: a press and a release close together. The click is raised at once or after a moment.
class ButtonBase : public ScriptBehaviour, public PointerHandler {
   public:
    Curve DownCure, UpCure;  ///< seconds to a factor, for the buttons that move
    bool HaveDowCure = true, HaveUpCure = true;  ///< for the scripts
    Ref<SceneObject> ControlRoot;                ///< what moves
    Signal<> OnClickEvent;
    bool ClickImmediate = true;
    float ResponseTime = 0.2f;                   ///< seconds until a delayed click
    static inline float MaxClickDisSqr = 1200;   ///< squared pixels between press and release

    void OnPointerDown(PointerEvent* event) override;
    void OnPointerUp(PointerEvent* event) override;
    void OnPointerClick(PointerEvent*) override {}
    void update() override { HandleTask(); }

   protected:
    void onEnable() override;
    virtual void HandleTask();
    virtual bool HandleClickTask();
    virtual bool BeginClickTask();

    bool bOnPress = false;
    float mClickCurTime = 0;

   private:
    static constexpr int ClickTask = 100;
    TaskQueue<int> mClickTaskQueue;
    Vec2 downPos;
};

/// Moves its control root along a curve while it is pressed, and back along another one.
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
    virtual void applyStart(Task task) = 0;              ///< where the motion starts
    virtual void applyFactor(Task task, float factor) = 0; ///< what the curve says now
    virtual void resetTarget() = 0;

   private:
    void play(Task task, const Curve& curve);
    TaskQueue<int> mTaskQueue;
    float ShowTime = 0, mCurShowTime = 0;
};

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

class ButtonScale : public AnimatedButton {
   protected:
    void applyStart(Task task) override;
    void applyFactor(Task task, float factor) override;
    void resetTarget() override { applyFactor(Up, 1); }
};

/// Also fades a picture while a delayed click is on its way.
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

/// Hands the clicks of the button beside it to one function of the scripts.
class ClickForwarder : public ScriptBehaviour {
   public:
    std::function<void()> onClick;
    void Click();
    void SetActiveSafe(bool bEnable);

   protected:
    void onStart() override;
    void onDestroy() override { onClick = nullptr; }
    virtual Signal<>* source() const = 0;
};
class ButtonExt : public ClickForwarder {
   protected:
    Signal<>* source() const override;  ///< of a ButtonBase
};
class ButtonExt2 : public ClickForwarder {
   protected:
    Signal<>* source() const override;  ///< of the canvas's own button
};
