#include "battle/units/unit_node.h"

#include "battle/units/logic_unit.h"
#include "platform/class_table.h"
#include "platform/loop.h"
#include "platform/scene/visual.h"

// ------------------------------------------------------------------ what motions report

void Fsm::onEnable() {
    if (mAnim) mAnim->eachBehaviour<CommonStateBehaviour>([this](CommonStateBehaviour& one) { one.mFsm = this; });
}
void Fsm::HandleAction(EFsmAction action, int32_t first, int32_t second) {
    if (mUnit) mUnit->HandleFsmAction(action, first, second);
}
void Fsm::set(int32_t parameter, float value) {
    if (mAnim) mAnim->set(parameter, value);
}
void Fsm::ResetParameters() {
    if (!mAnim || !mAnim->motions) return;
    for (const Motions::Parameter& one : mAnim->motions->parameters())
        if (one.kind != Motions::Number && std::ranges::find(mIgnoreParameters, one.name) == mIgnoreParameters.end()) set(one.id, 0);
}

void CommonStateBehaviour::say(EFsmAction action, int32_t argument) {
    if (mFsm && action != EFsmAction{}) mFsm->HandleAction(action, argument);
}
void CommonStateBehaviour::enter(Animator&) {
    mHaveAction = false;
    say(EFsmAction::SetCanMove, mCanMove);
    say(mSays.begin, 1);
}
void CommonStateBehaviour::update(Animator&, float time) {
    if (time >= mActionTime && !std::exchange(mHaveAction, true)) say(mSays.act, 1);
}
void CommonStateBehaviour::exit(Animator&, float) { say(mSays.end, 0); }

namespace {
struct DieStateBehaviour : CommonStateBehaviour {
    DieStateBehaviour() : CommonStateBehaviour({.act = EFsmAction::Die}) {}
};
struct HitStateBehaviour : CommonStateBehaviour {
    HitStateBehaviour() : CommonStateBehaviour({.begin = EFsmAction::Hit, .end = EFsmAction::Hit}) {}
};
struct BoomStateBehaviour : CommonStateBehaviour {
    BoomStateBehaviour() : CommonStateBehaviour({.act = EFsmAction::Boom}) {}
};

/// The end of a bullet or an effect: once its last motion has played far enough it goes back.
struct EndStateBehaviour : StateBehaviour {
    float time = 0.8f;
    bool mReset = false;
    void enter(Animator&) override { mReset = false; }
    void update(Animator& animator, float at) override {
        if (at < time || std::exchange(mReset, true)) return;
        if (PrefabNode* node = animator.object().getInParents<PrefabNode>()) node->ReleaseByAnimator();
    }
};

/// Brings out a part of the model for as long as the motion lasts.
struct ShowStateBehaviour : StateBehaviour {
    std::string mPart;
    void enter(Animator& animator) override { show(animator, true); }
    void exit(Animator& animator, float) override { show(animator, false); }
    void show(const Animator& animator, bool isThere) const {
        if (Transform* part = animator.transform().find(mPart)) part->object().setActive(isThere);
    }
};

Define<ShowStateBehaviour, StateBehaviour> shows("ShowStateBehaviour", {{"mPart", &ShowStateBehaviour::mPart}});
Define<CommonStateBehaviour, StateBehaviour> common("CommonStateBehaviour", {
    {"mCanMove", &CommonStateBehaviour::mCanMove},
    {"mActionTime", &CommonStateBehaviour::mActionTime},
});
Define<DieStateBehaviour, CommonStateBehaviour> die("DieStateBehaviour", {});
Define<HitStateBehaviour, CommonStateBehaviour> hit("HitStateBehaviour", {});
Define<BoomStateBehaviour, CommonStateBehaviour> boom("BoomStateBehaviour", {});
Define<EndStateBehaviour, StateBehaviour> ends("EndStateBehaviour", {{"time", &EndStateBehaviour::time}});
}  // namespace

// ------------------------------------------------------------------ models

Transform* UnitNode::pointOf(const std::vector<Ref<Transform>>& points, int32_t index) const {
    Transform* const point = static_cast<size_t>(index) < points.size() ? points[size_t(index)].get() : nullptr;
    return point ? point : &transform();
}
void UnitNode::SetUnit(LogicUnit* unit) {
    if (mFsm) mFsm->mUnit = unit;
}
void UnitNode::set(EAnimParametor name, float value) {
    if (mAnimator) mAnimator->set(LogicConsts::AnimParametor[name], value);
}
void UnitNode::SetAnimSpeed(float speed) {
    if (mAnimator) mAnimator->speed = speed;
}

void MonsterRender::onAwake() {
    mFigure = object().getInChildren<BoxFigure>();
    mStars = transform().find("stars");
    if (mStars) mStars->setPosition(GetUIPoint(0)->position());
}
void MonsterRender::HandleHit() {
    if (!mFigure || mTime > 0) return;
    mTime = 0.1f;
    mFigure->tone = {1, 1, 1, 0.75f};
}
void MonsterRender::update() {
    if (mTime <= 0 || (mTime -= Loop::get().time().dt) > 0) return;
    mFigure->tone = mTone;
}
void MonsterRender::ShowBuffs(const Running<BuffBase>& buffs) {
    mTone = toneOf(buffs);
    if (mFigure && mTime <= 0) mFigure->tone = mTone;
    if (mStars) mStars->object().setActive(buffs.find([](const BuffBase& buff) { return buff.Type() == EBuffType::BuffDizzy; }));
}

static Define<Fsm, Component> fsm("Fsm", {
    {"mAnim", &Fsm::mAnim},
    {"mIgnoreParameters", &Fsm::mIgnoreParameters},
    {"SetBool", method([](Fsm& self, const std::string& name, bool on) { self.set(parameterId(name), on); })},
    {"SetBool", method([](Fsm& self, int32_t hash, bool on) { self.set(hash, on); })},
    {"SetInteger", method([](Fsm& self, int32_t hash, int32_t value) { self.set(hash, static_cast<float>(value)); })},
    {"SetFloat", &Fsm::set},
    {"SetTrigger", method([](Fsm& self, int32_t hash) { self.set(hash, 1); })},
    {"ResetParameters", &Fsm::ResetParameters},
});
static Define<UnitNode, PrefabNode> unitNode("UnitRender", {
    {"mEffectPoints", &UnitNode::mEffectPoints},
    {"mBulletPoints", &UnitNode::mBulletPoints},
    {"mUIPoints", &UnitNode::mUIPoints},
    {"mAnimator", &UnitNode::mAnimator},
    {"mFsm", &UnitNode::mFsm},
});
static Define<MonsterRender, UnitNode> monsterRender("MonsterRender", {});
