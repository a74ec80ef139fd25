#pragma once
#include <concepts>
#include <cstdint>
#include <functional>
#include <memory>
#include <type_traits>

#include "platform/error.h"

/// Root of everything that scripts, templates or handles can reach.
class Object {
   public:
    Object() = default;
    Object(const Object&) {}  // a copy is another object: it takes no handle over
    Object& operator=(const Object&) { return *this; }
    virtual ~Object();

   private:
    friend struct HandleTable;
    uint32_t mIndex = 0;  // in the table of handles, 0 before the first one
};

/// The table behind `Ref` and `PooledRef`: a place names an object until its handles are emptied. Main thread only.
struct HandleTable {
    struct Entry {
        Object* object;
        uint32_t generation, poolGeneration;
    };
    static uint32_t indexOf(Object& object);
    static const Entry& at(uint32_t place) { return sEntries[place]; }
    /// All handles of this object become null; it can get no new ones that find the old.
    static void release(Object& object);
    /// All leases end, references stay: the object went back to its pool.
    static void expirePooledRefs(Object& object);

   private:
    // Fixed, so that looking a handle up is one load. Untouched places cost no memory.
    static constexpr uint32_t Capacity = 1u << 22;
    static Entry sEntries[Capacity];
};

/// Names an object without keeping it. Null from the end of the frame in which the object was destroyed; using a null
/// one throws. Never keep a raw pointer over a frame or over a `co_yield`, keep this.
template <class T>
class Ref {
   public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* object) {
        if (!object) return;
        Object& base = const_cast<Object&>(static_cast<const Object&>(*object));
        mPlace = HandleTable::indexOf(base);
        mGeneration = HandleTable::at(mPlace).generation;
    }
    template <std::derived_from<T> D>
        requires(!std::same_as<D, T>)
    Ref(const Ref<D>& other) : mPlace(other.mPlace), mGeneration(other.mGeneration) {}

    T* get() const {
        const HandleTable::Entry& place = HandleTable::at(mPlace);
        return place.generation == mGeneration ? static_cast<T*>(place.object) : nullptr;
    }
    T* operator->() const {
        T* object = get();
        if (!object) throw NullReference("the object is gone");
        return object;
    }
    T& operator*() const { return *operator->(); }
    explicit operator bool() const { return get() != nullptr; }
    /// One number for one object of the whole run, 0 for none: good as a key.
    uint64_t id() const { return uint64_t{mGeneration} << 32 | mPlace; }
    friend bool operator==(const Ref& a, const Ref& b) { return a.get() == b.get(); }

   private:
    template <class>
    friend class Ref;
    template <class>
    friend class PooledRef;
    uint32_t mPlace = 0, mGeneration = 0;
};

/// A `Ref` for pooled things: null also once the thing went back to its pool, though somebody else uses it by then.
template <class T>
class PooledRef {
   public:
    PooledRef() = default;
    PooledRef(T* object) : mRef(object), mPoolGeneration(HandleTable::at(mRef.mPlace).poolGeneration) {}
    T* get() const { return HandleTable::at(mRef.mPlace).poolGeneration == mPoolGeneration ? mRef.get() : nullptr; }
    T* operator->() const {
        T* object = get();
        if (!object) throw NullReference("the object went back to its pool");
        return object;
    }
    T& operator*() const { return *operator->(); }
    explicit operator bool() const { return get() != nullptr; }

   private:
    Ref<T> mRef;
    uint32_t mPoolGeneration = 0;
};

/// A plain pointer, for what lives as long as its owner does or is set to nothing. Using it then throws, too.
template <class T>
class CheckedPtr {
   public:
    CheckedPtr(T* object = nullptr) : mObject(object) {}
    T* operator->() const {
        if (!mObject) throw NullReference("there is nothing");
        return mObject;
    }
    operator T*() const { return mObject; }

   private:
    T* mObject;
};

/// A record that its holder goes by, such as the row of a table. Using it where none is throws; scripts may put another one in its
/// place, but none they cannot.
template <class T>
class RecordPtr : public std::shared_ptr<T> {
   public:
    RecordPtr() = default;
    template <std::convertible_to<std::shared_ptr<T>> Record>
    RecordPtr(Record&& record) : std::shared_ptr<T>(static_cast<std::shared_ptr<T>>(std::forward<Record>(record))) {}
    T* operator->() const {
        if (!*this) throw NullReference("the record is missing");
        return this->get();
    }
    T& operator*() const { return *operator->(); }
};

template <class T>
struct std::hash<Ref<T>> {
    size_t operator()(const Ref<T>& ref) const { return std::hash<uint64_t>()(ref.id()); }
};
