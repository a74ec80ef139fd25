// The bridge from motions to units: what their states report, and when. Motions name these behaviours in their files.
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
    if (Fsm* const known = fsm.get(); known && action != EFsmAction{}) known->HandleAction(action, first, second);
}
void resetParameters(Animator& animator, const std::vector<std::string>& parameters) {
    for (const std::string& name : parameters) animator.set(parameterId(name), 0);
}
/// Whether this is the first step at or after a moment of the state.
bool reached(bool& isOver, float time, float moment) { return time >= moment && !std::exchange(isOver, true); }

/// What states of one kind report: as they begin, on the way, as they end.
struct StateActions {
    EFsmAction begin{}, act{}, secondAct{}, end{};  ///< where `end` is the same as `begin` it comes with 0
    bool atExit = false;  ///< acts when it is left, if it did not before
    int32_t index = 0;    ///< goes with all of it, unless the motions say another number
};

/// What most behaviours of units' states share. All moments are parts of one play of the motion.
struct CommonStateBehaviour : StateBehaviour {
    Ref<Fsm> mFsm;
    int32_t mIndex;  ///< which attack, tool, skill or state it is
    bool mCanMove = true, mExitReset = false;
    float mPreResetTime = 0.4f, mAfterResetTime = 0.6f, mActionTime = 0.85f;
    std::vector<std::string> mPreNameLst, mAfterNameLst, mResetLst;  ///< flags that it takes back: at these moments, at its end
    bool mPreReset = false, mAfterReset = false, mHaveAction = false;  ///< done in this pass

    explicit CommonStateBehaviour(const StateActions& says = {}) : mIndex(says.index), mSays(says) {}
    void enter(Animator&) override {
        mPreReset = mAfterReset = mHaveAction = false;
        sendAction(mFsm, SetCanMove, mCanMove);
        sendAction(mFsm, mSays.begin, mIndex);
    }
    void update(Animator&, float time) override {
        if (reached(mPreReset, time, mPreResetTime)) clear(mPreNameLst);
        if (reached(mAfterReset, time, mAfterResetTime)) clear(mAfterNameLst);
        if (reached(mHaveAction, time, mActionTime)) act();
    }
    void exit(Animator&, float) override {
        if (mSays.atExit && !mHaveAction) act();
        if (mExitReset) clear(mResetLst);
        sendAction(mFsm, mSays.end, mSays.end == mSays.begin ? 0 : mIndex);
    }

   protected:
    void clear(const std::vector<std::string>& flags) const {
        if (mFsm) mFsm->clear(flags);
    }

   private:
    void act() {
        sendAction(mFsm, mSays.act, mIndex);
        sendAction(mFsm, mSays.secondAct, mIndex);
    }
    const StateActions mSays;
};

/// A kind of state that differs from others in its words alone.
template <StateActions Words>
struct ActionState : CommonStateBehaviour {
    ActionState() : CommonStateBehaviour(Words) {}
};

struct DashStateBehaviour : ActionState<StateActions{.begin = Dash, .index = 1}> {
    void exit(Animator& animator, float time) override {
        if (mFsm) mFsm->set(parameterId("runfast"), 0);
        ActionState::exit(animator, time);
    }
};

/// Acts several times, but once a step at most.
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

/// Forgets what the motions were told before.
struct WorkStateBehaviour : CommonStateBehaviour {
    bool mReset = false;
    void update(Animator&, float time) override {
        if (mReset && reached(mPreReset, time, mPreResetTime) && mFsm) mFsm->ResetParameters();
    }
};

/// One blow of a combo. Its motions go by "time", and by "attack", which it takes back.
struct AttackMachineBehaviour : StateBehaviour {
    Ref<Fsm> mFsm;
    int32_t mAttackIndex = 0;
    bool mCanMove = false;
    float mActionTime = 0.3f, mAfterResetTime = 0.6f;
    std::vector<std::string> mExitResetLst;
    bool mAfterReset = false, mHaveAction = false;  ///< done in this pass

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

/// Takes flags back as it ends.
struct ResetBoolBehaviour : StateBehaviour {
    std::vector<std::string> mResetLst;
    void exit(Animator& animator, float) override { resetParameters(animator, mResetLst); }
};
/// The same for numbers.
struct ResetParameterBehaviour : ResetBoolBehaviour {};

/// The end of a bullet: once its last motion has played far enough it goes back.
struct BulletEndStateBehaviour : StateBehaviour {
    float time = 0.8f;
    bool mReset = false;  ///< it went back
    void enter(Animator&) override { mReset = false; }
    void update(Animator& animator, float at) override {
        if (!reached(mReset, at, time)) return;
        if (PrefabNode* node = animator.object().getInParents<PrefabNode>()) node->ReleaseByAnimator();
    }
};
/// The same for an effect.
struct EffectEndStateBehaviour : BulletEndStateBehaviour {};

/// Brings out a part of the model for as long as the motion lasts.
struct ShowStateBehaviour : StateBehaviour {
    std::string mPart;
    void enter(Animator& animator) override { show(animator, true); }
    void exit(Animator& animator, float) override { show(animator, false); }
    void show(const Animator& animator, bool isThere) const {
        if (Transform* part = animator.transform().find(mPart)) part->object().setActive(isThere);
    }
};

/// Hosts what somebody starts on a unit.
struct RoutineBehavior : Component {};

/// The hero's weapon says when the blows of his combo strike.
struct HeroFsm : Fsm {
    OrderedMap<int32_t, Ref<AttackMachineBehaviour>> mAttackDict;  ///< from 1
    void onEnable() override {
        Fsm::onEnable();
        mAttackDict.clear();
        if (mAnim) mAnim->forEachBehaviour<AttackMachineBehaviour>([this](AttackMachineBehaviour& blow) {
            blow.mFsm = this;
            if (!mAttackDict.emplace(blow.mAttackIndex, &blow).second)
                Log::e(object().name, " has two blows of a combo with mAttackIndex ", blow.mAttackIndex);
        });
    }
    void SetWeaponActionTimes(const std::vector<float>& times, float) override {
        for (size_t i = 0; i < times.size(); ++i)
            if (const auto blow = mAttackDict.find(static_cast<int32_t>(i) + 1); blow != mAttackDict.end())
                blow->second->mActionTime = times[i];
    }
};
}  // namespace

