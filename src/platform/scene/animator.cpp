/*
 * Reads animation states from JSON into a machine that many animators share, and plays it on one
 * object. Parsing turns names into indices, so a misspelt state, parameter or pose field fails
 * while loading and playback needs no such lookups for conditions. Each Animator keeps its own
 * values and behaviours in vectors parallel to the machine's parameters and states. onAwake() must
 * build the behaviours and onEnable() the values before the first advance(), which moves the
 * progress, chooses a transition, updates behaviours, switches state and writes the pose to the
 * BoxFigure.
 */
#include "platform/scene/animator.h"

#include <fmt/format.h>

#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/loop.h"
#include "platform/scene/renderables.h"
#include "platform/text.h"

int32_t parameterId(std::string_view name) {
    uint32_t hash = 2166136261u;
    // The cast keeps a byte above 127 from being sign-extended where char is signed, which would
    // change the id. The multiplication wraps at 32 bits, as the hash requires.
    for (const char c : name) hash = (hash ^ static_cast<uint8_t>(c)) * 16777619u;
    return static_cast<int32_t>(hash);
}

// ------------------------------------------------------------------ loading

/// The fields of a BoxFigure that a pose can animate.
static constexpr std::pair<std::string_view, float BoxFigure::*> PoseFields[]{
    {"phase", &BoxFigure::phase}, {"raise", &BoxFigure::raise}, {"fall", &BoxFigure::fall}, {"size", &BoxFigure::size}};

/// Removes and returns the text before `mark`, or all of it if there is no mark.
static std::string_view takeUntil(std::string_view& text, std::string_view mark) {
    // Without a mark, find() returns npos and the minimum makes it the end of the text. With ">",
    // "idle > walk: speed > 0.05" gives "idle" and leaves " walk: speed > 0.05", so the later ">"
    // stays for the condition.
    const size_t at = std::min(text.find(mark), text.size());
    const std::string_view taken = trimmed(text.substr(0, at));
    text.remove_prefix(std::min(at + mark.size(), text.size()));
    return taken;
}

int AnimationStateMachine::stateIndex(std::string_view wanted) const {
    // If two states share a name, the first one is found.
    for (size_t i = 0; i < mStates.size(); ++i)
        if (mStates[i].name == wanted) return static_cast<int>(i);
    throw FormatError(fmt::format("there is no state \"{}\"", wanted));
}

// Consumes the text from left to right: source, target, then conditions separated by commas.
// Without conditions the list stays empty, which isSatisfied() accepts, so such a transition is
// due at once.
void AnimationStateMachine::readTransition(std::string_view text) {
    const std::string_view from = takeUntil(text, ">");
    Transition transition{stateIndex(takeUntil(text, ":")), {}};
    while (!text.empty()) {
        std::string_view condition = takeUntil(text, ",");
        if (condition.starts_with("after ")) {
            // The parameter index 0 only fills the field: isSatisfied() and takeTransition() look
            // at the test first and do not use the index for After.
            transition.when.push_back({Condition::After, 0, parseNumber<float>(trimmed(condition.substr(6)))});
            continue;
        }
        const bool isNegated = condition.starts_with('!');
        if (isNegated) condition.remove_prefix(1);
        const size_t sign = condition.find_first_of("<>=");
        const std::string_view wanted = trimmed(condition.substr(0, sign));
        const auto found = std::ranges::find(mParameters, wanted, &Parameter::name);
        if (found == mParameters.end()) throw FormatError(fmt::format("there is no parameter \"{}\"", wanted));
        const int parameter = static_cast<int>(found - mParameters.begin());
        if (sign == std::string_view::npos) {
            // Flags and triggers are 0 or 1, so 0.5 separates them: "die" becomes die > 0.5 and
            // "!die" becomes die < 0.5.
            transition.when.push_back({isNegated ? Condition::Less : Condition::More, parameter, 0.5f});
        } else {
            const Condition::Test test = condition[sign] == '>'   ? Condition::More
                                         : condition[sign] == '<' ? Condition::Less
                                                                  : Condition::Equal;
            transition.when.push_back({test, parameter, parseNumber<float>(trimmed(condition.substr(sign + 1)))});
        }
    }
    // "*" leaves out the target, so that a state does not keep restarting itself. Each source gets
    // its own copy, appended in file order, and that order is the priority in takeTransition().
    for (int i = 0; i < static_cast<int>(mStates.size()); ++i)
        if (from == "*" ? i != transition.to : i == stateIndex(from)) mStates[size_t(i)].transitions.push_back(transition);
}

