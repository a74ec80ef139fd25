#pragma once
#include <concepts>
#include <memory>

#include "platform/loop.h"
#include "platform/value.h"

/// A shared pointer that is never null: the default constructor creates an empty `T`, and null throws.
template <class T>
class NonNullPtr {
   public:
    NonNullPtr() : mPtr(makeRecord<T>()) {}
    template <class D>
        requires std::convertible_to<std::shared_ptr<D>, std::shared_ptr<T>>
    NonNullPtr(std::shared_ptr<D> pointer) : mPtr(std::move(pointer)) {
        if (!mPtr) throw ArgumentNullError("the record or list is null");
    }
    template <class D>
        requires std::convertible_to<std::shared_ptr<D>, std::shared_ptr<T>>
    NonNullPtr(const NonNullPtr<D>& other) : mPtr(other.get()) {}

    T* operator->() const { return mPtr.get(); }
    T& operator*() const { return *mPtr; }
    const std::shared_ptr<T>& get() const { return mPtr; }
    template <class B>
        requires std::convertible_to<std::shared_ptr<T>, std::shared_ptr<B>>
    operator std::shared_ptr<B>() const {
        return mPtr;
    }
    friend bool operator==(const NonNullPtr& a, const NonNullPtr& b) { return a.mPtr == b.mPtr; }

   private:
    std::shared_ptr<T> mPtr;
};

/// A pointer to a record that may be missing, such as the table row of an unknown item. Throws when a null one is used.
/// Scripts may set it to nil.
template <class T>
class NullableRecordPtr : public RecordPtr<T> {
   public:
    using RecordPtr<T>::RecordPtr;
};

/// A list of records in a message; `number` is the number of its field.
template <class Record>
struct ListOf : MessageList {
    ListOf() = default;
    ListOf(std::shared_ptr<google::protobuf::Message> message, int number) : MessageList{std::move(message), number} {}
    explicit ListOf(MessageList list) : MessageList(std::move(list)) {}
};
