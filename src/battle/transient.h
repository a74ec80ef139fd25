#pragma once
#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/loop.h"
#include "platform/reused.h"

// What bullets, casts, buffs, props and events have in common: a number in a table names their class, each begins anew, and is
// stepped until it is over.

/// What a step answers. `runs(mTime > 0)` and `over(mApplied)` both give one, whichever reads better.
enum class Run : bool { Over, On };
constexpr Run runs(bool still) { return still ? Run::On : Run::Over; }
constexpr Run over(bool done) { return runs(!done); }

/// What failed in a step of the battle ends that step alone.
void logFailure(const Object& who, const std::exception& error);

class Transient;

/// A scene thing that a transient one took out of its pool. It goes back with its owner, which then need not think of it:
///     Held<EffectItem> mEffect{*this};
/// Another thing in its place sends it back, too. Empty once the thing went back by itself, though somebody else uses it by then.
class HeldThing {
   protected:
    explicit HeldThing(Transient& owner);
    virtual ~HeldThing() = default;
    virtual void giveBack() = 0;

   private:
    friend class Transient;
    HeldThing* const mNext;
};

/// Something of the battle that lives for a moment. Whoever keeps one keeps it by `Lease`, which is empty once it is over. What it
/// remembers in lists it keeps in a `ReusedList`: a battle takes no memory from frame to frame.
class Transient : public Object {
   public:
    /// Ends this life, once: its list forgets it, `end` runs, and what it holds goes back. Its memory stays until the frame is
    /// over, so that its own step may do this and go on.
    void Release();

    static void* operator new(size_t size);
    static void operator delete(void* memory, size_t size);

    /// What the rows of a kind have to say, as far as its class knows; a family with such rules has its own.
    struct Rules {};
    template <class T>
    static Rules rulesOf() {
        return {};
    }

   protected:
    virtual void end() {}  ///< takes back what this life changed, also after a beginning that failed

   private:
    friend class HeldThing;
    template <class>
    friend class Running;
    struct List {
        virtual void forget(Transient& one) = 0;

       protected:
        ~List() = default;
    };
    HeldThing* mHeld = nullptr;
    List* mList = nullptr;
    bool mIsOver = false;
};
inline HeldThing::HeldThing(Transient& owner) : mNext(std::exchange(owner.mHeld, this)) {}

template <class T>
class Held : HeldThing {
   public:
    explicit Held(Transient& owner) : HeldThing(owner) {}
    Held& operator=(T* thing) {
        if (thing != get()) release();
        mThing = thing;
        return *this;
    }
    T* get() const { return mThing.get(); }
    T* operator->() const { return mThing.operator->(); }
    explicit operator bool() const { return get() != nullptr; }
    void release() { giveBack(); }
    T* letGo() { return std::exchange(mThing, {}).get(); }  ///< somebody else holds it from now on

   private:
    void giveBack() override {
        if (T* thing = letGo()) thing->Release();
    }
    Lease<T> mThing;
};

/// One that is about to run: it is over when nobody takes it.
struct EndsLife {
    void operator()(Transient* one) const { one->Release(); }
};
template <class T>
using New = std::unique_ptr<T, EndsLife>;

/// Two classes want the same number: the program says so and does not start.
[[noreturn]] void endForTwo(int32_t number, const std::string& first, const std::string& second);

/// The classes behind the numbers of a table, by family: bullets, buffs, casts and so on. Each makes itself known in its own
/// file, and no list names them all; see `Kind` in define.h.
template <class Base>
class Kinds {
   public:
    struct Entry {
        std::string name;  ///< of the class, as scripts write it
        Base* (*make)();
        typename Base::Rules rules;  ///< for the rows of this kind
    };
    /// Null for a number without a class.
    template <class Number>
    static New<Base> make(Number number) {
        const Entry* const known = find(static_cast<int32_t>(number));
        return New<Base>(known ? known->make() : nullptr);
    }
    static const Entry* find(int32_t number) {
        const auto known = entries().find(number);
        return known == entries().end() ? nullptr : &known->second;
    }
    static const std::map<int32_t, Entry>& all() { return entries(); }
    template <class T>
    static void add(typename Base::Number number, const char* name) {
        const auto make = []() -> Base* { return new T; };
        const auto [known, isNew] = entries().try_emplace(static_cast<int32_t>(number), Entry{name, make, Base::template rulesOf<T>()});
        if (!isNew) endForTwo(static_cast<int32_t>(number), known->second.name, name);
    }

   private:
    static std::map<int32_t, Entry>& entries() {
        static std::map<int32_t, Entry> all;
        return all;
    }
};
/// What runs, in the order in which it began. It is stepped from the last to the first; a step may add, end and clear as it
/// likes, and what it adds waits for the next one. Whoever fails is logged and leaves.
template <class T>
class Running final : Transient::List {
   public:
    Running() { mAll.reserve(8); }  // what begins later takes no memory
    Running(const Running&) = delete;
    ~Running() {  // the program ends, and nothing is taken back
        for (T* one : mAll) delete one;
    }

    T& add(New<T> one) {
        one->mList = this;
        mAll.push_back(one.get());
        return *one.release();
    }
    /// Says how many of them are over.
    template <class... Args>
    int step(Args... args) {
        int ended = 0;
        for (mAt = mAll.size(); mAt > 0;) {
            T& one = *mAll[--mAt];
            Run answer = Run::Over;
            try {
                answer = one.onUpdate(args...);
            } catch (const std::exception& error) {
                logFailure(one, error);
            }
            if (answer == Run::On) continue;
            one.Release();
            ++ended;
        }
        return ended;
    }
    /// Ends all of them, the oldest first. While it does, `clears` says that nothing may join.
    void clear() {
        if (!Loop::exists() || std::exchange(mClears, true)) return;  // without a loop there is nothing to be taken back
        while (!mAll.empty()) mAll.front()->Release();
        mClears = false;
    }
    bool clears() const { return mClears; }

    size_t size() const { return mAll.size(); }
    bool empty() const { return mAll.empty(); }
    T& operator[](size_t i) const { return *mAll[i]; }
    const std::vector<T*>& all() const { return mAll; }
    auto begin() const { return mAll.begin(); }
    auto end() const { return mAll.end(); }
    /// The first that fits, null without one.
    template <class Fits>
    T* find(Fits fits) const {
        const auto found = std::ranges::find_if(mAll, [&](T* one) { return fits(*one); });
        return found == mAll.end() ? nullptr : *found;
    }
    /// The last that fits.
    template <class Fits>
    T* findLast(Fits fits) const {
        const auto found = std::find_if(mAll.rbegin(), mAll.rend(), [&](T* one) { return fits(*one); });
        return found == mAll.rend() ? nullptr : *found;
    }

   private:
    void forget(Transient& one) override {
        const auto place = std::ranges::find(mAll, &one);
        if (static_cast<size_t>(place - mAll.begin()) < mAt) --mAt;
        mAll.erase(place);
    }
    std::vector<T*> mAll;
    size_t mAt = 0;  // of the step that is under way
    bool mClears = false;
};
