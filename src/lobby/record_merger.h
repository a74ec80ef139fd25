#pragma once
#include "lobby/record_pointers.h"
#include "net/message.pb.h"
#include "platform/class_binding.h"
#include "platform/message.h"

// Merges the records of server messages into the lobby's data. Include this in .cpp files only: message.pb.h is large.

template <class T>
struct Converter<NonNullPtr<T>> {
    using Plain = Converter<std::shared_ptr<T>>;
    static bool fits(lua_State* L, int i) { return !lua_isnoneornil(L, i) && Plain::fits(L, i); }
    static NonNullPtr<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) throwArgumentError(L, i, "record or list");
        return Plain::get(L, i);
    }
    static void push(lua_State* L, const NonNullPtr<T>& v) { Plain::push(L, v.get()); }
};

/// Scripts may set a `NullableRecordPtr` to nil, but not a `RecordPtr`.
template <class T>
struct Converter<NullableRecordPtr<T>> : Converter<std::shared_ptr<T>> {};

template <class Record>
struct Converter<ListOf<Record>> : Converter<MessageList> {
    static ListOf<Record> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return {};
        MessageList list = Converter<MessageList>::get(L, i);
        if (!list.owner) list = emptyListOf(*Record::descriptor());
        if (list.owner->GetDescriptor()->FindFieldByNumber(list.field)->message_type() != Record::descriptor())
            throwArgumentError(L, i, ("list of " + Record::descriptor()->name()).c_str());
        return ListOf<Record>(std::move(list));
    }
};

/// Returns the records in a list of a message. Each pointer keeps the whole message alive.
template <class Message>
std::vector<NonNullPtr<Message>> recordsOf(const MessageList& list) {
    std::vector<NonNullPtr<Message>> records;
    if (!list.owner) return records;
    const auto* field = list.owner->GetDescriptor()->FindFieldByNumber(list.field);
    if (field->message_type() != Message::descriptor()) throw CastError("expected a list of " + Message::descriptor()->name());
    const auto& reflection = *list.owner->GetReflection();
    const int count = reflection.FieldSize(*list.owner, field);
    records.reserve(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) {
        auto* record = static_cast<Message*>(reflection.MutableRepeatedMessage(list.owner.get(), field, i));
        records.push_back(std::shared_ptr<Message>(list.owner, record));
    }
    return records;
}

template <class N>
NonNullPtr<std::vector<N>> copyNumbers(const google::protobuf::RepeatedField<N>& field) {
    return makeRecord<std::vector<N>>(field.begin(), field.end());
}

/// Which records of a message are merged: only new ones, only existing ones, or both.
enum class MergeMode { AddNew, UpdateExisting, AddOrUpdate };

/// Merges the records of one type into a map or list of T. `init` fills a new T, `update` changes an existing one. If T
/// is the message type itself, records are stored as they are and both are null. Entries missing in a message stay.
template <class T, class Message = T>
struct RecordMerger {
    using Fill = void (T::*)(const NonNullPtr<Message>&);
    Fill init = nullptr, update = nullptr;
    int32_t (*key)(const Message&) = [](const Message& record) { return record.id(); };

    NonNullPtr<T> make(const NonNullPtr<Message>& record) const {
        if constexpr (std::is_same_v<T, Message>) {
            return record;
        } else {
            NonNullPtr<T> object;
            ((*object).*init)(record);
            return object;
        }
    }
    void refresh(NonNullPtr<T>& held, const NonNullPtr<Message>& record) const {
        if constexpr (std::is_same_v<T, Message>) {
            held = record;
        } else {
            ((*held).*update)(record);
        }
    }
    /// Returns whether the record existed before.
    bool merge(OrderedMap<int32_t, NonNullPtr<T>>& held, const NonNullPtr<Message>& record, MergeMode mode) const {
        const int32_t id = key(*record);
        auto found = held.find(id);
        const bool known = found != held.end();
        if (known && mode != MergeMode::AddNew) refresh(found.value(), record);
        if (!known && mode != MergeMode::UpdateExisting) held.insert({id, make(record)});
        return known;
    }
    void merge(OrderedMap<int32_t, NonNullPtr<T>>& held, const MessageList& records, MergeMode mode) const {
        for (const auto& record : recordsOf<Message>(records)) merge(held, record, mode);
    }
    /// Updates an entry of a list. `index` is the size of the list if there is none yet: then adds one.
    void merge(std::vector<NonNullPtr<T>>& held, size_t index, const NonNullPtr<Message>& record) const {
        if (index < held.size())
            refresh(held[index], record);
        else
            held.push_back(make(record));
    }
};

/// Returns the index of the first record for which `predicate` is true, or the size of the list.
template <class T, class Predicate>
size_t findIndex(const std::vector<NonNullPtr<T>>& held, Predicate predicate) {
    const auto found = std::find_if(held.begin(), held.end(), [&](const NonNullPtr<T>& record) { return predicate(*record); });
    return static_cast<size_t>(found - held.begin());
}

/// Returns all records, in their present order.
template <class T>
std::vector<NonNullPtr<T>> valuesOf(const OrderedMap<int32_t, NonNullPtr<T>>& held) {
    std::vector<NonNullPtr<T>> values;
    for (const auto& [id, record] : held) values.push_back(record);
    return values;
}
/// Returns the records for which `predicate` is true, in their present order.
template <class T, class Predicate>
std::vector<NonNullPtr<T>> filterRecords(const OrderedMap<int32_t, NonNullPtr<T>>& held, Predicate predicate) {
    std::vector<NonNullPtr<T>> found;
    for (const auto& [id, record] : held)
        if (predicate(*record)) found.push_back(record);
    return found;
}
template <class T, class Predicate>
std::vector<NonNullPtr<T>> filterRecords(const std::vector<NonNullPtr<T>>& held, Predicate predicate) {
    std::vector<NonNullPtr<T>> found;
    for (const auto& record : held)
        if (predicate(*record)) found.push_back(record);
    return found;
}

/// Returns the record with this id, or null.
template <class T>
std::shared_ptr<T> find(const OrderedMap<int32_t, NonNullPtr<T>>& held, int32_t id) {
    const auto found = held.find(id);
    return found == held.end() ? nullptr : found->second.get();
}
