#pragma once
#include <array>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/scene/object.h"

struct Time {
    float dt = 0;             ///< of this frame, scaled
    float unscaledDt = 0;     ///< of this frame, as it came from outside
    double now = 0;           ///< sum of dt
    double unscaledNow = 0;
    float scale = 1;
    uint32_t frame = 0;
    static constexpr float FixedStep = 0.02f;
    /// A time counts as reached this much early: sums of frames miss round numbers by a hair.
    static constexpr double Tolerance = 0.0001;
};

/// Where services of the platform take their turn within a frame.
enum class Phase { Input, Contacts, Render, Count };

/// One frame at a time: everything the game does happens in here. Nothing in it knows the time of day, so tests step
/// it by hand and the same steps give the same run.
class Loop {
   public:
    Loop();
    ~Loop();  ///< tells all components that the program ends, then ends them
    static Loop& get();
    static bool exists();

    /// One frame of `dt` seconds.
    void runFrame(float dt);
    const Time& time() const { return mTime; }
    void setTimeScale(float scale) { mTime.scale = scale; }

    /// Runs `act` on the main thread at the beginning of the next frame. Any thread may call it.
    void post(std::function<void()> act);
    /// Runs `act` in this phase of every frame, after what was added before.
    void onPhase(Phase phase, std::function<void()> act) { mPhases[size_t(phase)].push_back(std::move(act)); }

    /// Runs `act` once after `seconds` of scaled time, unless `owner` is gone by then, or back in its pool.
    void delay(float seconds, PooledRef<Object> owner, std::function<void()> act);
    /// Moves an object to a place in the world, unless it goes back to its pool; a later move of the same object replaces it.
    void moveTo(Transform& what, Vec3 target, float seconds, std::function<void()> done = {});
    void stopMoving(Transform& what);

    void quit() { mQuit = true; }
    bool isQuitting() const { return mQuit; }
    void notifyAppPause(bool paused);  ///< the player went to another program, or came back

    /// Frees an object at the end of the frame, when nobody's methods are on the stack any more.
    void deleteLater(std::unique_ptr<Object> object);

    /// Switches off every root object that is not kept across scenes, so that nobody finds it any more, and ends it with
    /// this frame.
    void destroyScene();
    const std::vector<SceneObject*>& objects() const { return mObjects; }  ///< in order of creation

   private:
    friend class Component;
    friend class SceneObject;
    friend struct CoroutinePromise;
    friend class Coroutine;

    struct WaitingCoroutine {  // a routine's place, kept from its start to its end
        double due = 0;
        uint32_t firstFrame = 0;
        uint8_t kind = 0;
        CoroutinePromise* routine = nullptr;  // null when it ended
    };

    void runPosted();
    void runPhase(Phase phase);
    void startComponents();
    void runFixedUpdates();
    template <class Call>
    void runUpdates(UpdateKind step, const char* hook, Call call);
    void runDelays();
    void runMoves();
    void runRoutines(bool endOfFrame);
    bool isDue(const WaitingCoroutine& sleeper);
    void destroyRequested();
    void destroyTree(SceneObject& root);
    void destroyComponents(const std::vector<Component*>& components);
    void releaseHandles();
    void deleteDestroyed();

    struct Delay {
        double due;
        uint32_t firstFrame;
        PooledRef<Object> owner;
        bool hasOwner;
        std::function<void()> act;
    };
    struct Move {
        PooledRef<Transform> what;
        Vec3 from, to;
        double startTime, seconds;
        std::function<void()> done;
    };

    Time mTime;
    double mFixedTime = 0;
    std::array<std::vector<std::function<void()>>, size_t(Phase::Count)> mPhases;
    std::array<std::vector<Component*>, UpdateKindCount> mUpdateLists;  // by creation; shortened in freeMemory() only
    std::vector<Component*> mToStart, mStarting;
    std::vector<WaitingCoroutine> mWaitingCoroutines;
    std::vector<Delay> mDelays;
    std::vector<Move> mMoves;
    std::vector<SceneObject*> mObjects;
    std::vector<SceneObject*> mObjectsToDestroy, mDestroyedObjects;
    std::vector<Component*> mComponentsToDestroy, mDestroyedComponents;
    std::vector<std::unique_ptr<Object>> mToDelete, mDeleting;
    uint32_t mNextId = 1;
    uint32_t mLastStartFrame = 0;  // the last frame whose start step is over
    int mHookDepth = 0;  // of hooks that switch others on and off
    bool mQuit = false, mIsRendered = false;
    std::mutex mPostLock;
    std::vector<std::function<void()>> mPosted;
};

inline Loop& Component::loop() const { return Loop::get(); }
