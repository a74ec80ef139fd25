#include "platform/scene/animator.h"

#include <fmt/format.h>

#include <charconv>

#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/loop.h"
#include "platform/scene/renderables.h"

int32_t parameterId(std::string_view name) {
    uint32_t hash = 2166136261u;
    for (const char c : name) hash = (hash ^ static_cast<uint8_t>(c)) * 16777619u;
    return static_cast<int32_t>(hash);
}

// ------------------------------------------------------------------ reading

/// What a pose can move.
static constexpr std::pair<std::string_view, float BoxFigure::*> PoseFields[]{
    {"phase", &BoxFigure::phase}, {"raise", &BoxFigure::raise}, {"fall", &BoxFigure::fall}, {"size", &BoxFigure::size}};

static std::string_view trimmed(std::string_view text) {
    while (text.starts_with(' ')) text.remove_prefix(1);
    while (text.ends_with(' ')) text.remove_suffix(1);
    return text;
}
/// Takes what stands before `mark` off the text; all of it without one.
static std::string_view takeUntil(std::string_view& text, std::string_view mark) {
    const size_t at = std::min(text.find(mark), text.size());
    const std::string_view taken = trimmed(text.substr(0, at));
    text.remove_prefix(std::min(at + mark.size(), text.size()));
    return taken;
}
static float parseNumber(std::string_view text) {
    float value = 0;
    text = trimmed(text);
    if (std::from_chars(text.data(), text.data() + text.size(), value).ptr != text.data() + text.size() || text.empty())
        throw FormatError(fmt::format("\"{}\" is no number", text));
    return value;
}

int AnimationStateMachine::stateIndex(std::string_view wanted) const {
    for (size_t i = 0; i < mStates.size(); ++i)
        if (mStates[i].name == wanted) return static_cast<int>(i);
    throw FormatError(fmt::format("there is no state \"{}\"", wanted));
}

void AnimationStateMachine::readTransition(std::string_view text) {
    const std::string_view from = takeUntil(text, ">");
    Transition way{stateIndex(takeUntil(text, ":")), {}};
    while (!text.empty()) {
        std::string_view one = takeUntil(text, ",");
        if (one.starts_with("after ")) {
            way.when.push_back({Condition::After, 0, parseNumber(one.substr(6))});
            continue;
        }
        const bool isNot = one.starts_with('!');
        if (isNot) one.remove_prefix(1);
        const size_t sign = one.find_first_of("<>=");
        const std::string_view wanted = trimmed(one.substr(0, sign));
        const auto known = std::ranges::find(mParameters, wanted, &Parameter::name);
        if (known == mParameters.end()) throw FormatError(fmt::format("there is no parameter \"{}\"", wanted));
        const int parameter = static_cast<int>(known - mParameters.begin());
        if (sign == std::string_view::npos)
            way.when.push_back({isNot ? Condition::Less : Condition::More, parameter, 0.5f});
        else
            way.when.push_back({one[sign] == '>' ? Condition::More : one[sign] == '<' ? Condition::Less : Condition::Equal,
                                parameter, parseNumber(one.substr(sign + 1))});
    }
    for (size_t i = 0; i < mStates.size(); ++i)
        if (from == "*" ? static_cast<int>(i) != way.to : static_cast<int>(i) == stateIndex(from)) mStates[i].transitions.push_back(way);
}

std::shared_ptr<AnimationStateMachine> AnimationStateMachine::parse(std::string_view json, const std::string& file) try {
    const std::shared_ptr<AnimationStateMachine> made(new AnimationStateMachine);
    const Value all = parseJson(json, file);
    const auto readNames = [&](const char* list, Kind kind) {
        for (const Value& one : listOf(memberOf(all, list)))
            made->mParameters.push_back({textOf(one), parameterId(textOf(one)), kind});
    };
    readNames("numbers", Number), readNames("flags", Flag), readNames("triggers", Trigger);
    for (const Value& from : listOf(memberOf(all, "states"))) {
        State& state = made->mStates.emplace_back();
        state.name = textOf(memberOf(from, "name"));
        state.seconds = static_cast<float>(numberOf(memberOf(from, "seconds"), 1));
        if (!(state.seconds > 0)) throw FormatError("state \"" + state.name + "\" takes no time");
        if (const Value& repeats = memberOf(from, "repeats"); !repeats.isNull()) state.repeats = repeats.as<bool>();
        if (const auto* poses = std::get_if<Value::Map>(&memberOf(from, "pose").data))
            for (const auto& [field, values] : **poses) {
                const auto known = std::ranges::find(PoseFields, field, [](const auto& one) { return one.first; });
                if (known == std::end(PoseFields)) throw FormatError("a figure has no \"" + field + "\" to move");
                PoseCurve& pose = state.poseCurves.emplace_back(known->second);
                for (const Value& value : listOf(values)) pose.values.push_back(static_cast<float>(numberOf(value)));
                if (pose.values.empty()) throw FormatError("\"" + field + "\" has no values");
            }
        for (const Value& behaviour : listOf(memberOf(from, "behaviours"))) {
            const std::string wanted = textOf(memberOf(behaviour, "class"));
            const Class* type = findClass(wanted);
            if (!type || !type->make || !type->is(classOf<StateBehaviour>()))
                throw FormatError("there is no state behaviour \"" + wanted + "\"");
            state.behaviours.push_back({type, prepareFields(*type, memberOf(behaviour, "fields"))});
        }
    }
    if (made->mStates.empty()) throw FormatError("there are no states");
    for (const Value& way : listOf(memberOf(all, "ways"))) made->readTransition(textOf(way));
    return made;
} catch (const FormatError& error) {
    throw FormatError(file + ": " + error.what());
}