std::shared_ptr<AnimationStateMachine> AnimationStateMachine::parse(std::string_view json, const std::string& file) try {
    // The constructor is private, so make_shared cannot call it.
    const std::shared_ptr<AnimationStateMachine> machine(new AnimationStateMachine);
    const Value root = parseJson(json, file);
    const auto readNames = [&](const char* list, Kind kind) {
        for (const Value& parameter : listOf(memberOf(root, list)))
            machine->mParameters.push_back({textOf(parameter), parameterId(textOf(parameter)), kind});
    };
    // The position in this combined list is the index that conditions store and that
    // Animator::mValues uses, whatever the kind.
    readNames("numbers", Number), readNames("flags", Flag), readNames("triggers", Trigger);
    for (const Value& from : listOf(memberOf(root, "states"))) {
        State& state = machine->mStates.emplace_back();
        state.name = textOf(memberOf(from, "name"));
        state.seconds = static_cast<float>(numberOf(memberOf(from, "seconds"), 1));
        // Written as a negation so that NaN is refused too. advance() divides by this duration.
        if (!(state.seconds > 0)) throw FormatError("state \"" + state.name + "\" must last longer than 0 seconds");
        if (const Value& repeats = memberOf(from, "repeats"); !repeats.isNull()) state.repeats = repeats.as<bool>();
        if (const auto* poses = std::get_if<Value::Map>(&memberOf(from, "pose").data))
            for (const auto& [field, values] : **poses) {
                const auto found = std::ranges::find(PoseFields, field, [](const auto& known) { return known.first; });
                if (found == std::end(PoseFields)) throw FormatError("a pose cannot move \"" + field + "\"");
                PoseCurve& pose = state.poseCurves.emplace_back(found->second);
                for (const Value& value : listOf(values)) pose.values.push_back(static_cast<float>(numberOf(value)));
                // applyPose() subtracts 1 from the number of values, which would wrap around for
                // an empty list. A single value is fine and holds the field still.
                if (pose.values.empty()) throw FormatError("\"" + field + "\" has no values");
            }
        for (const Value& behaviour : listOf(memberOf(from, "behaviours"))) {
            const std::string wanted = textOf(memberOf(behaviour, "class"));
            const Class* type = findClass(wanted);
            // The check of the base class is what permits the static_cast in onAwake(), and `make`
            // must exist because onAwake() calls it for every animator.
            if (!type || !type->make || !type->is(classOf<StateBehaviour>()))
                throw FormatError("there is no state behaviour \"" + wanted + "\"");
            state.behaviours.push_back({type, prepareFields(*type, memberOf(behaviour, "fields"))});
        }
    }
    // advance() enters state 0 without checking that it exists.
    if (machine->mStates.empty()) throw FormatError("there are no states");
    // Transitions come last because they can name any state, also one further down in the file,
    // and any parameter.
    for (const Value& transition : listOf(memberOf(root, "ways"))) machine->readTransition(textOf(transition));
    return machine;
} catch (const FormatError& error) {
    throw FormatError(file + ": " + error.what());
}

// ------------------------------------------------------------------ playback

