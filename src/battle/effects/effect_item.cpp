#include "battle/effects/effect_item.h"

#include "battle/units/logic_unit.h"
#include "foundation/utils.h"
#include "platform/class_table.h"
#include "platform/interface/model.h"
#include "platform/loop.h"
#include "platform/scene/animator.h"
#include "platform/scene/effect.h"

void EffectItem::onAwake() {
    mClock = object().getInChildren<Effect>();
    if (mClock) mTemplateTime = mClock->time;
}

/// Its last user may have wanted it otherwise.
void EffectItem::onEnable() {
    mPause = false;
    SetAnimSpeed(1);
    if (mClock) {
        loop = mClock->loops;
        totalTime = mClock->time = mTemplateTime;
    }
    time = totalTime;
}

void EffectItem::SetTime(float newTime) {
    totalTime = time = newTime;
    if (mClock) mClock->time = newTime;
}
void EffectItem::Pause() {
    mPause = true;
    if (mClock) mClock->isPaused = true;
}
void EffectItem::RePlay() {
    mPause = false;
    if (mClock) mClock->isPaused = false;
}

void EffectItem::update() {
    if (loop || mPause || time < 0) return;
    time -= Loop::get().time().dt;
    if (time <= 0) Release();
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
/// Without motions it is the clock that runs faster: at 1 it takes a second.
void EffectAnimatorItem::SetAnimSpeed(float speed) {
    if (mAnimator)
        mAnimator->speed = speed;
    else if (mClock && speed > 0)
        mClock->time = 1 / speed;
}
void EffectAnimatorItem::SetInteger(const std::string& name, int32_t value) {
    if (mAnimator) mAnimator->set(parameterId(name), static_cast<float>(value));
}

void EffectChildItem::SetChildActive(int32_t index, bool active) {
    if (static_cast<size_t>(index) < mChildLst.size()) Utils::SetActiveSafe(mChildLst[size_t(index)].get(), active);
}

int32_t EffectChildItem::ShowChildren(int32_t count) {
    const auto all = static_cast<int32_t>(mChildLst.size());
    for (int32_t i = 0; i < all; ++i) SetChildActive(i, i < count);
    return all;
}

void EffectUIItem::SetWrapper(ui::Model& wrapper) {
    mWrapper = &wrapper;
    wrapper.setTarget(&object());
}
void EffectUIItem::leaveWrapper() {
    ui::Model* const wrapper = std::exchange(mWrapper, {}).get();
    if (wrapper && wrapper->target() == &object()) wrapper->setTarget(nullptr);
}
/// Who waits for its end may use the wrapper again, but not this object yet.
void EffectUIItem::ReleaseNoAnim() {
    leaveWrapper();
    if (const auto callback = std::exchange(mReleaseCallBack, {})) callback();
    ReleaseByPreLoad();
}
void EffectUIItem::Dispose() {
    leaveWrapper();
    EffectAnimatorItem::Dispose();
}

void EffectShanDianItem::End::follow() {
    if (unit && !unit->Die())
        pos = point->position();
    else
        unit = {};
}
void EffectShanDianItem::SetUnits(LogicUnit& start, LogicUnit& end, int32_t point) {
    const auto at = [point](LogicUnit& unit) {
        Transform* const place = unit.GetEffectPoint(point);
        return End{&unit, place, place->position()};
    };
    mStart = at(start);
    mEnd = at(end);
    stretch();
}
void EffectShanDianItem::update() {
    EffectItem::update();
    stretch();
}
void EffectShanDianItem::stretch() {
    mStart.follow();
    mEnd.follow();
    const Vec3 way = mEnd.pos - mStart.pos;
    transform().setPosition(mStart.pos);
    transform().setRotation(Quat::along(way));
    transform().setLocalScale({1, 1, length(way)});
}

static Define<EffectItem, PrefabNode> effectItem("EffectItem", {
    {"loop", &EffectItem::loop},
    {"totalTime", &EffectItem::totalTime},
    {"time", getter(+[](EffectItem& self) { return self.time; })},
    {"mPause", getter(+[](EffectItem& self) { return self.mPause; })},
    {"SetTime", &EffectItem::SetTime},
    {"SetInteger", &EffectItem::SetInteger},
    {"SetTrigger", &EffectItem::SetTrigger},
    {"SetTwoPoint", &EffectItem::SetTwoPoint},
});
static Define<EffectAnimatorItem, EffectItem> effectAnimatorItem("EffectAnimatorItem", {
    {"mAnimator", &EffectAnimatorItem::mAnimator},
    {"mHaveEndAnim", &EffectAnimatorItem::mHaveEndAnim},
    {"mReleaseCallBack", &EffectAnimatorItem::mReleaseCallBack},
    {"ReleaseNoAnim", &EffectAnimatorItem::ReleaseNoAnim},
    {"SetAnimSpeed", &EffectAnimatorItem::SetAnimSpeed},
});
static Define<EffectChildItem, EffectAnimatorItem> effectChildItem("EffectChildItem", {
    {"mChildLst", &EffectChildItem::mChildLst},
    {"SetChildActive", &EffectChildItem::SetChildActive},
});
static Define<EffectUIItem, EffectAnimatorItem> effectUIItem("EffectUIItem", {
    {"SetWrapper", &EffectUIItem::SetWrapper},
    {"SetVisible", &EffectUIItem::SetVisible},
});
static Define<EffectShanDianItem, EffectItem> effectShanDianItem("EffectShanDianItem", {});
