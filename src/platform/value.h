#pragma once
#include <tsl/ordered_map.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <typeindex>
#include <variant>
#include <vector>

#include "platform/error.h"
#include "platform/math.h"
#include "platform/ref.h"

namespace google::protobuf {
class Message;
}

/// A map that is walked in the order of first insertion: players can see the order of tables, pools and lists.
template <class K, class V>
using OrderedMap = tsl::ordered_map<K, V>;

/// The members of one enumeration by name, for scripts, templates and log lines.
struct EnumType {
    const char* name = "";
    std::vector<std::pair<const char*, int64_t>> members;
    const char* nameOf(int64_t value) const;  ///< null for a number without a member
    std::optional<int64_t> valueOf(std::string_view member) const;
};
template <class E>
EnumType& enumTypeOf() {
    static EnumType type;
    return type;
}
/// The member's name as text, or the number where there is none.
std::string enumText(const EnumType& type, int64_t value);
template <class E>
std::string enumText(E value) {
    return enumText(enumTypeOf<E>(), static_cast<int64_t>(value));
}

struct EnumValue {
    const EnumType* type = nullptr;
    int64_t value = 0;
    friend bool operator==(const EnumValue&, const EnumValue&) = default;
};

/// The records in one repeated field of a message; holding it keeps the message.
struct MessageList {
    std::shared_ptr<google::protobuf::Message> owner;
    int field = 0;
    friend bool operator==(const MessageList&, const MessageList&) = default;
};

/// A shared thing of any other C++ type that scripts know: lists and maps.
struct SharedCollection {
    std::shared_ptr<void> items;
    std::type_index type = typeid(void);
    friend bool operator==(const SharedCollection&, const SharedCollection&) = default;
};

/// A value that lives in the script engine: a table, a function. Two of them are equal when they are the same thing.
class ScriptValue {
   public:
    struct RegistryRef;
    ScriptValue() = default;
    explicit ScriptValue(std::shared_ptr<RegistryRef> registryRef) : mRegistryRef(std::move(registryRef)) {}
    explicit operator bool() const { return mRegistryRef != nullptr; }
    const std::shared_ptr<RegistryRef>& registryRef() const { return mRegistryRef; }
    friend bool operator==(const ScriptValue& a, const ScriptValue& b);

   private:
    std::shared_ptr<RegistryRef> mRegistryRef;
};

class Value;
using Args = std::vector<Value>;
using ValueMap = OrderedMap<std::string, Value>;

/// One argument of an event, a script call or a cell of JSON. The kinds stay strict: an int32 is no int64, a float no
/// double. Read it with `as<T>()` or `arg<T>(args, i)`, which give exactly that kind or throw.
class Value {
   public:
    using List = std::shared_ptr<Args>;
    using Map = std::shared_ptr<ValueMap>;
    using Data = std::variant<std::monostate, bool, int32_t, int64_t, float, double, std::string, Vec3, EnumValue, List,
                              Map, Ref<Object>, std::shared_ptr<Object>, std::shared_ptr<google::protobuf::Message>,
                              MessageList, SharedCollection, ScriptValue>;
    Data data;

    Value() = default;
    Value(std::nullptr_t) {}
    Value(bool v) : data(v) {}
    Value(int32_t v) : data(v) {}
    Value(int64_t v) : data(v) {}
    Value(float v) : data(v) {}
    Value(double v) : data(v) {}
    Value(std::string v) : data(std::move(v)) {}
    Value(std::string_view v) : data(std::string(v)) {}
    Value(const char* v) : data(std::string(v)) {}
    Value(Vec3 v) : data(v) {}
    Value(List v) { if (v) data = std::move(v); }
    Value(Map v) { if (v) data = std::move(v); }
    Value(MessageList v) { if (v.owner) data = std::move(v); }
    Value(ScriptValue v) { if (v) data = std::move(v); }
    template <class E>
        requires std::is_enum_v<E>
    Value(E v) : data(EnumValue{&enumTypeOf<E>(), static_cast<int64_t>(v)}) {}
    template <std::derived_from<Object> T>
    Value(T* object) {
        if (object) data = Ref<Object>(object);
    }
    template <std::derived_from<Object> T>
    Value(Ref<T> object) {
        if (object) data = Ref<Object>(object);
    }
    template <class T>
    Value(std::shared_ptr<T> thing) {
        if (!thing) return;
        if constexpr (std::is_convertible_v<T*, Object*>)
            data = std::shared_ptr<Object>(std::move(thing));
        else if constexpr (std::is_convertible_v<T*, google::protobuf::Message*>)
            data = std::shared_ptr<google::protobuf::Message>(std::move(thing));
        else
            data = SharedCollection{std::const_pointer_cast<std::remove_const_t<T>>(thing), typeid(T)};
    }

    bool isNull() const { return data.index() == 0; }
    template <class T>
    T as() const;
    friend bool operator==(const Value& a, const Value& b) { return a.data == b.data; }
};

/// Joins into log lines: numbers and texts as they are, null as nothing.
std::string toText(const Value& value);
std::string toText(double value);  ///< the shortest form that reads back the same
std::string toText(Vec3 value);
/// What a value is, for the line that refuses it: "int32", "text".
const char* typeNameOf(const Value& value);

template <class T>
struct SharedTarget {};
template <class T>
struct SharedTarget<std::shared_ptr<T>> {
    using type = T;
};

[[noreturn]] void throwTypeMismatch(const Value& value, const char* wanted);

template <class T>
T Value::as() const {
    if constexpr (std::is_enum_v<T>) {
        const auto* e = std::get_if<EnumValue>(&data);
        if (!e || e->type != &enumTypeOf<T>()) throwTypeMismatch(*this, enumTypeOf<T>().name);
        return static_cast<T>(e->value);
    } else if constexpr (std::is_pointer_v<T>) {
        if (isNull()) return nullptr;
        Object* object = nullptr;
        if (const auto* ref = std::get_if<Ref<Object>>(&data)) object = ref->get();
        if (const auto* kept = std::get_if<std::shared_ptr<Object>>(&data)) object = kept->get();
        T found = dynamic_cast<T>(object);
        if (!found) throwTypeMismatch(*this, "object");
        return found;
    } else if constexpr (requires { typename SharedTarget<T>::type; } && !std::is_same_v<T, List> &&
                         !std::is_same_v<T, Map>) {
        using Target = typename SharedTarget<T>::type;
        if (isNull()) return nullptr;
        if constexpr (std::is_convertible_v<Target*, Object*>) {
            if (const auto* kept = std::get_if<std::shared_ptr<Object>>(&data))
                if (auto found = std::dynamic_pointer_cast<Target>(*kept)) return found;
        } else if constexpr (std::is_convertible_v<Target*, google::protobuf::Message*>) {
            if (const auto* kept = std::get_if<std::shared_ptr<google::protobuf::Message>>(&data))
                if (auto found = std::dynamic_pointer_cast<Target>(*kept)) return found;
        } else if (const auto* kept = std::get_if<SharedCollection>(&data); kept && kept->type == typeid(Target)) {
            return std::static_pointer_cast<Target>(kept->items);
        }
        throwTypeMismatch(*this, "record");
    } else {
        const T* found = std::get_if<T>(&data);
        if (!found) throwTypeMismatch(*this, typeNameOf(Value(T{})));
        return *found;
    }
}

/// Argument `i`, which must be there and be exactly a T.
template <class T>
T arg(const Args& args, size_t i) {
    if (i >= args.size()) throw RangeError("argument " + std::to_string(i + 1) + " is missing");
    return args[i].as<T>();
}