void Animator::onAwake() {
    mIsAwake = true;
    mFigure = object().getInChildren<BoxFigure>();
    if (!stateMachine) return;
    for (const AnimationStateMachine::State& state : stateMachine->mStates) {
        // States without behaviours get an empty list too, so that the index of a state is valid
        // here as well.
        auto& own = mBehaviours.emplace_back();
        for (const AnimationStateMachine::Behaviour& behaviour : state.behaviours) {
            own.emplace_back(static_cast<StateBehaviour*>(behaviour.type->make().release()));
            applyFields(behaviour.fields, *behaviour.type, *own.back());
        }
    }
}

/// Exits the last state first, because an object does not exit it when it returns to its pool.
void Animator::onEnable() {
    exitState();
    isPaused = false;
    // Sizing the values here makes every parameter index valid. Until then, and without a state
    // machine, the list is empty, so set() does nothing and get() returns 0.
    mValues.assign(stateMachine ? stateMachine->mParameters.size() : 0, 0);
    // The first state is not entered here but by the next advance(), which also resets the
    // progress.
    mState = -1;
}

void Animator::set(int32_t parameter, float value) {
    for (size_t i = 0; i < mValues.size(); ++i)
        if (stateMachine->mParameters[i].id == parameter) mValues[i] = value;
}
float Animator::get(int32_t parameter) const {
    for (size_t i = 0; i < mValues.size(); ++i)
        if (stateMachine->mParameters[i].id == parameter) return mValues[i];
    return 0;
}

const std::string& Animator::state() const {
    // The function returns a reference, so the empty name has to outlive the call.
    static const std::string none;
    return mState < 0 ? none : stateMachine->mStates[size_t(mState)].name;
}

void Animator::play(std::string_view state) {
    // Naming the current state restarts it: its behaviours get exit and enter, and the progress
    // returns to 0. The pose follows with the next advance().
    if (stateMachine) enterState(stateMachine->stateIndex(state));
}

void Animator::overrideState(std::string_view state, std::string_view other) {
    if (!stateMachine) return;
    // Looked up before the table is touched, so an unknown name throws without changing anything.
    const int replacement = stateMachine->stateIndex(other);
    for (size_t i = 0; i < stateMachine->mStates.size(); ++i) {
        // The first call fills the table with each state's own index; later calls find it
        // complete. With three states, replacing state 1 by state 2 gives 0, 2, 2.
        if (mPoseStates.size() == i) mPoseStates.push_back(static_cast<int>(i));
        if (stateMachine->mStates[i].name == state) mPoseStates[i] = replacement;
    }
}

bool Animator::isSatisfied(const AnimationStateMachine::Transition& transition) const {
    for (const auto& [test, parameter, value] : transition.when) {
        // The progress is not clamped, so "after 0.9" is also met when a long frame jumps from 0.8
        // to 1.3.
        const float current = test == AnimationStateMachine::Condition::After ? mProgress : mValues[size_t(parameter)];
        const bool isMet = test == AnimationStateMachine::Condition::Less    ? current < value
                           : test == AnimationStateMachine::Condition::More  ? current > value
                           : test == AnimationStateMachine::Condition::Equal ? current == value
                                                                             : current >= value;
        if (!isMet) return false;
    }
    return true;
}

void Animator::exitState() {
    // Counts before the hooks run, and also when no state is active, so advance() notices every
    // exit, even one that leads back to the same state.
    ++mExitCount;
    if (mState >= 0)
        for (const auto& behaviour : mBehaviours[size_t(mState)]) behaviour->exit(*this, mProgress);
}
void Animator::enterState(int state) {
    exitState();
    // The new state and its progress are in place before the hooks, so a behaviour that asks for
    // them in enter() sees the new ones.
    mState = state;
    mProgress = 0;
    for (const auto& behaviour : mBehaviours[size_t(mState)]) behaviour->enter(*this);
}

