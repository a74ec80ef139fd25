#include "battle/models/unit_render.h"

#include "battle/buffs/types.h"
#include "battle/core/countdown.h"
#include "battle/models/fsm.h"
#include "battle/units/logic_unit.h"
#include "platform/class_binding.h"
#include "platform/loop.h"
#include "platform/scene/renderables.h"

Transform* UnitRender::pointOrRoot(const std::vector<Ref<Transform>>& points, int32_t index) const {
    Transform* const point = static_cast<size_t>(index) < points.size() ? points[size_t(index)].get() : nullptr;
    return point ? point : &transform();
}
LogicUnit* UnitRender::Unit() const { return mFsm ? mFsm->mUnit.get() : nullptr; }
void UnitRender::SetUnit(LogicUnit* unit) {
    if (mFsm) mFsm->mUnit = unit;
}
void UnitRender::Release() {
    SetUnit(nullptr);
    PrefabNode::Release();
}
void UnitRender::set(EAnimParametor name, float value) {
    if (mAnimator) mAnimator->set(LogicConsts::AnimParametor[name], value);
}
void UnitRender::SetAnimSpeed(float speed) {
    if (mAnimator) mAnimator->speed = speed;
}

void MonsterRender::onAwake() {
    if (!mMeshRender) mMeshRender = object().getInChildren<BoxFigure>();
    mStars = transform().find("stars");
    if (mStars) mStars->setPosition(GetUIPoint(0)->position());
}
void MonsterRender::HandleHit() {
    if (!mMeshRender || std::exchange(mInHit, true)) return;
    mTime = 0.1f;
    mMeshRender->tone = {1, 1, 1, 0.75f};
}
void MonsterRender::update() {
    if (!mInHit || !countDown(mTime, Loop::get().time().dt)) return;
    mInHit = false;
    if (mMeshRender) mMeshRender->tone = mTint;
}
void MonsterRender::ShowBuffs(const UpdateList<BuffBase>& buffs) {
    mTint = tintOf(buffs);
    if (mMeshRender && !mInHit) mMeshRender->tone = mTint;
    if (mStars) mStars->object().setActive(buffs.find([](const BuffBase& buff) { return buff.Type() == EBuffType::BuffDizzy; }));
}

static ClassBinding<UnitRender, PrefabNode> unitRender("UnitRender", {
    {"mEffectPoints", &UnitRender::mEffectPoints},
    {"mBulletPoints", &UnitRender::mBulletPoints},
    {"mUIPoints", &UnitRender::mUIPoints},
    {"mAnimator", &UnitRender::mAnimator},
    {"mFsm", &UnitRender::mFsm},
    {"mHPTransform", &UnitRender::mHPTransform},
    {"mLv", &UnitRender::mLv},
    {"mSpeed", &UnitRender::mSpeed},
    {"mLogic", property(&UnitRender::Unit, &UnitRender::SetUnit)},
    {"initData", method([](UnitRender& self, int64_t, int64_t, int32_t lv) { self.mLv = lv; })},
    {"SetUnit", &UnitRender::SetUnit},
    {"ClearEvents", method([](UnitRender& self) { self.SetUnit(nullptr); })},
    {"SetFloat", &UnitRender::set},
    {"SetInteger", method([](UnitRender& self, EAnimParametor name, int32_t value) {
         self.set(name, static_cast<float>(value));
     })},
    {"SetBool", method([](UnitRender& self, EAnimParametor name, bool on) { self.set(name, on); })},
    {"SetTrigger", method([](UnitRender& self, const std::string& name) {
         if (self.mAnimator) self.mAnimator->set(parameterId(name), 1);
     })},
    {"SetTrigger", method([](UnitRender& self, EAnimParametor name) { self.set(name, 1); })},
    {"Rotation", method([](UnitRender& self, Vec3 direct) { self.transform().setLocalRotation(Quat::lookRotation(direct)); })},
    {"GetEffectPoint", &UnitRender::GetEffectPoint},
    {"GetBulletPoint", &UnitRender::GetBulletPoint},
    {"GetBulletPos", method([](UnitRender& self, int32_t index) { return self.GetBulletPoint(index)->position(); })},
    {"GetUIPoint", &UnitRender::GetUIPoint},
});
static ClassBinding<MonsterRender, UnitRender> monsterRender("MonsterRender", {
    {"mMeshRender", &MonsterRender::mMeshRender},
    {"mTime", &MonsterRender::mTime},
    {"mInHit", &MonsterRender::mInHit},
    {"mAutoRotation", &MonsterRender::mAutoRotation},
    {"SetAutoRotation", method([](MonsterRender& self, bool on) { self.mAutoRotation = on; })},
    {"HandleHit", &MonsterRender::HandleHit},
});
