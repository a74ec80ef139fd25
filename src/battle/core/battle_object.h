#pragma once
#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/loop.h"
#include "platform/memory_pool.h"

// Base classes of bullets, casts, buffs, pickups and map events. A type in a table selects the class; an update list owns
// the object until it has finished.

/// The result of an update. `continueIf(mTime > 0)` and `finishIf(mApplied)` create one from a condition.
enum class UpdateResult : bool { Finished, Continue };
constexpr UpdateResult continueIf(bool still) { return still ? UpdateResult::Continue : UpdateResult::Finished; }
constexpr UpdateResult finishIf(bool done) { return continueIf(!done); }

/// Logs an exception from one object's update. The rest of the frame continues. `row` is the id of the object's table row:
/// most errors are caused by its values.
void logUpdateError(const Object& object, int32_t row, const std::exception& error);

class BattleObject;

/// An owning reference to a pooled scene object, such as an effect or a model:
///     OwningPooledRef<EffectItem> mEffect{*this};
/// Returns the object to its pool when the battle object ends or another object is assigned. Null once the object has returned to
/// its pool by itself, even if it is in use again.
class OwningPooledRefBase {
   protected:
    explicit OwningPooledRefBase(BattleObject& owner);
    virtual ~OwningPooledRefBase() = default;
    virtual void returnToPool() = 0;

   private:
    friend class BattleObject;
    OwningPooledRefBase* const mNext;
};

/// A short-lived object of the battle. Keep references to it in a `PooledRef`, which becomes null when the object is released,
/// and its lists in a `PooledVector`, so that a battle allocates no memory from frame to frame.
class BattleObject : public Object {
   public:
    /// Ends the object; further calls do nothing. Removes it from its update list, calls `onEnd` and returns its pooled objects.
    /// The memory is freed at the end of the frame, so an object may release itself during its own update.
    void Release();
    virtual int32_t rowId() const { return 0; }  ///< id of its table row; 0: none

    static void* operator new(size_t size);
    static void operator delete(void* memory, size_t size);

    /// What a class tells the content builder about the table rows of its type. Bullets and casts define their own `RowRules`.
    struct RowRules {};
    template <class T>
    static RowRules rowRulesOf() {
        return {};
    }

   protected:
    virtual void onEnd() {}  ///< reverts what the object changed; also runs after `onBegin` failed

   private:
    friend class OwningPooledRefBase;
    template <class>
    friend class UpdateList;
    struct OwnerList {
        virtual void remove(BattleObject& object) = 0;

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
    OwningPooledRef& operator=(T* object) {
        if (object != get()) release();
        mObject = object;
        return *this;
    }
    T* get() const { return mObject.get(); }
    T* operator->() const { return mObject.operator->(); }
    explicit operator bool() const { return get() != nullptr; }
    void release() { returnToPool(); }
    T* detach() { return std::exchange(mObject, {}).get(); }  ///< gives up ownership without releasing the object

   private:
    void returnToPool() override {
        if (T* object = detach()) object->Release();
    }
    PooledRef<T> mObject;
};

struct ReleaseDeleter {
    void operator()(BattleObject* object) const { object->Release(); }
};
/// Owns a new object until an `UpdateList` takes it; releases it otherwise.
template <class T>
using BattleObjectPtr = std::unique_ptr<T, ReleaseDeleter>;

/// Prints that two classes are registered for one type, and exits the program.
[[noreturn]] void exitOnDuplicate(int32_t type, const std::string& first, const std::string& second);

/// The classes derived from `Base` (bullets, buffs, casts and so on) by their type in the tables. Each class registers itself in
/// its own file with a `TypeBinding`; there is no central list.
template <class Base>
class TypeRegistry {
   public:
    struct Entry {
        std::string name;  ///< the class name that scripts use
        Base* (*make)();
        typename Base::RowRules rules;  ///< checked by the content builder
    };
    /// Creates an object of this type, or returns null if no class is registered for it.
    template <class TypeEnum>
    static BattleObjectPtr<Base> create(TypeEnum type) {
        const Entry* const entry = find(static_cast<int32_t>(type));
        return BattleObjectPtr<Base>(entry ? entry->make() : nullptr);
    }
    static const Entry* find(int32_t type) {
        const auto entry = entries().find(type);
        return entry == entries().end() ? nullptr : &entry->second;
    }
    static const std::map<int32_t, Entry>& all() { return entries(); }
    template <class T>
    static void add(typename Base::TypeEnum type, const char* name) {
        const auto make = []() -> Base* { return new T; };
        const auto [entry, isNew] =
            entries().try_emplace(static_cast<int32_t>(type), Entry{name, make, Base::template rowRulesOf<T>()});
        if (!isNew) exitOnDuplicate(static_cast<int32_t>(type), entry->second.name, name);
    }

   private:
    static std::map<int32_t, Entry>& entries() {
        static std::map<int32_t, Entry> map;
        return map;
    }
};

/// The active objects of one type, oldest first. `update` runs from the newest to the oldest. Meanwhile objects may be added,
/// released and cleared; an added one is updated from the next call on. An object whose update throws is logged and released.
template <class T>
class UpdateList final : BattleObject::OwnerList {
   public:
    UpdateList() { mAll.reserve(8); }  // avoids most allocations during a battle
    UpdateList(const UpdateList&) = delete;
    ~UpdateList() {  // at program exit: frees the objects without calling `onEnd`
        for (T* object : mAll) delete object;
    }

    T& add(BattleObjectPtr<T> object) {
        object->mList = this;
        mAll.push_back(object.get());
        return *object.release();
    }
    /// Updates all objects and returns how many of them finished.
    template <class... Args>
    int update(Args... args) {
        int ended = 0;
        for (mCursor = mAll.size(); mCursor > 0;) {
            T& object = *mAll[--mCursor];
            UpdateResult result = UpdateResult::Finished;
            try {
                result = object.onUpdate(args...);
            } catch (const std::exception& error) {
                logUpdateError(object, object.rowId(), error);
            }
            if (result == UpdateResult::Continue) continue;
            object.Release();
            ++ended;
        }
        return ended;
    }
    /// Releases all objects, the oldest first. `isClearing` is true meanwhile: nothing may be added then.
    void clear() {
        if (!Loop::exists() || std::exchange(mIsClearing, true)) return;  // without a loop the program is exiting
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
    /// Returns the oldest object for which `predicate` is true, or null.
    template <class Predicate>
    T* find(Predicate predicate) const {
        const auto found = std::ranges::find_if(mAll, [&](T* object) { return predicate(*object); });
        return found == mAll.end() ? nullptr : *found;
    }
    /// Returns the newest object for which `predicate` is true, or null.
    template <class Predicate>
    T* findLast(Predicate predicate) const {
        const auto found = std::find_if(mAll.rbegin(), mAll.rend(), [&](T* object) { return predicate(*object); });
        return found == mAll.rend() ? nullptr : *found;
    }

   private:
    void remove(BattleObject& object) override {
        const auto found = std::ranges::find(mAll, &object);
        if (static_cast<size_t>(found - mAll.begin()) < mCursor) --mCursor;
        mAll.erase(found);
    }
    std::vector<T*> mAll;
    size_t mCursor = 0;  // index of the object that is being updated; 0 outside of `update`
    bool mIsClearing = false;
};