void Animator::applyPose() const {
    if (mState < 0) return;  // a behaviour returned the object to its pool
    const AnimationStateMachine::State& state = poseState();
    BoxFigure* const figure = mFigure.get();
    if (!figure || state.poseCurves.empty()) return;
    // A repeating state keeps only the fraction of its progress, 2.25 becoming 0.25; any other
    // stays at its last value after 1.
    const float cycleProgress = state.repeats ? mProgress - std::floor(mProgress) : std::min(mProgress, 1.0f);
    for (const auto& [field, values] : state.poseCurves) {
        const float at = cycleProgress * static_cast<float>(values.size() - 1);
        // With the values 0, 1, 0 and a progress of 0.75, `at` is 1.5, so the result lies halfway
        // between values 1 and 2: 0.5. At the very end both indices are the last one.
        const size_t left = std::min(static_cast<size_t>(at), values.size() - 1), right = std::min(left + 1, values.size() - 1);
        figure->*field = values[left] + (values[right] - values[left]) * (at - static_cast<float>(left));
    }
}

/// Returns the transition that is due, or null, and resets the triggers that it uses.
const AnimationStateMachine::Transition* Animator::takeTransition() {
    for (const AnimationStateMachine::Transition& transition : stateMachine->mStates[size_t(mState)].transitions) {
        if (!isSatisfied(transition)) continue;
        // Only the chosen transition uses up its triggers. A trigger that no transition has used
        // yet stays set for later frames.
        for (const auto& [test, parameter, value] : transition.when) {
            const bool hasParameter = test != AnimationStateMachine::Condition::After;
            if (hasParameter && stateMachine->mParameters[size_t(parameter)].kind == AnimationStateMachine::Trigger)
                mValues[size_t(parameter)] = 0;
        }
        return &transition;
    }
    return nullptr;
}

/// Updates the behaviours of the old state before a transition: otherwise they would miss the end of their state in a long
/// frame. The transition is dropped if one of them leaves the state: by `play`, or when the object is pooled and reused.
void Animator::advance(float seconds) {
    if (!stateMachine) return;
    if (mState < 0) enterState(0);
    if (mState < 0) return;  // a behaviour returned the object to its pool, and it is in use again
    // Progress counts cycles, not seconds: 0.03 s in a state of 0.6 s adds 0.05. An overridden
    // state uses the duration of its replacement.
    mProgress += seconds / poseState().seconds;
    // Chosen before the updates, so a parameter that a behaviour sets in update() counts from the
    // next call on. Its triggers are reset even if the transition is then dropped.
    const AnimationStateMachine::Transition* const transition = takeTransition();
    const int exitCount = mExitCount;
    for (const auto& behaviour : mBehaviours[size_t(mState)])
        if (mExitCount == exitCount) behaviour->update(*this, mProgress);
    if (transition && mExitCount == exitCount) enterState(transition->to);
    // Runs after the switch, so a new state shows its first pose in this same frame.
    applyPose();
}

void Animator::animate() {
    // While paused or at speed 0, nothing advances: the first state is not entered and triggers
    // stay set.
    if (!isPaused && speed != 0) advance(loop().time().dt * speed);
}

static std::shared_ptr<Asset> loadMotions(const std::string& bytes, const std::string& name) {
    return AnimationStateMachine::parse(bytes, name);
}
[[maybe_unused]] static const bool isRegistered = (registerAssetLoader("motions", loadMotions), true);
/// Refuses changes after onAwake(), which created the behaviours for the states of its state machine.
static void setMotions(Animator& self, RecordPtr<AnimationStateMachine> motions) {
    if (self.isAwake()) throw InvalidOperation("the motions of an animator cannot change after it was created");
    self.stateMachine = std::move(motions);
}
static ClassBinding<AnimationStateMachine, Asset> motionsClass("Motions", {});
static ClassBinding<StateBehaviour> stateBehaviour("StateBehaviour", {});
// "motions" goes through setMotions() instead of a plain field, because a later change would leave
// mBehaviours built for the states of another machine.
static ClassBinding<Animator, Component> animator("Animator", {
    {"motions", property(+[](Animator& self) { return self.stateMachine; }, setMotions)},
    {"speed", &Animator::speed},
    {"Play", &Animator::play},
});
