#include "ui/buttons.h"

#include "foundation/utils.h"
#include "platform/class_binding.h"

// ------------------------------------------------------------------ click detection

void ButtonBase::OnPointerDown(PointerEvent* event) {
    if (!event) throw ArgumentNullError("the event must not be null");
    if (!ClickImmediate && mClickTaskQueue.currentTask()) return;
    downPos = event->position;
    bOnPress = true;
}

void ButtonBase::OnPointerUp(PointerEvent* event) {
    if (!event) throw ArgumentNullError("the event must not be null");
    if (!std::exchange(bOnPress, false)) return;
    const Vec2 offset = event->position - downPos;
    if (offset.x * offset.x + offset.y * offset.y >= MaxClickDisSqr) return;
    if (ClickImmediate)
        OnClickEvent.Invoke();
    else
        BeginClickTask();
}

void ButtonBase::onEnable() {
    mClickTaskQueue.Clear();
    bOnPress = false;
}

bool ButtonBase::BeginClickTask() {
    if (mClickTaskQueue.currentTask()) return false;
    mClickCurTime = 0;
    mClickTaskQueue.AppendTasks({ClickTask});
    return true;
}

void ButtonBase::HandleTask() {
    if (mClickTaskQueue.currentTask()) HandleClickTask();
}

bool ButtonBase::HandleClickTask() {
    if (mClickCurTime < ResponseTime) {
        mClickCurTime += loop().time().dt;
        return false;
    }
    mClickCurTime = 0;
    mClickTaskQueue.DoneCurrentTask();
    OnClickEvent.Invoke();
    return true;
}

// ------------------------------------------------------------------ animation

void AnimatedButton::OnPointerDown(PointerEvent* event) {
    ButtonBase::OnPointerDown(event);
    if (bOnPress) BeginDownAnimation();
}
void AnimatedButton::OnPointerUp(PointerEvent* event) {
    if (!bOnPress) return;
    ButtonBase::OnPointerUp(event);
    BeginUpAnimation();
}

void AnimatedButton::play(Task task, const Curve& curve) {
    if (!ControlRoot || DownCure.keys.size() < 2) return;
    mTaskQueue.Clear();
    if (curve.keys.empty()) return resetTarget();
    mTaskQueue.AppendTasks({task});
    ShowTime = curve.lastTime();
    mCurShowTime = 0;
    applyStart(task);
}
void AnimatedButton::BeginDownAnimation() { play(Down, DownCure); }
void AnimatedButton::BeginUpAnimation() { play(Up, UpCure); }

/// Uses unscaled time, so that buttons are animated while the game is paused.
void AnimatedButton::HandleTask() {
    ButtonBase::HandleTask();
    const auto task = static_cast<Task>(mTaskQueue.currentTask());
    if (task == None) return;
    mCurShowTime = std::min(mCurShowTime + loop().time().unscaledDt, ShowTime);
    if (mCurShowTime >= ShowTime) mTaskQueue.Clear();
    if (ControlRoot) applyFactor(task, (task == Down ? DownCure : UpCure).evaluate(mCurShowTime));
}

void AnimatedButton::onEnable() {
    ButtonBase::onEnable();
    mTaskQueue.Clear();
}
void AnimatedButton::onDisable() {
    if (ControlRoot) resetTarget();
    mTaskQueue.Clear();
}

void ButtonMove::onAwake() {
    if (ControlRoot) OriginPos = ControlRoot->transform().localPosition();
}
void ButtonMove::applyStart(Task task) {
    ControlRoot->transform().setLocalPosition(task == Down ? OriginPos : DownTargetPos);
}
void ButtonMove::applyFactor(Task task, float factor) {
    ControlRoot->transform().setLocalPosition((task == Down ? DownTargetPos : OriginPos) * factor);
}
void ButtonMove::resetTarget() { ControlRoot->transform().setLocalPosition(OriginPos); }

void ButtonScale::applyStart(Task task) {
    const Curve& curve = task == Down ? DownCure : UpCure;
    applyFactor(task, curve.evaluate(curve.keys[0].time));
}
void ButtonScale::applyFactor(Task, float factor) { ControlRoot->transform().setLocalScale({factor, factor, factor}); }

