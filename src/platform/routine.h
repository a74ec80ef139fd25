#pragma once
#include <coroutine>
#include <functional>
#include <memory>
#include <type_traits>

#include "platform/reused.h"
#include "platform/scene/object.h"

/// Something that finishes by itself and can be waited for: a web request, a scene that loads.
class Waitable {
   public:
    virtual ~Waitable() = default;
    virtual bool done() const = 0;
};

// What a routine can wait for: co_yield Seconds(0.2f).
struct NextFrame {};
struct EndOfFrame {};  ///< goes on in this frame, after everything was drawn
struct Seconds {
    explicit Seconds(float seconds) : time(seconds) {}
    float time;
};
struct Until {
    explicit Until(std::function<bool()> condition) : test(std::move(condition)) {}
    explicit Until(std::shared_ptr<const Waitable> what) : test([what] { return what->done(); }) {}
    std::function<bool()> test;
};

/// A function that is spread over frames. Write it as a named function or member function that takes values and
/// `Ref`s; the compiler refuses pointers, references and lambdas. It dies with its host and with the object whose
/// member function it is. Keep `co_yield` lines plain: names, numbers and calls, no `?:`, no braces, and lambdas that
/// capture `this`, numbers and `Ref`s only (the compiler frees other temporaries twice).
class Routine {
   public:
    using promise_type = RoutinePromise;
    explicit Routine(RoutinePromise* promise) : mPromise(promise) {}
    Routine(Routine&& other) noexcept : mPromise(std::exchange(other.mPromise, nullptr)) {}
    Routine& operator=(Routine&&) = delete;
    ~Routine();  ///< one that was never started ends here

   private:
    friend Ref<Object> startRoutine(Component& host, Routine routine);
    RoutinePromise* mPromise;
};

/// Runs the routine's first step before it returns, the others frame by frame. Gives a handle for `stopRoutine`, null
/// when the routine has ended already. An inactive host refuses with a log line.
Ref<Object> startRoutine(Component& host, Routine routine);
void stopRoutine(Ref<Object> routine);
void stopRoutines(Component& host);

struct RoutinePromise : Object {
    template <class... A>
    explicit RoutinePromise(A&... arguments) {
        rememberSelf(arguments...);
    }
    ~RoutinePromise() override;
    // Of the whole routine, with all that it keeps between its steps.
    static void* operator new(size_t size) { return ReusedMemory::take(size); }
    static void operator delete(void* place, size_t size) { ReusedMemory::giveBack(place, size); }

    Routine get_return_object() { return Routine(this); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception();

    std::suspend_always yield_value(NextFrame);
    std::suspend_always yield_value(EndOfFrame);
    std::suspend_always yield_value(Seconds wait);
    std::suspend_always yield_value(Until wait);

   private:
    friend class Loop;
    friend class Routine;
    friend class Component;
    friend Ref<Object> startRoutine(Component& host, Routine routine);
    friend void stopRoutine(Ref<Object> routine);
    friend void stopRoutines(Component& host);

    void begin(Component& host);
    static void stopAll(Component& host);

    template <class Self, class... Rest>
    void rememberSelf(Self& self, Rest&...) {
        if constexpr (std::is_base_of_v<Object, Self>) {
            mSelf = Ref<Object>(&self);
            mHasSelf = true;
        }
    }
    void rememberSelf() {}

    void resume();
    void stop();
    void free();
    void sleep(uint8_t kind, double due, bool thisFrame);

    enum Kind : uint8_t { Frame, Time, Condition, FrameEnd };
    Component* mHost = nullptr;
    RoutinePromise *mNext = nullptr, *mPrevious = nullptr;  // the host's routines
    Ref<Object> mSelf;
    std::function<bool()> mTest;
    size_t mSleeper = ~size_t{0};
    bool mHasSelf = false, mRunning = false, mStopped = false;
};

template <class T>
constexpr bool safeForRoutine = !std::is_pointer_v<T> && !std::is_reference_v<T>;
template <class T>
constexpr bool isRoutineSelf = std::is_lvalue_reference_v<T> && std::is_base_of_v<Object, std::remove_reference_t<T>>;

template <class... A>
struct std::coroutine_traits<Routine, A...> {
    static_assert((safeForRoutine<A> && ...), "a routine takes values and Refs, no pointers or references");
    using promise_type = RoutinePromise;
};
template <class Self, class... A>
    requires isRoutineSelf<Self>
struct std::coroutine_traits<Routine, Self, A...> {
    static_assert((safeForRoutine<A> && ...), "a routine takes values and Refs, no pointers or references");
    using promise_type = RoutinePromise;
};