// ------------------------------------------------------------------ playing

void Animator::onAwake() {
    mIsAwake = true;
    mFigure = object().getInChildren<BoxFigure>();
    if (!motions) return;
    for (const AnimationStateMachine::State& state : motions->mStates) {
        auto& own = mBehaviours.emplace_back();
        for (const AnimationStateMachine::Behaviour& behaviour : state.behaviours) {
            own.emplace_back(static_cast<StateBehaviour*>(behaviour.type->make().release()));
            applyFields(behaviour.fields, *behaviour.type, *own.back());
        }
    }
}

/// A figure that went back to its pool in the middle of a state leaves it only now.
void Animator::onEnable() {
    exitState();
    isPaused = false;
    mValues.assign(motions ? motions->mParameters.size() : 0, 0);
    mState = -1;
}

void Animator::set(int32_t parameter, float value) {
    for (size_t i = 0; i < mValues.size(); ++i)
        if (motions->mParameters[i].id == parameter) mValues[i] = value;
}
float Animator::get(int32_t parameter) const {
    for (size_t i = 0; i < mValues.size(); ++i)
        if (motions->mParameters[i].id == parameter) return mValues[i];
    return 0;
}

const std::string& Animator::state() const {
    static const std::string none;
    return mState < 0 ? none : motions->mStates[size_t(mState)].name;
}

void Animator::play(std::string_view state) {
    if (motions) enterState(motions->stateIndex(state));
}

void Animator::overrideState(std::string_view state, std::string_view other) {
    if (!motions) return;
    const int shown = motions->stateIndex(other);
    for (size_t i = 0; i < motions->mStates.size(); ++i) {
        if (mPoseStates.size() == i) mPoseStates.push_back(static_cast<int>(i));
        if (motions->mStates[i].name == state) mPoseStates[i] = shown;
    }
}

bool Animator::isSatisfied(const AnimationStateMachine::Transition& way) const {
    for (const auto& [test, parameter, value] : way.when) {
        const float at = test == AnimationStateMachine::Condition::After ? mTime : mValues[size_t(parameter)];
        const bool right = test == AnimationStateMachine::Condition::Less    ? at < value
                           : test == AnimationStateMachine::Condition::More  ? at > value
                           : test == AnimationStateMachine::Condition::Equal ? at == value
                                                               : at >= value;
        if (!right) return false;
    }
    return true;
}

void Animator::exitState() {
    if (mState >= 0)
        for (const auto& one : mBehaviours[size_t(mState)]) one->exit(*this, mTime);
}
void Animator::enterState(int state) {
    exitState();
    mState = state;
    mTime = 0;
    for (const auto& one : mBehaviours[size_t(mState)]) one->enter(*this);
}

void Animator::applyPose() const {
    if (mState < 0) return;  // a behaviour gave the figure back to its pool
    const AnimationStateMachine::State& state = poseState();
    if (!mFigure || state.poseCurves.empty()) return;
    const float part = state.repeats ? mTime - std::floor(mTime) : std::min(mTime, 1.0f);
    for (const auto& [field, values] : state.poseCurves) {
        const float at = part * static_cast<float>(values.size() - 1);
        const size_t left = std::min(static_cast<size_t>(at), values.size() - 1), right = std::min(left + 1, values.size() - 1);
        mFigure->*field = values[left] + (values[right] - values[left]) * (at - static_cast<float>(left));
    }
}

/// The way that leads out of its state now, null without one.
const AnimationStateMachine::Transition* Animator::takeTransition() {
    for (const AnimationStateMachine::Transition& way : motions->mStates[size_t(mState)].transitions) {
        if (!isSatisfied(way)) continue;
        for (const AnimationStateMachine::Condition& used : way.when)
            if (used.test != AnimationStateMachine::Condition::After && motions->mParameters[size_t(used.parameter)].kind == AnimationStateMachine::Trigger)
                mValues[size_t(used.parameter)] = 0;
        return &way;
    }
    return nullptr;
}

/// Its state hears of the last moments, too: in a long frame, what they bring would be lost.
void Animator::advance(float seconds) {
    if (!motions) return;
    if (mState < 0) enterState(0);
    mTime += seconds / poseState().seconds;
    const AnimationStateMachine::Transition* const way = takeTransition();
    for (const auto& one : mBehaviours[size_t(mState)]) one->update(*this, mTime);
    if (way && mState >= 0) enterState(way->to);
    applyPose();
}

void Animator::animate() {
    if (!isPaused && speed != 0) advance(loop().time().dt * speed);
}

[[maybe_unused]] static const bool isAsset = [] {
    registerAssetLoader("motions", [](const std::string& bytes, const std::string& name) -> std::shared_ptr<Asset> {
        return AnimationStateMachine::parse(bytes, name);
    });
    return true;
}();
/// What it reports and holds is made for the motions that it woke with.
static void setMotions(Animator& self, RecordPtr<AnimationStateMachine> wanted) {
    if (self.isAwake()) throw InvalidOperation("an animator keeps its motions");
    self.motions = std::move(wanted);
}
static ClassBinding<AnimationStateMachine, Asset> motionsClass("Motions", {});
static ClassBinding<StateBehaviour> stateBehaviour("StateBehaviour", {});
static ClassBinding<Animator, Component> animator("Animator", {
    {"motions", property(+[](Animator& self) { return self.motions; }, setMotions)},
    {"speed", &Animator::speed},
    {"Play", &Animator::play},
});
