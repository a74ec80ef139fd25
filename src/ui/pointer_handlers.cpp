#include "ui/pointer_handlers.h"

#include "foundation/utils.h"
#include "platform/class_binding.h"

void DragHander::callAction(PointerEvent* event, int32_t step) {
    if (mAction) mAction(event, step);
}

void DragSlider::onStart() {
    if (auto* slider = object().get<canvas::Slider>())
        slider->onValueChanged.AddListener([self = Ref<DragSlider>(this)](float value) {
            if (self) self->ChngedValue(value);
        });
}
void DragSlider::ChngedValue(float) {
    if (mAction) mAction();
}
void DragSlider::SetActiveSafe(bool bEnable) { Utils::SetActiveSafe(&object(), bEnable); }

void PointerDownHander::OnPointerDown(PointerEvent* event) {
    if (mAction) mAction(event);
}
void PointerUpHander::OnPointerUp(PointerEvent* event) {
    if (mAction) mAction(event);
}

void ToggleExt::onStart() {
    onValueChanged.AddListener([this](bool on) {
        if (OnValueChange) OnValueChange(on);
    });
}

void TextChangeScale::ChangeScale(const std::string& content) {
    mContent = content;
    mInChange = true;
    mHaveChangeContent = false;
    mcurTime = 0;
    mMaxTime = mCurve.lastTime();
}
void TextChangeScale::update() {
    if (!mInChange) return;
    mcurTime = std::min(mcurTime + loop().time().dt, mMaxTime);
    if (!mHaveChangeContent && mcurTime >= mChangeTime) {
        if (mText) mText->text = mContent;
        mHaveChangeContent = true;
    }
    const float scale = CureValue(mcurTime);
    transform().setLocalScale({scale, scale, scale});
    if (mcurTime >= mMaxTime) mInChange = false;
}

void BuildHander::OnPointerDown(PointerEvent* event) {
    if (mPointDownAction) mPointDownAction(&RectTransform::of(object()), index);
    OnDrag(event);
}
void BuildHander::OnDrag(PointerEvent* event) {
    if (mDragAction) mDragAction(event, mCenterPos);
}
void BuildHander::OnPointerUp(PointerEvent* event) {
    if (mPointUpAction) mPointUpAction(event, mCenterPos);
}
void BuildHander::onDestroy() {
    mPointDownAction = nullptr;
    mDragAction = mPointUpAction = nullptr;
}

static ClassBinding<Joystick, Component> joystick("Joystick", {});
static ClassBinding<DragBase, Component> dragBase("DragBase", {});
static ClassBinding<DragHander, DragBase> dragHander("DragHander", {
    {"mAction", &DragHander::mAction},
    {"OnBeginDrag", &DragHander::OnBeginDrag},
    {"OnDrag", &DragHander::OnDrag},
    {"OnEndDrag", &DragHander::OnEndDrag},
});
static ClassBinding<DragSlider, Component> dragSlider("DragSlider", {
    {"mAction", &DragSlider::mAction},
    {"ChngedValue", &DragSlider::ChngedValue},
    {"SetActiveSafe", &DragSlider::SetActiveSafe},
});
static ClassBinding<PointerDownHander, Component> downHander("PointerDownHander", {
    {"mAction", &PointerDownHander::mAction},
    {"OnPointerDown", &PointerDownHander::OnPointerDown},
});
static ClassBinding<PointerUpHander, Component> upHander("PointerUpHander", {
    {"mAction", &PointerUpHander::mAction},
    {"OnPointerUp", &PointerUpHander::OnPointerUp},
});
static ClassBinding<ToggleExt, canvas::Toggle> toggleExt("ToggleExt", {{"OnValueChange", &ToggleExt::OnValueChange}});
static ClassBinding<TextChangeScale, Component> textChangeScale("TextChangeScale", {
    {"mTarget", &TextChangeScale::mTarget},
    {"mText", &TextChangeScale::mText},
    {"mCurve", &TextChangeScale::mCurve},
    {"mChangeTime", &TextChangeScale::mChangeTime},
    {"ChangeScale", &TextChangeScale::ChangeScale},
});
static ClassBinding<BuildHander, Component> buildHander("BuildHander", {
    {"mIcon", &BuildHander::mIcon},
    {"mPointDownAction", &BuildHander::mPointDownAction},
    {"mDragAction", &BuildHander::mDragAction},
    {"mPointUpAction", &BuildHander::mPointUpAction},
    {"mCenterPos", &BuildHander::mCenterPos},
    {"index", &BuildHander::index},
});
