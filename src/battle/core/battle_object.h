#pragma once
#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/loop.h"
#include "platform/memory_pool.h"

// What bullets, casts, buffs, props and events have in common: a number in a table names their class, each begins anew, and is
// stepped until it is over.

/// What a step answers. `runs(mTime > 0)` and `over(mApplied)` both give one, whichever reads better.
enum class UpdateResult : bool { Over, On };
constexpr UpdateResult continueIf(bool still) { return still ? UpdateResult::On : UpdateResult::Over; }
constexpr UpdateResult finishIf(bool done) { return continueIf(!done); }

/// What failed in a step of the battle ends that step alone.
void logUpdateError(const Object& who, const std::exception& error);

class BattleObject;

/// A scene thing that a transient one took out of its pool. It goes back with its owner, which then need not think of it:
///     Held<EffectItem> mEffect{*this};
/// Another thing in its place sends it back, too. Empty once the thing went back by itself, though somebody else uses it by then.
class OwningPooledRefBase {
   protected:
    explicit OwningPooledRefBase(BattleObject& owner);
    virtual ~OwningPooledRefBase() = default;
    virtual void returnToPool() = 0;

   private:
    friend class BattleObject;
    OwningPooledRefBase* const mNext;
};

/// Something of the battle that lives for a moment. Whoever keeps one keeps it by `PooledRef`, which is empty once it is over. What it
/// remembers in lists it keeps in a `PooledVector`: a battle takes no memory from frame to frame.
class BattleObject : public Object {
   public:
    /// Ends this life, once: its list forgets it, `end` runs, and what it holds goes back. Its memory stays until the frame is
    /// over, so that its own step may do this and go on.
    void Release();

    static void* operator new(size_t size);
    static void operator delete(void* memory, size_t size);

    /// What the rows of a kind have to say, as far as its class knows; a family with such rules has its own.
    struct RowRules {};
    template <class T>
    static RowRules rowRulesOf() {
        return {};
    }

   protected:
    virtual void onEnd() {}  ///< takes back what this life changed, also after a beginning that failed

   private:
    friend class OwningPooledRefBase;
    template <class>
    friend class UpdateList;
    struct OwnerList {
        virtual void remove(BattleObject& one) = 0;

       protected:
        ~OwnerList() = default;
    };
    OwningPooledRefBase* mFirstOwned = nullptr;
    OwnerList* mList = nullptr;
    bool mIsReleased = false;
};
inline OwningPooledRefBase::OwningPooledRefBase(BattleObject& owner) : mNext(std::exchange(owner.mFirstOwned, this)) {}

template <class T>
class OwningPooledRef : OwningPooledRefBase {
   public:
    explicit OwningPooledRef(BattleObject& owner) : OwningPooledRefBase(owner) {}
    OwningPooledRef& operator=(T* thing) {
        if (thing != get()) release();
        mObject = thing;
        return *this;
    }
    T* get() const { return mObject.get(); }
    T* operator->() const { return mObject.operator->(); }
    explicit operator bool() const { return get() != nullptr; }
    void release() { returnToPool(); }
    T* detach() { return std::exchange(mObject, {}).get(); }  ///< somebody else holds it from now on

   private:
    void returnToPool() override {
        if (T* thing = detach()) thing->Release();
    }
    PooledRef<T> mObject;
};

/// One that is about to run: it is over when nobody takes it.
struct ReleaseDeleter {
    void operator()(BattleObject* one) const { one->Release(); }
};
template <class T>
using BattleObjectPtr = std::unique_ptr<T, ReleaseDeleter>;

/// Two classes want the same number: the program says so and does not start.
[[noreturn]] void exitOnDuplicate(int32_t number, const std::string& first, const std::string& second);

/// The classes behind the numbers of a table, by family: bullets, buffs, casts and so on. Each makes itself known in its own
/// file, and no list names them all; see `Kind` in define.h.
template <class Base>
class TypeRegistry {
   public:
    struct Entry {
        std::string name;  ///< of the class, as scripts write it
        Base* (*make)();
        typename Base::RowRules rules;  ///< for the rows of this kind
    };
    /// Null for a number without a class.
    template <class Number>
    static BattleObjectPtr<Base> create(Number number) {
        const Entry* const known = find(static_cast<int32_t>(number));
        return BattleObjectPtr<Base>(known ? known->make() : nullptr);
    }
    static const Entry* find(int32_t number) {
        const auto known = entries().find(number);
        return known == entries().end() ? nullptr : &known->second;
    }
    static const std::map<int32_t, Entry>& all() { return entries(); }
    template <class T>
    static void add(typename Base::Number number, const char* name) {
        const auto make = []() -> Base* { return new T; };
        const auto [known, isNew] = entries().try_emplace(static_cast<int32_t>(number), Entry{name, make, Base::template rowRulesOf<T>()});
        if (!isNew) exitOnDuplicate(static_cast<int32_t>(number), known->second.name, name);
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
class UpdateList final : BattleObject::OwnerList {
   public:
    UpdateList() { mAll.reserve(8); }  // what begins later takes no memory
    UpdateList(const UpdateList&) = delete;
    ~UpdateList() {  // the program ends, and nothing is taken back
        for (T* one : mAll) delete one;
    }

    T& add(BattleObjectPtr<T> one) {
        one->mList = this;
        mAll.push_back(one.get());
        return *one.release();
    }
    /// Says how many of them are over.
    template <class... Args>
    int update(Args... args) {
        int ended = 0;
        for (mCursor = mAll.size(); mCursor > 0;) {
            T& one = *mAll[--mCursor];
            UpdateResult answer = UpdateResult::Over;
            try {
                answer = one.onUpdate(args...);
            } catch (const std::exception& error) {
                logUpdateError(one, error);
            }
            if (answer == UpdateResult::On) continue;
            one.Release();
            ++ended;
        }
        return ended;
    }
    /// Ends all of them, the oldest first. While it does, `clears` says that nothing may join.
    void clear() {
        if (!Loop::exists() || std::exchange(mIsClearing, true)) return;  // without a loop there is nothing to be taken back
        while (!mAll.empty()) mAll.front()->Release();
        mIsClearing = false;
    }
    bool isClearing() const { return mIsClearing; }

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
    void remove(BattleObject& one) override {
        const auto place = std::ranges::find(mAll, &one);
        if (static_cast<size_t>(place - mAll.begin()) < mCursor) --mCursor;
        mAll.erase(place);
    }
    std::vector<T*> mAll;
    size_t mCursor = 0;  // of the step that is under way
    bool mIsClearing = false;
};
