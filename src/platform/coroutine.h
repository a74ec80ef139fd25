#pragma once
#include <coroutine>
#include <functional>
#include <memory>
#include <type_traits>

#include "platform/memory_pool.h"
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
class Coroutine {
   public:
    using promise_type = CoroutinePromise;
    explicit Coroutine(CoroutinePromise* promise) : mPromise(promise) {}
    Coroutine(Coroutine&& other) noexcept : mPromise(std::exchange(other.mPromise, nullptr)) {}
    Coroutine& operator=(Coroutine&&) = delete;
    ~Coroutine();  ///< one that was never started ends here

   private:
    friend Ref<Object> startCoroutine(Component& host, Coroutine routine);
    CoroutinePromise* mPromise;
};

/// Runs the routine's first step before it returns, the others frame by frame. Gives a handle for `stopCoroutine`, null
/// when the routine has ended already. An inactive host refuses with a log line.
Ref<Object> startCoroutine(Component& host, Coroutine routine);
void stopCoroutine(Ref<Object> routine);
void stopCoroutines(Component& host);

struct CoroutinePromise : Object {
    template <class... A>
    explicit CoroutinePromise(A&... arguments) {
        rememberSelf(arguments...);
    }
    ~CoroutinePromise() override;
    // Of the whole routine, with all that it keeps between its steps.
    static void* operator new(size_t size) { return MemoryPool::allocateBytes(size); }
    static void operator delete(void* place, size_t size) { MemoryPool::freeBytes(place, size); }

    Coroutine get_return_object() { return Coroutine(this); }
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
    friend class Coroutine;
    friend class Component;
    friend Ref<Object> startCoroutine(Component& host, Coroutine routine);
    friend void stopCoroutine(Ref<Object> routine);
    friend void stopCoroutines(Component& host);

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
    void suspendUntil(uint8_t kind, double due, bool thisFrame);

    enum WaitKind : uint8_t { Frame, Time, Condition, FrameEnd };
    Component* mHost = nullptr;
    CoroutinePromise *mNext = nullptr, *mPrevious = nullptr;  // the host's routines
    Ref<Object> mSelf;
    std::function<bool()> mTest;
    size_t mWaitIndex = ~size_t{0};
    bool mHasSelf = false, mRunning = false, mStopped = false;
};

template <class T>
constexpr bool isSafeArgument = !std::is_pointer_v<T> && !std::is_reference_v<T>;
template <class T>
constexpr bool isSelfArgument = std::is_lvalue_reference_v<T> && std::is_base_of_v<Object, std::remove_reference_t<T>>;

template <class... A>
struct std::coroutine_traits<Coroutine, A...> {
    static_assert((isSafeArgument<A> && ...), "a routine takes values and Refs, no pointers or references");
    using promise_type = CoroutinePromise;
};
template <class Self, class... A>
    requires isSelfArgument<Self>
struct std::coroutine_traits<Coroutine, Self, A...> {
    static_assert((isSafeArgument<A> && ...), "a routine takes values and Refs, no pointers or references");
    using promise_type = CoroutinePromise;
};
