#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/files/assets.h"
#include "platform/scene/object.h"

class Animator;
class BoxFigure;

/// The number by which animators know a parameter: FNV-1a of its name.
int32_t parameterId(std::string_view name);

/// What happens at certain moments of a state. Every animator has objects of its own for its states. `time` is 0 where the
/// state begins and 1 after one play; a state that repeats counts on.
class StateBehaviour : public Object {
   public:
    virtual void enter(Animator&) {}
    virtual void update(Animator&, float) {}
    virtual void exit(Animator&, float) {}
};

/// The states of a kind of figure and what leads from one to another; many animators share it.
///     {"flags": ["runfast"], "triggers": ["die", "hit"], "numbers": ["speed"],
///      "states": [{"name": "idle"}, {"name": "walk", "seconds": 0.6, "repeats": true, "pose": {"phase": [0, 6.283]}},
///                 {"name": "die", "pose": {"fall": [0, 1.57]}, "behaviours": [{"class": "DieStateBehaviour"}]}],
///      "ways": ["idle > walk: speed > 0.05", "* > die: die", "walk > idle: speed < 0.05"]}
/// A figure begins in the first state. The first way whose conditions all hold is taken: flags and triggers, "!flag",
/// numbers beside > < =, "after 0.9" for a part of the state's time. A trigger is gone once a way has used it. A pose moves
/// phase, raise, fall and size of the BoxFigure through values that are spread evenly over the state's time.
class AnimationStateMachine : public Asset {
   public:
    enum Kind : uint8_t { Number, Flag, Trigger };
    struct Parameter {
        std::string name;
        int32_t id;
        Kind kind;
    };
    const std::vector<Parameter>& parameters() const { return mParameters; }
    /// Throws a FormatError that names the file and what is wrong.
    static std::shared_ptr<AnimationStateMachine> parse(std::string_view json, const std::string& file);

   private:
    AnimationStateMachine() = default;  // without a state it would be none
    friend class Animator;
    struct Condition {
        enum Test : uint8_t { More, Less, Equal, After } test;
        int parameter;
        float value;
    };
    struct Transition {
        int to;
        std::vector<Condition> when;
    };
    struct PoseCurve {
        float BoxFigure::*field;
        std::vector<float> values;
    };
    struct Behaviour {
        const Class* type;
        ScriptValue fields;
    };
    struct State {
        std::string name;
        float seconds = 1;
        bool repeats = false;
        std::vector<PoseCurve> poseCurves;
        std::vector<Behaviour> behaviours;
        std::vector<Transition> transitions;
    };
    int stateIndex(std::string_view wanted) const;
    void readTransition(std::string_view text);
    std::vector<Parameter> mParameters;
    std::vector<State> mStates;
};

/// Steps a figure through its motions. Switched on again, it begins anew with all parameters at 0.
class Animator : public Component {
   public:
    std::shared_ptr<AnimationStateMachine> motions;  ///< before it wakes
    float speed = 1;  ///< at 0 it stands still, and nothing leads it to another state
    bool isPaused = false;

    /// Flags and triggers are 0 or 1. A parameter that these motions don't have changes nothing.
    void set(int32_t parameter, float value);
    float get(int32_t parameter) const;
    void play(std::string_view state);  ///< from its beginning, whatever the ways say
    void advance(float seconds);
    const std::string& state() const;
    /// From now on it moves like `other` wherever it is in `state`, for as long as that takes; behaviours and ways stay. Other
    /// animators with the same motions don't change. A state that these motions don't have changes nothing.
    void overrideState(std::string_view state, std::string_view other);

    /// Calls `act` with each behaviour of class T, in the order of the states.
    template <class T, class Act>
    void forEachBehaviour(Act act) const {
        for (const auto& state : mBehaviours)
            for (const auto& one : state)
                if (T* fits = dynamic_cast<T*>(one.get())) act(*fits);
    }

    void onAwake() override;
    void onEnable() override;
    void animate() override;
    bool isAwake() const { return mIsAwake; }

   private:
    const AnimationStateMachine::State& poseState() const { return motions->mStates[size_t(mPoseStates.empty() ? mState : mPoseStates[size_t(mState)])]; }
    bool isSatisfied(const AnimationStateMachine::Transition& way) const;
    const AnimationStateMachine::Transition* takeTransition();
    void exitState();
    void enterState(int state);
    void applyPose() const;
    BoxFigure* mFigure = nullptr;
    std::vector<float> mValues;
    std::vector<std::vector<std::unique_ptr<StateBehaviour>>> mBehaviours;  // by state
    std::vector<int> mPoseStates;                                                // by state, once one was replaced
    bool mIsAwake = false;
    int mState = -1;                                                        // before the first step
    float mTime = 0;
};
