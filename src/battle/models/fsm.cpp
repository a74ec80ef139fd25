// Connects animations with units: behaviours of animation states, which report actions to the unit at certain times. Animation
// files refer to them by name. All times are fractions of one playback of the animation.
#include "battle/models/fsm.h"

#include "assets/prefab_node.h"
#include "battle/core/game_consts.h"
#include "battle/units/logic_unit.h"
#include "foundation/log.h"
#include "platform/class_binding.h"
#include "platform/scene/animator.h"

namespace {
using enum EFsmAction;

void sendAction(const Ref<Fsm>& fsm, EFsmAction action, int32_t first, int32_t second = 0) {
    if (Fsm* const target = fsm.get(); target && action != EFsmAction{}) target->HandleAction(action, first, second);
}
void resetParameters(Animator& animator, const std::vector<std::string>& parameters) {
    for (const std::string& name : parameters) animator.set(parameterId(name), 0);
}
/// Returns true once: in the first update at or after `actionTime`.
bool reached(bool& isDone, float time, float actionTime) { return time >= actionTime && !std::exchange(isDone, true); }

/// The actions that a type of state reports: when it starts, during the animation, and when it ends.
struct StateActions {
    EFsmAction begin{}, act{}, secondAct{}, end{};  ///< if `end` equals `begin`, its argument is 0
    bool atExit = false;  ///< reports `act` at the end if the state ends before its time
    int32_t index = 0;    ///< the argument of all actions, unless the animation file sets another one
};

/// The base of most states of units.
struct CommonStateBehaviour : StateBehaviour {
    Ref<Fsm> mFsm;
    int32_t mIndex;  ///< the attack, tool, skill or state
    bool mCanMove = true, mExitReset = false;
    float mPreResetTime = 0.4f, mAfterResetTime = 0.6f, mActionTime = 0.85f;
    std::vector<std::string> mPreNameLst, mAfterNameLst, mResetLst;  ///< flags that it resets: at these times, and at the end
    bool mPreReset = false, mAfterReset = false, mHaveAction = false;  ///< already done in this playback

    explicit CommonStateBehaviour(const StateActions& actions = {}) : mIndex(actions.index), mActions(actions) {}
    void enter(Animator&) override {
        mPreReset = mAfterReset = mHaveAction = false;
        sendAction(mFsm, SetCanMove, mCanMove);
        sendAction(mFsm, mActions.begin, mIndex);
    }
    void update(Animator&, float time) override {
        if (reached(mPreReset, time, mPreResetTime)) clear(mPreNameLst);
        if (reached(mAfterReset, time, mAfterResetTime)) clear(mAfterNameLst);
        if (reached(mHaveAction, time, mActionTime)) act();
    }
    void exit(Animator&, float) override {
        if (mActions.atExit && !mHaveAction) act();
        if (mExitReset) clear(mResetLst);
        sendAction(mFsm, mActions.end, mActions.end == mActions.begin ? 0 : mIndex);
    }

   protected:
    void clear(const std::vector<std::string>& flags) const {
        if (mFsm) mFsm->clear(flags);
    }

   private:
    void act() {
        sendAction(mFsm, mActions.act, mIndex);
        sendAction(mFsm, mActions.secondAct, mIndex);
    }
    const StateActions mActions;
};

/// A type of state that differs from others only in its actions.
template <StateActions Actions>
struct ActionState : CommonStateBehaviour {
    ActionState() : CommonStateBehaviour(Actions) {}
};

struct DashStateBehaviour : ActionState<StateActions{.begin = Dash, .index = 1}> {
    void exit(Animator& animator, float time) override {
        if (mFsm) mFsm->set(parameterId("runfast"), 0);
        ActionState::exit(animator, time);
    }
};

/// Reports several actions, at most one per update.
struct SkillStateBehaviour : ActionState<StateActions{.begin = BeginAffectSkill}> {
    std::vector<float> mActionTimeLst;
    uint32_t mActionIndex = 0;
    void enter(Animator& animator) override {
        mActionIndex = 0;
        ActionState::enter(animator);
    }
    void update(Animator&, float time) override {
        if (mActionIndex >= mActionTimeLst.size() || time < mActionTimeLst[mActionIndex]) return;
        sendAction(mFsm, AffectSkill, mIndex, static_cast<int32_t>(mActionIndex++));
    }
};

/// Resets all flags and triggers of the animator at `mPreResetTime`.
struct WorkStateBehaviour : CommonStateBehaviour {
    bool mReset = false;
    void update(Animator&, float time) override {
        if (mReset && reached(mPreReset, time, mPreResetTime) && mFsm) mFsm->ResetParameters();
    }
};

/// An attack of a combo. Sets the animator parameter "time" during the animation, and resets "attack".
struct AttackMachineBehaviour : StateBehaviour {
    Ref<Fsm> mFsm;
    int32_t mAttackIndex = 0;
    bool mCanMove = false;
    float mActionTime = 0.3f, mAfterResetTime = 0.6f;
    std::vector<std::string> mExitResetLst;
    bool mAfterReset = false, mHaveAction = false;  ///< already done in this playback

