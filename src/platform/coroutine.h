#pragma once
#include <coroutine>
#include <functional>
#include <memory>
#include <type_traits>

#include "platform/memory_pool.h"
#include "platform/scene/object.h"

/// An operation that finishes on its own, such as a web request or the loading of a scene. Coroutines can wait for it.
class Waitable {
   public:
    virtual ~Waitable() = default;
    virtual bool done() const = 0;
};

// What a coroutine can wait for: co_yield Seconds(0.2f).
struct NextFrame {};
struct EndOfFrame {};  ///< continues in the same frame, after rendering
/// Scaled time, so the wait stops while the game is paused.
struct Seconds {
    explicit Seconds(float seconds) : time(seconds) {}
    float time;
};
/// A condition or an operation, tested once in each frame.
struct Until {
    explicit Until(std::function<bool()> condition) : test(std::move(condition)) {}
    explicit Until(std::shared_ptr<const Waitable> operation) : test([operation] { return operation->done(); }) {}
    std::function<bool()> test;
};

/// A function that runs over several frames. Write it as a named function or member function whose parameters are
/// values and `Ref`s; pointers, references and lambdas do not compile. It ends early when its host is destroyed, the
/// host's object becomes inactive, or the object behind `this` is destroyed.
/// A `co_yield` expression may contain names, numbers, calls, and lambdas that capture only `this`, numbers and `Ref`s. It
/// must not contain `?:`, braces or other lambdas, because g++ 12 destroys their temporaries twice.
class Coroutine {
   public:
    using promise_type = CoroutinePromise;
    explicit Coroutine(CoroutinePromise* promise) : mPromise(promise) {}
    Coroutine(Coroutine&& other) noexcept : mPromise(std::exchange(other.mPromise, nullptr)) {}
    Coroutine& operator=(Coroutine&&) = delete;
    ~Coroutine();  ///< frees a coroutine that was never started

   private:
    friend Ref<Object> startCoroutine(Component& host, Coroutine coroutine);
    CoroutinePromise* mPromise;
};

/// Starts a coroutine and runs it to its first `co_yield`. Returns a handle for `stopCoroutine`, or null if the coroutine
/// has already ended. Logs an error and returns null if the host is destroyed or its object inactive.
Ref<Object> startCoroutine(Component& host, Coroutine coroutine);
/// Stops a coroutine, a running one at its next `co_yield`. Does nothing if it has ended.
void stopCoroutine(Ref<Object> coroutine);
/// Stops all coroutines of `host`.
void stopCoroutines(Component& host);

struct CoroutinePromise : Object {
    template <class... A>
    explicit CoroutinePromise(A&... arguments) {
        captureSelf(arguments...);
    }
    ~CoroutinePromise() override;
    // The memory of a whole coroutine: this promise, the parameters and the locals.
    static void* operator new(size_t size) { return MemoryPool::allocateBytes(size); }
    static void operator delete(void* block, size_t size) { MemoryPool::freeBytes(block, size); }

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
    friend Ref<Object> startCoroutine(Component& host, Coroutine coroutine);
    friend void stopCoroutine(Ref<Object> coroutine);
    friend void stopCoroutines(Component& host);

    void begin(Component& host);
    static void stopAll(Component& host);

    template <class Self, class... Rest>
    void captureSelf(Self& self, Rest&...) {
        if constexpr (std::is_base_of_v<Object, Self>) {
            mSelf = Ref<Object>(&self);
            mHasSelf = true;
        }
    }
    void captureSelf() {}

    void resume();
    void stop();
    void free();
    void suspend(uint8_t kind, double due, bool thisFrame);

    enum WaitKind : uint8_t { UntilNextFrame, UntilTime, UntilCondition, UntilEndOfFrame };
    Component* mHost = nullptr;
    CoroutinePromise *mNext = nullptr, *mPrevious = nullptr;  // the list of the host's coroutines
    Ref<Object> mSelf;  // the object whose member function this is, if mHasSelf
    std::function<bool()> mTest;
    size_t mWaitIndex = ~size_t{0};  // in Loop::mWaitingCoroutines
    bool mHasSelf = false, mRunning = false, mStopped = false;
};

/// Pointers and references could dangle once the coroutine has been suspended.
template <class T>
constexpr bool isSafeArgument = !std::is_pointer_v<T> && !std::is_reference_v<T>;
template <class T>
constexpr bool isSelfArgument = std::is_lvalue_reference_v<T> && std::is_base_of_v<Object, std::remove_reference_t<T>>;

template <class... A>
struct std::coroutine_traits<Coroutine, A...> {
    static_assert((isSafeArgument<A> && ...), "the parameters of a coroutine are values and Refs, no pointers or references");
    using promise_type = CoroutinePromise;
};
template <class Self, class... A>
    requires isSelfArgument<Self>
struct std::coroutine_traits<Coroutine, Self, A...> {
    static_assert((isSafeArgument<A> && ...), "the parameters of a coroutine are values and Refs, no pointers or references");
    using promise_type = CoroutinePromise;
};