// ------------------------------------------------------------------ fading image

void ButtonScaleAlpha::showImage(bool shown) {
    if (mTargetImage) Utils::SetActiveSafe(&mTargetImage->object(), shown);
}
void ButtonScaleAlpha::onStart() {
    if (mTargetImage) mSourceColor = mCurColor = mTargetImage->color;
}
void ButtonScaleAlpha::onEnable() {
    showImage(false);
    ButtonScale::onEnable();
}
bool ButtonScaleAlpha::BeginClickTask() {
    if (!ButtonScale::BeginClickTask()) return false;
    showImage(true);
    mCurColor = mSourceColor;
    if (mTargetImage) mTargetImage->color = mCurColor;
    return true;
}
bool ButtonScaleAlpha::HandleClickTask() {
    const bool clicked = ButtonScale::HandleClickTask();
    mCurColor.a = ClickAlphaCurve.evaluate(mClickCurTime);
    if (mTargetImage) mTargetImage->color = mCurColor;
    if (clicked) showImage(false);
    return clicked;
}

// ------------------------------------------------------------------ forwarding clicks to scripts

void ClickForwarder::Click() {
    if (const auto callback = onClick) callback();  // a copy, because the callback may replace `onClick`
}
void ClickForwarder::SetActiveSafe(bool bEnable) { Utils::SetActiveSafe(&object(), bEnable); }
void ClickForwarder::onStart() {
    if (Signal<>* clicks = source())
        clicks->AddListener([self = Ref<ClickForwarder>(this)] {
            if (self) self->Click();
        });
}
Signal<>* ButtonExt::source() const {
    auto* button = object().get<ButtonBase>();
    return button ? &button->OnClickEvent : nullptr;
}
Signal<>* ButtonExt2::source() const {
    auto* button = object().get<canvas::Button>();
    return button ? &button->onClick : nullptr;
}

static ClassBinding<ButtonBase, Component> buttonBase("ButtonBase", {
    {"OnPointerDown", &ButtonBase::OnPointerDown},
    {"OnPointerUp", &ButtonBase::OnPointerUp},
    {"OnPointerClick", &ButtonBase::OnPointerClick},
    {"DownCure", &ButtonBase::DownCure},
    {"UpCure", &ButtonBase::UpCure},
    {"HaveDowCure", &ButtonBase::HaveDowCure},
    {"HaveUpCure", &ButtonBase::HaveUpCure},
    {"ControlRoot", &ButtonBase::ControlRoot},
    {"OnClickEvent", property(+[](ButtonBase& b) -> Signal<>& { return b.OnClickEvent; })},
    {"ClickImmediate", &ButtonBase::ClickImmediate},
    {"ResponseTime", &ButtonBase::ResponseTime},
    {"MaxClickDisSqr", &ButtonBase::MaxClickDisSqr},
});
static ClassBinding<AnimatedButton, ButtonBase> animatedButton("AnimatedButton", {
    {"BeginDownAnimation", &AnimatedButton::BeginDownAnimation},
    {"BeginUpAnimation", &AnimatedButton::BeginUpAnimation},
});
static ClassBinding<ButtonMove, AnimatedButton> buttonMove("ButtonMove", {{"DownTargetPos", &ButtonMove::DownTargetPos}});
static ClassBinding<ButtonScale, AnimatedButton> buttonScale("ButtonScale", {});
static ClassBinding<ButtonScaleAlpha, ButtonScale> buttonScaleAlpha("ButtonScaleAlpha", {
    {"ClickAlphaCurve", &ButtonScaleAlpha::ClickAlphaCurve},
    {"mTargetImage", &ButtonScaleAlpha::mTargetImage},
});
static std::vector<Member> forwarderMembers() {
    return {{"onClick", &ClickForwarder::onClick},
            {"Click", &ClickForwarder::Click},
            {"SetActiveSafe", &ClickForwarder::SetActiveSafe}};
}
static ClassBinding<ButtonExt, Component> buttonExt("ButtonExt", forwarderMembers());
static ClassBinding<ButtonExt2, Component> buttonExt2("ButtonExt2", forwarderMembers());