    void enter(Animator& animator) override {
        mAfterReset = mHaveAction = false;
        animator.set(LogicConsts::timeHash, 0);
        sendAction(mFsm, BeginAttack, mAttackIndex);
        sendAction(mFsm, SetCanMove, mCanMove);
    }
    void update(Animator& animator, float time) override {
        animator.set(LogicConsts::timeHash, time);
        if (reached(mAfterReset, time, mAfterResetTime)) animator.set(LogicConsts::attackHash, 0);
        if (reached(mHaveAction, time, mActionTime)) act(animator);
    }
    void exit(Animator& animator, float) override {
        if (!std::exchange(mHaveAction, true)) act(animator);
        resetParameters(animator, mExitResetLst);
    }

   private:
    void act(Animator& animator) const {
        animator.set(LogicConsts::attackHash, 0);
        sendAction(mFsm, Attack, mAttackIndex);
    }
};

/// Resets flags when the state ends.
struct ResetBoolBehaviour : StateBehaviour {
    std::vector<std::string> mResetLst;
    void exit(Animator& animator, float) override { resetParameters(animator, mResetLst); }
};
/// The same class under the name that files use for numbers.
struct ResetParameterBehaviour : ResetBoolBehaviour {};

/// The last animation of a bullet: releases the bullet at `time`.
struct BulletEndStateBehaviour : StateBehaviour {
    float time = 0.8f;
    bool mReset = false;  ///< already released
    void enter(Animator&) override { mReset = false; }
    void update(Animator& animator, float now) override {
        if (!reached(mReset, now, time)) return;
        if (PrefabNode* node = animator.object().getInParents<PrefabNode>()) node->ReleaseByAnimator();
    }
};
/// The last animation of an effect: releases the effect at `time`.
struct EffectEndStateBehaviour : BulletEndStateBehaviour {};

/// Shows a part of the model while the animation plays.
struct ShowStateBehaviour : StateBehaviour {
    std::string mPart;
    void enter(Animator& animator) override { show(animator, true); }
    void exit(Animator& animator, float) override { show(animator, false); }
    void show(const Animator& animator, bool visible) const {
        if (Transform* part = animator.transform().find(mPart)) part->object().setActive(visible);
    }
};

/// Owns the coroutines that scripts start on a unit.
struct RoutineBehavior : Component {};

/// The hero's model. The weapon sets when the attacks of the combo hit.
struct HeroFsm : Fsm {
    OrderedMap<int32_t, Ref<AttackMachineBehaviour>> mAttackDict;  ///< by `mAttackIndex`, which starts with 1
    void onEnable() override {
        Fsm::onEnable();
        mAttackDict.clear();
        if (mAnim) mAnim->forEachBehaviour<AttackMachineBehaviour>([this](AttackMachineBehaviour& attack) {
            attack.mFsm = this;
            if (!mAttackDict.emplace(attack.mAttackIndex, &attack).second)
                Log::e(object().name, " has two combo attacks with mAttackIndex ", attack.mAttackIndex);
        });
    }
    void SetWeaponActionTimes(const std::vector<float>& times, float) override {
        for (size_t i = 0; i < times.size(); ++i)
            if (const auto attack = mAttackDict.find(static_cast<int32_t>(i) + 1); attack != mAttackDict.end())
                attack->second->mActionTime = times[i];
    }
};
}  // namespace

void Fsm::onEnable() {
    if (mAnim) mAnim->forEachBehaviour<CommonStateBehaviour>([this](CommonStateBehaviour& behaviour) { behaviour.mFsm = this; });
}
void Fsm::onStart() {
    if (!mAnim || !mAnim->stateMachine) return;
    for (const AnimationStateMachine::Parameter& parameter : mAnim->stateMachine->parameters()) {
        const bool isIgnored = std::ranges::find(mIgnoreParameters, parameter.name) != mIgnoreParameters.end();
        if (parameter.kind != AnimationStateMachine::Number && !isIgnored) mParameterList.push_back(parameter.id);
    }
}
void Fsm::HandleAction(EFsmAction action, int32_t first, int32_t second) {
    if (LogicUnit* const unit = mUnit.get()) unit->HandleFsmAction(action, first, second);
}
void Fsm::set(int32_t parameter, float value) {
    if (mAnim) mAnim->set(parameter, value);
}
void Fsm::clear(const std::vector<std::string>& flags) {
    if (mAnim) resetParameters(*mAnim, flags);
}

// ------------------------------------------------------------------ bindings for animation files and scripts