void Fsm::onEnable() {
    if (mAnim) mAnim->forEachBehaviour<CommonStateBehaviour>([this](CommonStateBehaviour& one) { one.mFsm = this; });
}
void Fsm::onStart() {
    if (!mAnim || !mAnim->motions) return;
    for (const AnimationStateMachine::Parameter& one : mAnim->motions->parameters())
        if (one.kind != AnimationStateMachine::Number && std::ranges::find(mIgnoreParameters, one.name) == mIgnoreParameters.end())
            mParameterList.push_back(one.id);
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

// ------------------------------------------------------------------ by name, for motions and scripts

namespace {
using Common = CommonStateBehaviour;
template <StateActions Words>
using StateBinding = ClassBinding<ActionState<Words>, Common>;

/// The fields of those who strike; each calls the number of its attack by another name.
std::vector<Member> attackFields(const char* index) {
    return {{index, &Common::mIndex},
            FIELDS(Common, mActionTime, mPreResetTime, mPreNameLst, mPreReset, mAfterResetTime, mAfterNameLst, mAfterReset, mHaveAction)};
}
const std::vector<Member> actionFields{FIELDS(Common, mActionTime, mHaveAction)}, skillFields{{"mSkillIndex", &Common::mIndex}};

ClassBinding<Common, StateBehaviour> common("CommonStateBehaviour", {FIELDS(Common, mCanMove, mResetLst, mExitReset, mFsm)});
StateBinding<StateActions{.begin = BeginAttack, .act = Attack, .atExit = true}> attack("AttackStateBehaviour", attackFields("mAttackIndex"));
StateBinding<StateActions{.begin = ToolAttackStart, .act = ToolAttack, .atExit = true}> tool("ToolAttackStateBehaviour", attackFields("mToolType"));
StateBinding<StateActions{.begin = BeginSpecialAttack, .act = SpecialAttack}> special("SpecialAttackStateBehaviour", attackFields("mAttackIndex"));
StateBinding<StateActions{.begin = BeginSpecialAttack, .act = SpecialAttack, .secondAct = BowSpecialAttack}> bow("BowSpecialBehaviour",
                                                                                             attackFields("mAttackIndex"));
StateBinding<StateActions{.begin = BowStartAttack, .index = 1}> bowAttack("BowAttackBehaviour", {});
StateBinding<StateActions{.begin = Hit, .end = Hit, .index = 1}> hit("HitStateBehaviour", {});
StateBinding<StateActions{.act = Die, .index = 1}> die("DieStateBehaviour", actionFields);
StateBinding<StateActions{.act = Boom, .index = 1}> boom("BoomStateBehaviour", actionFields);
StateBinding<StateActions{.begin = BeginAffectSkill}> skillBegin("SkillBeginStateBehaviour", skillFields);
StateBinding<StateActions{.begin = AffectSkill}> skillOver("SkillOverStateBehaviour", skillFields);
StateBinding<StateActions{.begin = EnterSpecialState, .end = ExitSpecialState}> state("SpecialStateBehaviour",
                                                                     {{"mSpecialState", &Common::mIndex}});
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
    FIELDS(AttackMachineBehaviour, mCanMove, mAttackIndex, mFsm, mActionTime, mAfterResetTime, mExitResetLst, mAfterReset, mHaveAction)
});
ClassBinding<ResetBoolBehaviour, StateBehaviour> resetFlags("ResetBoolBehaviour", {FIELDS(ResetBoolBehaviour, mResetLst)});
ClassBinding<ResetParameterBehaviour, ResetBoolBehaviour> resetNumbers("ResetParameterBehaviour", {});
ClassBinding<BulletEndStateBehaviour, StateBehaviour> bulletEnd("BulletEndStateBehaviour", {FIELDS(BulletEndStateBehaviour, time, mReset)});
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
