#include "battle/units/unit_node.h"

#include "battle/buffs/kinds.h"
#include "battle/units/fsm.h"
#include "battle/units/logic_unit.h"
#include "platform/class_table.h"
#include "platform/loop.h"
#include "platform/scene/visual.h"

Transform* UnitNode::pointOf(const std::vector<Ref<Transform>>& points, int32_t index) const {
    Transform* const point = static_cast<size_t>(index) < points.size() ? points[size_t(index)].get() : nullptr;
    return point ? point : &transform();
}
LogicUnit* UnitNode::Unit() const { return mFsm ? mFsm->mUnit.get() : nullptr; }
void UnitNode::SetUnit(LogicUnit* unit) {
    if (mFsm) mFsm->mUnit = unit;
}
void UnitNode::Release() {
    SetUnit(nullptr);
    PrefabNode::Release();
}
void UnitNode::set(EAnimParametor name, float value) {
    if (mAnimator) mAnimator->set(LogicConsts::AnimParametor[name], value);
}
void UnitNode::SetAnimSpeed(float speed) {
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
    if (!mInHit || (mTime -= Loop::get().time().dt) > 0) return;
    mInHit = false;
    if (mMeshRender) mMeshRender->tone = mTone;
}
void MonsterRender::ShowBuffs(const Running<BuffBase>& buffs) {
    mTone = toneOf(buffs);
    if (mMeshRender && !mInHit) mMeshRender->tone = mTone;
    if (mStars) mStars->object().setActive(buffs.find([](const BuffBase& buff) { return buff.Type() == EBuffType::BuffDizzy; }));
}

static Define<UnitNode, PrefabNode> unitNode("UnitRender", {
    {"mEffectPoints", &UnitNode::mEffectPoints},
    {"mBulletPoints", &UnitNode::mBulletPoints},
    {"mUIPoints", &UnitNode::mUIPoints},
    {"mAnimator", &UnitNode::mAnimator},
    {"mFsm", &UnitNode::mFsm},
    {"mHPTransform", &UnitNode::mHPTransform},
    {"mLv", &UnitNode::mLv},
    {"mLogic", getter(&UnitNode::Unit, &UnitNode::SetUnit)},
    {"initData", method([](UnitNode& self, int64_t, int64_t, int32_t lv) { self.mLv = lv; })},
    {"SetUnit", &UnitNode::SetUnit},
    {"ClearEvents", method([](UnitNode& self) { self.SetUnit(nullptr); })},
    {"SetFloat", &UnitNode::set},
    {"SetInteger", method([](UnitNode& self, EAnimParametor name, int32_t value) { self.set(name, static_cast<float>(value)); })},
    {"SetBool", method([](UnitNode& self, EAnimParametor name, bool on) { self.set(name, on); })},
    {"SetTrigger", method([](UnitNode& self, const std::string& name) {
         if (self.mAnimator) self.mAnimator->set(parameterId(name), 1);
     })},
    {"SetTrigger", method([](UnitNode& self, EAnimParametor name) { self.set(name, 1); })},
    {"Rotation", method([](UnitNode& self, Vec3 direct) { self.transform().setLocalRotation(Quat::along(direct)); })},
    {"GetEffectPoint", &UnitNode::GetEffectPoint},
    {"GetBulletPoint", &UnitNode::GetBulletPoint},
    {"GetBulletPos", method([](UnitNode& self, int32_t index) { return self.GetBulletPoint(index)->position(); })},
    {"GetUIPoint", &UnitNode::GetUIPoint},
});
static Define<MonsterRender, UnitNode> monsterRender("MonsterRender", {
    {"mMeshRender", &MonsterRender::mMeshRender},
    {"mSpeed", &MonsterRender::mSpeed},
    {"mTime", &MonsterRender::mTime},
    {"mInHit", &MonsterRender::mInHit},
    {"mAutoRotation", &MonsterRender::mAutoRotation},
    {"SetAutoRotation", method([](MonsterRender& self, bool on) { self.mAutoRotation = on; })},
    {"HandleHit", &MonsterRender::HandleHit},
});