namespace {
using Common = CommonStateBehaviour;
template <StateActions Actions>
using StateBinding = ClassBinding<ActionState<Actions>, Common>;

/// The fields of attack states. Each of them has its own name for `mIndex`.
std::vector<Member> attackFields(const char* index) {
    return {{index, &Common::mIndex},
            FIELDS(Common, mActionTime, mPreResetTime, mPreNameLst, mPreReset, mAfterResetTime, mAfterNameLst, mAfterReset,
                   mHaveAction)};
}
const std::vector<Member> actionFields{FIELDS(Common, mActionTime, mHaveAction)}, skillFields{{"mSkillIndex", &Common::mIndex}};

ClassBinding<Common, StateBehaviour> common("CommonStateBehaviour", {FIELDS(Common, mCanMove, mResetLst, mExitReset, mFsm)});
StateBinding<StateActions{.begin = BeginAttack, .act = Attack, .atExit = true}> attack(
    "AttackStateBehaviour", attackFields("mAttackIndex"));
StateBinding<StateActions{.begin = ToolAttackStart, .act = ToolAttack, .atExit = true}> tool(
    "ToolAttackStateBehaviour", attackFields("mToolType"));
StateBinding<StateActions{.begin = BeginSpecialAttack, .act = SpecialAttack}> special(
    "SpecialAttackStateBehaviour", attackFields("mAttackIndex"));
StateBinding<StateActions{.begin = BeginSpecialAttack, .act = SpecialAttack, .secondAct = BowSpecialAttack}> bow(
    "BowSpecialBehaviour", attackFields("mAttackIndex"));
StateBinding<StateActions{.begin = BowStartAttack, .index = 1}> bowAttack("BowAttackBehaviour", {});
StateBinding<StateActions{.begin = Hit, .end = Hit, .index = 1}> hit("HitStateBehaviour", {});
StateBinding<StateActions{.act = Die, .index = 1}> die("DieStateBehaviour", actionFields);
StateBinding<StateActions{.act = Boom, .index = 1}> boom("BoomStateBehaviour", actionFields);
StateBinding<StateActions{.begin = BeginAffectSkill}> skillBegin("SkillBeginStateBehaviour", skillFields);
StateBinding<StateActions{.begin = AffectSkill}> skillOver("SkillOverStateBehaviour", skillFields);
StateBinding<StateActions{.begin = EnterSpecialState, .end = ExitSpecialState}> state(
    "SpecialStateBehaviour", {{"mSpecialState", &Common::mIndex}});
ClassBinding<DashStateBehaviour, Common> dash("DashStateBehaviour", {});
ClassBinding<SkillStateBehaviour, Common> skill("SkillStateBehaviour", {
    {"mSkillIndex", &Common::mIndex},
    FIELDS(SkillStateBehaviour, mActionTimeLst, mActionIndex)
});
ClassBinding<WorkStateBehaviour, Common> work("WorkStateBehaviour", {
    {"mWorkIndex", &Common::mIndex}, {"mResetTime", &Common::mPreResetTime}, {"mHaveReset", &Common::mPreReset},
    FIELDS(WorkStateBehaviour, mActionTime, mReset, mHaveAction)
});

ClassBinding<AttackMachineBehaviour, StateBehaviour> machine("AttackMachineBehaviour", {
    FIELDS(AttackMachineBehaviour, mCanMove, mAttackIndex, mFsm, mActionTime, mAfterResetTime, mExitResetLst, mAfterReset,
           mHaveAction)
});
ClassBinding<ResetBoolBehaviour, StateBehaviour> resetFlags("ResetBoolBehaviour", {FIELDS(ResetBoolBehaviour, mResetLst)});
ClassBinding<ResetParameterBehaviour, ResetBoolBehaviour> resetNumbers("ResetParameterBehaviour", {});
ClassBinding<BulletEndStateBehaviour, StateBehaviour> bulletEnd("BulletEndStateBehaviour", {
    FIELDS(BulletEndStateBehaviour, time, mReset)
});
ClassBinding<EffectEndStateBehaviour, BulletEndStateBehaviour> effectEnd("EffectEndStateBehaviour", {});
ClassBinding<ShowStateBehaviour, StateBehaviour> shows("ShowStateBehaviour", {FIELDS(ShowStateBehaviour, mPart)});

ClassBinding<Fsm, Component> fsm("Fsm", {
    FIELDS(Fsm, mAnim, mCurSatate, mUnit, mIgnoreParameters, mParameterList, ResetParameters, SetWeaponActionTimes),
    {"HandleAction", method([](Fsm& self, EFsmAction action, int32_t argument) { self.HandleAction(action, argument, 0); })},
    {"HandleSkillAction", &Fsm::HandleAction},
    {"AddUnit", method([](Fsm& self, LogicUnit* unit) { self.mUnit = unit; })},
    {"ClearActions", method([](Fsm& self) { self.mUnit = nullptr; })},
    {"SetBool", method([](Fsm& self, const std::string& name, bool on) { self.set(parameterId(name), on); })},
    {"SetBool", method([](Fsm& self, int32_t hash, bool on) { self.set(hash, on); })},
    {"SetInteger", method([](Fsm& self, int32_t hash, int32_t value) { self.set(hash, static_cast<float>(value)); })},
    {"SetFloat", &Fsm::set},
    {"SetTrigger", method([](Fsm& self, int32_t hash) { self.set(hash, 1); })},
});
ClassBinding<RoutineBehavior, Component> routineBehavior("RoutineBehavior", {});
ClassBinding<HeroFsm, Fsm> heroFsm("HeroFsm", {
    FIELDS(HeroFsm, mAttackDict),
    {"ChangeWeapon", method([](HeroFsm&) {})},
});
}  // namespace
