#pragma once
#include "lobby/record_pointers.h"
#include "net/message.pb.h"
#include "platform/class_binding.h"
#include "platform/ui/font.h"
#include "platform/message.h"

// How the server's messages become what the lobby holds. Only .cpp files include this.

template <class T>
struct Conv<NonNullPtr<T>> {
    using Plain = Conv<std::shared_ptr<T>>;
    static bool fits(lua_State* L, int i) { return !lua_isnoneornil(L, i) && Plain::fits(L, i); }
    static NonNullPtr<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) throwArgumentError(L, i, "record or list");
        return Plain::get(L, i);
    }
    static void push(lua_State* L, const NonNullPtr<T>& v) { Plain::push(L, v.get()); }
};

/// Unlike a `Kept` one, scripts may take it away.
template <class T>
struct Conv<NullableRecordPtr<T>> : Conv<std::shared_ptr<T>> {};

template <class Record>
struct Conv<ListOf<Record>> : Conv<MessageList> {
    static ListOf<Record> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return {};
        MessageList list = Conv<MessageList>::get(L, i);
        if (!list.owner) list = emptyListOf(*Record::descriptor());
        if (list.owner->GetDescriptor()->FindFieldByNumber(list.field)->message_type() != Record::descriptor())
            throwArgumentError(L, i, ("list of " + Record::descriptor()->name()).c_str());
        return ListOf<Record>(std::move(list));
    }
};

/// The records in a list of a message. Each keeps the whole message, so that it can be held as it is.
template <class Message>
std::vector<NonNullPtr<Message>> recordsOf(const MessageList& list) {
    std::vector<NonNullPtr<Message>> records;
    if (!list.owner) return records;
    const auto* field = list.owner->GetDescriptor()->FindFieldByNumber(list.field);
    if (field->message_type() != Message::descriptor()) throw CastError("a list of " + Message::descriptor()->name() + " is due");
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
    return std::make_shared<std::vector<N>>(field.begin(), field.end());
}

/// A text that somebody typed: what is no UTF-8 becomes U+FFFD.
inline std::string toValidUtf8(std::string_view bytes) {
    std::string text;
    text.reserve(bytes.size());
    while (!bytes.empty()) {
        const char* letter = bytes.data();
        if (takeCharacter(bytes) == 0xFFFD)
            text += "\xEF\xBF\xBD";
        else
            text.append(letter, bytes.data());
    }
    return text;
}

/// Which records of a message count: those that are not held yet, those that are, or both.
enum class MergeMode { AddNew, UpdateExisting, AddOrUpdate };

/// How the records of one kind are held: `init` fills a new T, `update` brings a held one up to date. Without the two the
/// messages' own records are held. What is not named in a message stays.
template <class T, class Message = T>
struct RecordMerger {
    using Fill = void (T::*)(const NonNullPtr<Message>&);
    Fill init = nullptr, update = nullptr;
    int32_t (*key)(const Message&) = [](const Message& record) { return record.id(); };

    NonNullPtr<T> make(const NonNullPtr<Message>& record) const {
        if constexpr (std::is_same_v<T, Message>) {
            return record;
        } else {
            NonNullPtr<T> made;
            ((*made).*init)(record);
            return made;
        }
    }
    void refresh(NonNullPtr<T>& held, const NonNullPtr<Message>& record) const {
        if constexpr (std::is_same_v<T, Message>) {
            held = record;
        } else {
            const NonNullPtr<T> kept = held;  // listeners may drop it meanwhile
            ((*kept).*update)(record);
        }
    }
    /// True when the record was held before.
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
    /// The same for a list, in which the record's counterpart stands at `place` or, if that is its end, is missing.
    void merge(std::vector<NonNullPtr<T>>& held, size_t place, const NonNullPtr<Message>& record, MergeMode mode) const {
        if (place < held.size()) {
            if (mode != MergeMode::AddNew) refresh(held[place], record);
        } else if (mode != MergeMode::UpdateExisting) {
            held.push_back(make(record));
        }
    }
};

/// The place of the first record that `wanted` names; the end without one.
template <class T, class Wanted>
size_t findIndex(const std::vector<NonNullPtr<T>>& held, Wanted wanted) {
    const auto found = std::find_if(held.begin(), held.end(), [&](const NonNullPtr<T>& record) { return wanted(*record); });
    return static_cast<size_t>(found - held.begin());
}

/// The records that `keep` wants, in the order in which they are held.
template <class T, class Keep>
std::vector<NonNullPtr<T>> filterRecords(const OrderedMap<int32_t, NonNullPtr<T>>& held, Keep keep) {
    std::vector<NonNullPtr<T>> found;
    for (const auto& [id, record] : held)
        if (keep(*record)) found.push_back(record);
    return found;
}
template <class T, class Keep>
std::vector<NonNullPtr<T>> filterRecords(const std::vector<NonNullPtr<T>>& held, Keep keep) {
    std::vector<NonNullPtr<T>> found;
    for (const auto& record : held)
        if (keep(*record)) found.push_back(record);
    return found;
}

template <class T>
std::shared_ptr<T> find(const OrderedMap<int32_t, NonNullPtr<T>>& held, int32_t id) {
    const auto found = held.find(id);
    return found == held.end() ? nullptr : found->second.get();
}
