#pragma once
#include <array>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/scene/object.h"

/// The game's clock. Times are in seconds.
struct Time {
    float dt = 0;             ///< length of this frame, scaled
    float unscaledDt = 0;     ///< length of this frame as passed to `Loop::runFrame`
    double now = 0;           ///< sum of all `dt`
    double unscaledNow = 0;
    float scale = 1;
    uint32_t frame = 0;       ///< number of this frame, from 1
    static constexpr float FixedStep = 0.02f;  ///< between two fixed updates
    /// A due time counts as reached this much early, because summed frame times miss round numbers by rounding errors.
    static constexpr double Tolerance = 0.0001;
};

/// The points of a frame at which the platform's services run: Input at its beginning, Contacts after the fixed updates,
/// Render after the late updates.
enum class Phase { Input, Contacts, Render, Count };

/// The frame loop: owns all scene objects and runs everything in the game, frame by frame. The caller provides the
/// time, so that equal frame times repeat a run exactly. There is at most one loop. Only `post` can be called
/// from other threads.
class Loop {
   public:
    Loop();
    ~Loop();  ///< calls `onAppQuit` on all components, then destroys everything
    static Loop& get();
    static bool exists();

    /// Runs one frame of `dt` seconds. The order: posted calls, input, starts, fixed updates, contacts, updates,
    /// delays, moves, coroutines, animations, late updates, rendering, coroutines that wait for the end of the frame,
    /// destruction.
    void runFrame(float dt);
    const Time& time() const { return mTime; }
    void setTimeScale(float scale) { mTime.scale = scale; }

    /// Calls `action` on the main thread at the beginning of the next frame. Any thread can call this.
    void post(std::function<void()> action);
    /// Calls `action` in this phase of every frame, after the actions that were added earlier.
    void onPhase(Phase phase, std::function<void()> action) { mPhases[size_t(phase)].push_back(std::move(action)); }

    /// Calls `action` once after `seconds` of scaled time, in the next frame at the earliest. Skips the call if `owner`
    /// has been destroyed or returned to its pool. A null `owner` means that there is none.
    void delay(float seconds, PooledRef<Object> owner, std::function<void()> action);
    /// Moves an object in a straight line to a world position, in `seconds` of scaled time, then calls `done`. The move
    /// ends without `done` when the object is destroyed, returns to its pool or is moved again.
    void moveTo(Transform& transform, Vec3 target, float seconds, std::function<void()> done = {});
    /// Stops a move without calling `done`.
    void stopMoving(Transform& transform);

    /// Asks the program to end after this frame.
    void quit() { mQuit = true; }
    bool isQuitting() const { return mQuit; }
    void notifyAppPause(bool paused);  ///< calls `onAppPause`: the player switched to another program or returned

    /// Deletes an object at the end of the frame, when none of its methods can be on the call stack; at once if there is no loop,
    /// or if another thread was the last to use the object.
    template <class T>
    static void deleteLater(std::unique_ptr<T> object) {
        deleteLater(Garbage(object.release(), [](void* garbage) { delete static_cast<T*>(garbage); }));
    }

    /// Deactivates all root objects without `keepAcrossScenes`, so that searches skip them, and destroys them at the
    /// end of the frame.
    void destroyScene();

   private:
    friend class Component;
    friend class SceneObject;
    friend struct CoroutinePromise;
    friend class Coroutine;

    struct WaitingCoroutine {  // one for each coroutine, from its start to its end
        double due = 0;                       // scaled time
        uint32_t firstFrame = 0;              // continues in this frame at the earliest
        uint8_t kind = 0;                     // a CoroutinePromise::WaitKind
        CoroutinePromise* promise = nullptr;  // null when the coroutine has ended
    };

    void runPosted();
    void runPhase(Phase phase);
    void startComponents();
    void runFixedUpdates();
    template <class Call>
    void runUpdates(UpdateKind kind, const char* hook, Call call);
    void runDelays();
    void runMoves();
    void runCoroutines(bool endOfFrame);
    bool isDue(const WaitingCoroutine& waiting);
    void destroyRequested();
    void destroyTree(SceneObject& root);
    void destroyComponents(const std::vector<Component*>& components);
    void releaseHandles();
    void deleteDestroyed();

    using Garbage = std::unique_ptr<void, void (*)(void*)>;  // of any type
    static void deleteLater(Garbage garbage);

    struct Delay {
        double due;
        uint32_t firstFrame;
        PooledRef<Object> owner;
        bool hasOwner;
        std::function<void()> action;
    };
    struct Move {
        PooledRef<Transform> transform;
        Vec3 from, to;
        double startTime, seconds;
        std::function<void()> done;
    };

    Time mTime;
    double mFixedTime = 0;
    std::array<std::vector<std::function<void()>>, size_t(Phase::Count)> mPhases;
    // By update kind, in order of creation. Only deleteDestroyed() shortens them, so indices stay valid during updates.
    std::array<std::vector<Component*>, UpdateKindCount> mUpdateLists;
    std::vector<Component*> mToStart, mStarting;
    std::vector<WaitingCoroutine> mWaitingCoroutines;
    std::vector<Delay> mDelays;
    std::vector<Move> mMoves;
    std::vector<SceneObject*> mObjects;  // in order of creation
    std::vector<SceneObject*> mObjectsToDestroy, mDestroyedObjects;
    std::vector<Component*> mComponentsToDestroy, mDestroyedComponents;
    std::vector<Garbage> mToDelete, mDeleting;
    uint32_t mNextId = 1;
    uint32_t mLastStartFrame = 0;  // the last frame whose start hooks have run
    int mHookDepth = 0;  // nested calls of hooks, limited by Component::callHook()
    bool mQuit = false, mIsRendered = false;  // mIsRendered: this frame's render phase is over
    std::mutex mPostLock;
    std::vector<std::function<void()>> mPosted;
};

inline Loop& Component::loop() const { return Loop::get(); }

/// Keeps a value until the end of the frame. For everything that scripts replace, remove or no longer use: they run in the
/// middle of most C++ functions, which may still refer to it.
template <class T>
void releaseLater(T value) {
    if constexpr (requires { value.empty(); }) {
        if (value.empty()) return;
    } else if constexpr (requires { !value; }) {
        if (!value) return;
    }
    Loop::deleteLater(std::make_unique<T>(std::move(value)));
}

/// Shares an object that lives until the end of the frame in which its last owner releases it.
template <class T>
std::shared_ptr<T> toRecord(std::unique_ptr<T> object) {
    return {object.release(), [](T* record) { Loop::deleteLater(std::unique_ptr<T>(record)); }};
}
/// Like std::make_shared, for every class that scripts can use: a plain pointer to a record stays valid while they run.
/// `tools/lint.sh` checks this.
template <class T, class... Args>
std::shared_ptr<T> makeRecord(Args&&... args) {
    return toRecord(std::make_unique<T>(std::forward<Args>(args)...));
}
