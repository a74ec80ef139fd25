#pragma once
#include <concepts>
#include <cstdint>
#include <memory>

#include "platform/error.h"

/// The base of everything that scripts, templates or a `Ref` can refer to.
class Object {
   public:
    Object() = default;
    Object(const Object&) {}  // a copy is a new object: no existing `Ref` refers to it
    Object& operator=(const Object&) { return *this; }
    virtual ~Object();

   private:
    friend struct HandleTable;
    uint32_t mIndex = 0;  // in the HandleTable, 0 before the first Ref
};

/// The table behind `Ref` and `PooledRef`. An entry belongs to one object until `release`, then to another one. The
/// generations tell old references from new ones. Main thread only.
struct HandleTable {
    struct Entry {
        Object* object;
        uint32_t generation, poolGeneration;
    };
    static uint32_t indexOf(Object& object);
    static const Entry& at(uint32_t index) { return sEntries[index]; }
    /// Makes all references to this object null.
    static void release(Object& object);
    /// Makes all `PooledRef`s to this object null, but not its `Ref`s: the object returned to its pool.
    static void expirePooledRefs(Object& object);

   private:
    // A fixed array, so that a lookup is one load. The system provides memory only for the part in use.
    static constexpr uint32_t Capacity = 1u << 22;
    static Entry sEntries[Capacity];
};

/// A weak reference to an object. It becomes null at the end of the frame in which the object is destroyed;
/// dereferencing null throws a NullReference. Keep a `Ref`, never a raw pointer, beyond a frame or a `co_yield`.
template <class T>
class Ref {
   public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* object) {
        if (!object) return;
        Object& base = const_cast<Object&>(static_cast<const Object&>(*object));
        mIndex = HandleTable::indexOf(base);
        mGeneration = HandleTable::at(mIndex).generation;
    }
    template <std::derived_from<T> D>
        requires(!std::same_as<D, T>)
    Ref(const Ref<D>& other) : mIndex(other.mIndex), mGeneration(other.mGeneration) {}

    T* get() const {
        const HandleTable::Entry& entry = HandleTable::at(mIndex);
        return entry.generation == mGeneration ? static_cast<T*>(entry.object) : nullptr;
    }
    T* operator->() const {
        T* object = get();
        if (!object) throw NullReference("the reference is null, or its object was destroyed");
        return object;
    }
    T& operator*() const { return *operator->(); }
    explicit operator bool() const { return get() != nullptr; }
    /// Returns a number that no other object has during the run, 0 for null. Useful as a key.
    uint64_t id() const { return uint64_t{mGeneration} << 32 | mIndex; }
    friend bool operator==(const Ref& a, const Ref& b) { return a.get() == b.get(); }

   private:
    template <class>
    friend class Ref;
    template <class>
    friend class PooledRef;
    uint32_t mIndex = 0, mGeneration = 0;
};

/// A `Ref` to a pooled object that also becomes null when the object returns to its pool, even if it is in use again.
template <class T>
class PooledRef {
   public:
    PooledRef() = default;
    PooledRef(T* object) : mRef(object), mPoolGeneration(HandleTable::at(mRef.mIndex).poolGeneration) {}
    T* get() const { return HandleTable::at(mRef.mIndex).poolGeneration == mPoolGeneration ? mRef.get() : nullptr; }
    T* operator->() const {
        T* object = get();
        if (!object) throw NullReference("the reference is null, or its object was destroyed or returned to its pool");
        return object;
    }
    T& operator*() const { return *operator->(); }
    explicit operator bool() const { return get() != nullptr; }

   private:
    Ref<T> mRef;
    uint32_t mPoolGeneration = 0;
};

/// A plain pointer that throws a NullReference when null is dereferenced. For objects that outlive the
/// pointer, or whose owner resets it.
template <class T>
class CheckedPtr {
   public:
    CheckedPtr(T* object = nullptr) : mObject(object) {}
    T* operator->() const {
        if (!mObject) throw NullReference("null pointer");
        return mObject;
    }
    operator T*() const { return mObject; }

   private:
    T* mObject;
};

/// A shared pointer to a record, such as a table's row. Dereferencing null throws a NullReference. Scripts can assign
/// another record, but not nil.
template <class T>
class RecordPtr : public std::shared_ptr<T> {
   public:
    RecordPtr() = default;
    template <std::convertible_to<std::shared_ptr<T>> Record>
    RecordPtr(Record&& record) : std::shared_ptr<T>(static_cast<std::shared_ptr<T>>(std::forward<Record>(record))) {}
    T* operator->() const {
        if (!*this) throw NullReference("null record");
        return this->get();
    }
    T& operator*() const { return *operator->(); }
};
