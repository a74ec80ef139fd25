#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/files/assets.h"
#include "platform/scene/object.h"

class Animator;
class BoxFigure;

/// Returns the id of an animation parameter: the FNV-1a hash of its name.
int32_t parameterId(std::string_view name);

/// Code that runs during an animation state. Every animator has its own objects for its states. The functions receive the
/// progress of the state: 0 at its beginning, 1 after one cycle; a repeating state counts on.
class StateBehaviour : public Object {
   public:
    virtual void enter(Animator&) {}
    virtual void update(Animator&, float) {}
    virtual void exit(Animator&, float) {}
};

/// The animation states of a kind of model and the transitions between them. Many animators share one.
///     {"flags": ["runfast"], "triggers": ["die", "hit"], "numbers": ["speed"],
///      "states": [{"name": "idle"}, {"name": "walk", "seconds": 0.6, "repeats": true, "pose": {"phase": [0, 6.283]}},
///                 {"name": "die", "pose": {"fall": [0, 1.57]}, "behaviours": [{"class": "DieStateBehaviour"}]}],
///      "ways": ["idle > walk: speed > 0.05", "* > die: die", "walk > idle: speed < 0.05"]}
/// The first state is the initial one. Each frame takes the first transition ("ways") whose conditions are all met; "*"
/// starts from any other state. Conditions are flags and triggers, "!flag", numbers with > < =, and "after 0.9" for the
/// progress of the state. A transition resets the triggers that it uses. "pose" moves the fields phase, raise, fall and
/// size of the BoxFigure through values that are spread evenly over the state's duration.
class AnimationStateMachine : public Asset {
   public:
    enum Kind : uint8_t { Number, Flag, Trigger };
    struct Parameter {
        std::string name;
        int32_t id;
        Kind kind;
    };
    const std::vector<Parameter>& parameters() const { return mParameters; }
    /// Throws a FormatError with the file and the error.
    static std::shared_ptr<AnimationStateMachine> parse(std::string_view json, const std::string& file);

   private:
    AnimationStateMachine() = default;  // only parse() creates one, because it needs at least one state
    friend class Animator;
    struct Condition {
        enum Test : uint8_t { More, Less, Equal, After } test;  // After compares the progress of the state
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

/// Plays the animations of a model. Each time it is enabled, it starts in the first state with all parameters at 0.
class Animator : public Component {
   public:
    std::shared_ptr<AnimationStateMachine> stateMachine;  ///< set before onAwake(), constant from then on
    float speed = 1;  ///< playback speed; at 0 the state never changes
    bool isPaused = false;

    /// Sets a parameter; flags and triggers are 0 or 1. Does nothing if the state machine has no such parameter.
    void set(int32_t parameter, float value);
    float get(int32_t parameter) const;
    void play(std::string_view state);  ///< enters a state at its beginning; throws if there is none
    /// Advances the animation by `seconds` and takes a transition if one is due.
    void advance(float seconds);
    /// Returns the name of the current state, empty before the first frame.
    const std::string& state() const;
    /// Plays the pose and duration of `other` in place of those of `state`, in this animator only. Behaviours and
    /// transitions stay. Does nothing if there is no `state`; throws a FormatError if there is no `other`.
    void overrideState(std::string_view state, std::string_view other);

    /// Calls `action` with each behaviour of class T, in the order of the states.
    template <class T, class Action>
    void forEachBehaviour(Action action) const {
        for (const auto& state : mBehaviours)
            for (const auto& behaviour : state)
                if (T* fits = dynamic_cast<T*>(behaviour.get())) action(*fits);
    }

    void onAwake() override;
    void onEnable() override;
    void animate() override;
    bool isAwake() const { return mIsAwake; }

   private:
    const AnimationStateMachine::State& poseState() const {  // the state whose pose is played
        return stateMachine->mStates[size_t(mPoseStates.empty() ? mState : mPoseStates[size_t(mState)])];
    }
    bool isSatisfied(const AnimationStateMachine::Transition& transition) const;
    const AnimationStateMachine::Transition* takeTransition();
    void exitState();
    void enterState(int state);
    void applyPose() const;
    Ref<BoxFigure> mFigure;
    std::vector<float> mValues;
    std::vector<std::vector<std::unique_ptr<StateBehaviour>>> mBehaviours;  // by state
    std::vector<int> mPoseStates;  // by state: the state whose pose it plays; empty until one is overridden
    bool mIsAwake = false;
    int mState = -1;               // -1 before the first frame
    float mProgress = 0;           // of the state
    int mExitCount = 0;            // increases each time a state is left
};
