#pragma once
#include <concepts>
#include <memory>

#include "platform/value.h"

/// A record or a list that several hold and that is always there: whoever brings null, a script for instance, gets an
/// error on the spot. A new one is empty.
template <class T>
class Shared {
   public:
    Shared() : mThing(std::make_shared<T>()) {}
    template <class D>
        requires std::convertible_to<std::shared_ptr<D>, std::shared_ptr<T>>
    Shared(std::shared_ptr<D> thing) : mThing(std::move(thing)) {
        if (!mThing) throw ArgumentNullError("a record or list is missing");
    }
    template <class D>
        requires std::convertible_to<std::shared_ptr<D>, std::shared_ptr<T>>
    Shared(const Shared<D>& other) : mThing(other.get()) {}

    T* operator->() const { return mThing.get(); }
    T& operator*() const { return *mThing; }
    const std::shared_ptr<T>& get() const { return mThing; }
    template <class B>
        requires std::convertible_to<std::shared_ptr<T>, std::shared_ptr<B>>
    operator std::shared_ptr<B>() const {
        return mThing;
    }
    friend bool operator==(const Shared& a, const Shared& b) { return a.mThing == b.mThing; }

   private:
    std::shared_ptr<T> mThing;
};

/// A record that may be missing, such as the row of something that the tables do not have. Using it then throws.
template <class T>
class Given : public Kept<T> {
   public:
    using Kept<T>::Kept;
};

/// The records of one kind in a message.
template <class Record>
struct ListOf : MessageList {
    ListOf() = default;
    ListOf(std::shared_ptr<google::protobuf::Message> message, int number) : MessageList{std::move(message), number} {}
    explicit ListOf(MessageList list) : MessageList(std::move(list)) {}
};
