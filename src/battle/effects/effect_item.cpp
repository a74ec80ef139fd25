#include "battle/effects/effect_item.h"

#include "battle/core/countdown.h"
#include "battle/units/logic_unit.h"
#include "foundation/log.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/loop.h"
#include "platform/scene/animator.h"
#include "platform/scene/effect.h"
#include "platform/ui/model.h"

void EffectItem::onAwake() {
    mClock = object().getInChildren<Effect>();
    if (totalTime == 0) totalTime = mClock ? mClock->duration : 0.5f;
    mTemplateTime = totalTime;
    mTemplateLoops = loop = loop || (mClock && mClock->loops);
}

/// Resets what the last user of the pooled object changed, except for `loop` and `totalTime` of objects without an `Effect`.
void EffectItem::onEnable() {
    mPause = false;
    SetAnimSpeed(1);
    if (mClock) {
        loop = mClock->loops = mTemplateLoops;
        totalTime = mClock->duration = mTemplateTime;
    }
    time = totalTime;
}

void EffectItem::SetTime(float newTime) {
    totalTime = time = newTime;
    if (mClock) mClock->duration = newTime;
}
void EffectItem::Pause() {
    mPause = true;
    PrefabNode::Pause();
}
void EffectItem::RePlay() {
    mPause = false;
    PrefabNode::RePlay();
}

void EffectItem::update() {
    if (loop || mPause || time < 0) return;
    if (countDown(time, Loop::get().time().dt)) Release();
}

void EffectAnimatorItem::Release() {
    if (mHaveEndAnim && mAnimator)
        mAnimator->set(parameterId("end"), 1);
    else
        ReleaseNoAnim();
}
void EffectAnimatorItem::ReleaseNoAnim() {
    ReleaseByPreLoad();
    if (const auto callback = std::exchange(mReleaseCallBack, {})) callback();
}
/// Without an animator, `speed` sets the duration to `1 / speed` seconds.
void EffectAnimatorItem::SetAnimSpeed(float speed) {
    if (mAnimator)
        mAnimator->speed = speed;
    else if (mClock && speed > 0)
        mClock->duration = 1 / speed;
}
void EffectAnimatorItem::SetInteger(const std::string& name, int32_t value) {
    if (mAnimator) mAnimator->set(parameterId(name), static_cast<float>(value));
}

void EffectChildItem::SetChildActive(int32_t index, bool active) {
    if (static_cast<size_t>(index) < mChildLst.size()) Utils::SetActiveSafe(mChildLst[size_t(index)].get(), active);
}

int32_t EffectChildItem::ShowChildren(int32_t count) {
    const auto childCount = static_cast<int32_t>(mChildLst.size());
    for (int32_t i = 0; i < childCount; ++i) SetChildActive(i, i < count);
    return childCount;
}

void EffectUIItem::SetWrapper(ui::Model& wrapper) {
    mWrapper = &wrapper;
    wrapper.setTarget(&object());
}
void EffectUIItem::detachWrapper() {
    ui::Model* const wrapper = std::exchange(mWrapper, {}).get();
    if (wrapper && wrapper->target() == &object()) wrapper->setTarget(nullptr);
}
/// Calls back before the object returns to its pool, so that the callback can use the wrapper again but does not get this object.
void EffectUIItem::ReleaseNoAnim() {
    detachWrapper();
    if (const auto callback = std::exchange(mReleaseCallBack, {})) callback();
    ReleaseByPreLoad();
}
void EffectUIItem::Dispose() {
    detachWrapper();
    EffectAnimatorItem::Dispose();
}

void EffectShanDianItem::SetStartAndEnd(Transform& start, Transform& end) {
    mStartTrans = &start, mEndTrans = &end;
    mStartPos = start.position(), mEndPos = end.position();
}
void EffectShanDianItem::SetUnit(LogicUnit* start, LogicUnit* end) { mStartUnit = start, mEndUnit = end; }
void EffectShanDianItem::SetUnits(LogicUnit& start, LogicUnit& end, int32_t point) {
    SetStartAndEnd(*start.GetEffectPoint(point), *end.GetEffectPoint(point));
    SetUnit(&start, &end);
    stretch();
}
void EffectShanDianItem::update() {
    EffectItem::update();
    stretch();
}
static void follow(PooledRef<LogicUnit>& unit, const Ref<Transform>& point, Vec3& pos) {
    if (unit && !unit->Die() && point)
        pos = point->position();
    else
        unit = {};
}
void EffectShanDianItem::stretch() {
    follow(mStartUnit, mStartTrans, mStartPos);
    follow(mEndUnit, mEndTrans, mEndPos);
    const Vec3 offset = mEndPos - mStartPos;
    transform().setPosition(mStartPos);
    transform().setRotation(Quat::lookRotation(offset));
    transform().setLocalScale({1, 1, length(offset)});
}

static ClassBinding<EffectItem, PrefabNode> effectItem("EffectItem", {
    FIELDS(EffectItem, loop, totalTime, time, mPause, SetTime, SetInteger, SetTrigger, SetTwoPoint),
});
static ClassBinding<EffectAnimatorItem, EffectItem> effectAnimatorItem("EffectAnimatorItem", {
    FIELDS(EffectAnimatorItem, mAnimator, mHaveEndAnim, mReleaseCallBack, ReleaseNoAnim, SetAnimSpeed),
});
static ClassBinding<EffectChildItem, EffectAnimatorItem> effectChildItem("EffectChildItem", {
    FIELDS(EffectChildItem, mChildLst, SetChildActive),
});
static ClassBinding<EffectUIItem, EffectAnimatorItem> effectUIItem("EffectUIItem", {
    FIELDS(EffectUIItem, mWrapper, SetWrapper, SetVisible)});
static ClassBinding<EffectShanDianItem, EffectItem> effectShanDianItem("EffectShanDianItem", {
    FIELDS(EffectShanDianItem, mStartTrans, mEndTrans, mStartPos, mEndPos, mStartUnit, mEndUnit, SetStartAndEnd, SetUnit),
});

namespace {
struct EffectUIAnimatorItem : EffectUIItem {};

/// A UI effect whose end a script chooses: it passes the animator parameter that plays the end animation. Without end
/// animations the effect is destroyed.
struct EffectFGUIAnimatorItem : EffectUIItem {
    void ReleaseNoAnim() override {
        detachWrapper();
        EffectAnimatorItem::ReleaseNoAnim();
    }
    void ReleaseAs(const std::string& state) { mHaveEndAnim && mAnimator ? SetTrigger(state) : Dispose(); }
};

/// An effect that is destroyed at its end instead of being pooled.
struct UIEffectEndItem : EffectItem {
    std::function<void()> mReleaseCallBack;
    void Release() override {
        Log::d("结束特效");
        if (const auto callback = std::exchange(mReleaseCallBack, {})) callback();
        Dispose();
    }
};

ClassBinding<EffectUIAnimatorItem, EffectUIItem> effectUIAnimatorItem("EffectUIAnimatorItem", {});
ClassBinding<EffectFGUIAnimatorItem, EffectUIItem> effectFGUIAnimatorItem("EffectFGUIAnimatorItem", {
    {"Show", &EffectUIItem::SetVisible},
    {"Release", &EffectItem::Release},
    {"Release", &EffectFGUIAnimatorItem::ReleaseAs},
});
ClassBinding<UIEffectEndItem, EffectItem> uiEffectEndItem("UIEffectEndItem", {
    {"mReleaseCallBack", &UIEffectEndItem::mReleaseCallBack}});
}  // namespace
