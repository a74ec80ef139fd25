#pragma once
#include <concepts>
#include <memory>

#include "platform/value.h"

/// A record or a list that several hold and that is always there: whoever brings null, a script for instance, gets an
/// error on the spot. A new one is empty.
template <class T>
class NonNullPtr {
   public:
    NonNullPtr() : mPtr(std::make_shared<T>()) {}
    template <class D>
        requires std::convertible_to<std::shared_ptr<D>, std::shared_ptr<T>>
    NonNullPtr(std::shared_ptr<D> thing) : mPtr(std::move(thing)) {
        if (!mPtr) throw ArgumentNullError("a record or list is missing");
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

/// A record that may be missing, such as the row of something that the tables do not have. Using it then throws.
template <class T>
class NullableRecordPtr : public RecordPtr<T> {
   public:
    using RecordPtr<T>::RecordPtr;
};

/// The records of one kind in a message.
template <class Record>
struct ListOf : MessageList {
    ListOf() = default;
    ListOf(std::shared_ptr<google::protobuf::Message> message, int number) : MessageList{std::move(message), number} {}
    explicit ListOf(MessageList list) : MessageList(std::move(list)) {}
};
