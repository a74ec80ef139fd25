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

/// A map that iterates in order of insertion. Players can see the order of tables, pools and lists.
template <class K, class V>
using OrderedMap = tsl::ordered_map<K, V>;

/// The names and values of an enumeration's members, for scripts, templates and log lines. An `EnumBinding` fills it.
struct EnumType {
    const char* name = "";
    std::vector<std::pair<const char*, int64_t>> members;
    const char* nameOf(int64_t value) const;  ///< null if no member has this value
    std::optional<int64_t> valueOf(std::string_view member) const;
};
template <class E>
EnumType& enumTypeOf() {
    static EnumType type;
    return type;
}
/// Returns the member's name, or the number if there is no such member.
std::string enumText(const EnumType& type, int64_t value);
template <class E>
std::string enumText(E value) {
    return enumText(enumTypeOf<E>(), static_cast<int64_t>(value));
}

/// A value of any bound enumeration.
struct EnumValue {
    const EnumType* type = nullptr;
    int64_t value = 0;
    friend bool operator==(const EnumValue&, const EnumValue&) = default;
};

/// A repeated field of a protocol message. Keeps the message alive.
struct MessageList {
    std::shared_ptr<google::protobuf::Message> owner;
    int field = 0;  ///< the field's number in the schema
    friend bool operator==(const MessageList&, const MessageList&) = default;
};

/// A list or map of any C++ type that is known to scripts, see scripts/collection.h.
struct SharedCollection {
    std::shared_ptr<void> items;
    std::type_index type = typeid(void);
    friend bool operator==(const SharedCollection&, const SharedCollection&) = default;
};

/// A reference to a table or function of the script engine. Two references are equal if they refer to the same object.
/// Using one throws a ScriptError after the engine was closed.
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
using Args = std::vector<Value>;  ///< the arguments of a call, or the items of a list
using ValueMap = OrderedMap<std::string, Value>;

/// A value of any type: an argument of an event or a script call, or a value from JSON. Types are not converted: an
/// int32 is no int64, and a float no double. `as<T>()` and `arg<T>(args, i)` return a value of exactly this type or
/// throw a CastError.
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
    Value(std::shared_ptr<T> shared) {
        if (!shared) return;
        if constexpr (std::is_convertible_v<T*, Object*>)
            data = std::shared_ptr<Object>(std::move(shared));
        else if constexpr (std::is_convertible_v<T*, google::protobuf::Message*>)
            data = std::shared_ptr<google::protobuf::Message>(std::move(shared));
        else
            data = SharedCollection{std::const_pointer_cast<std::remove_const_t<T>>(shared), typeid(T)};
    }

    bool isNull() const { return data.index() == 0; }
    template <class T>
    T as() const;
    friend bool operator==(const Value& a, const Value& b) { return a.data == b.data; }
};

/// Formats a value for log lines: a text stays as it is, null is empty.
std::string toText(const Value& value);
std::string toText(double value);  ///< the shortest text that parses to the same number
std::string toText(Vec3 value);
/// Returns the type of a value for error messages: "int32", "text".
const char* typeNameOf(const Value& value);

/// The type to which a shared pointer points.
template <class T>
struct SharedTarget {};
template <class T>
struct SharedTarget<std::shared_ptr<T>> {
    using type = T;
};

/// Throws a CastError that says which type was expected.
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
        if (const auto* shared = std::get_if<std::shared_ptr<Object>>(&data)) object = shared->get();
        T found = dynamic_cast<T>(object);
        if (!found) throwTypeMismatch(*this, "object");
        return found;
    } else if constexpr (requires { typename SharedTarget<T>::type; } && !std::is_same_v<T, List> &&
                         !std::is_same_v<T, Map>) {
        using Target = typename SharedTarget<T>::type;
        if (isNull()) return nullptr;
        if constexpr (std::is_convertible_v<Target*, Object*>) {
            if (const auto* shared = std::get_if<std::shared_ptr<Object>>(&data))
                if (auto found = std::dynamic_pointer_cast<Target>(*shared)) return found;
        } else if constexpr (std::is_convertible_v<Target*, google::protobuf::Message*>) {
            if (const auto* shared = std::get_if<std::shared_ptr<google::protobuf::Message>>(&data))
                if (auto found = std::dynamic_pointer_cast<Target>(*shared)) return found;
        } else if (const auto* shared = std::get_if<SharedCollection>(&data); shared && shared->type == typeid(Target)) {
            return std::static_pointer_cast<Target>(shared->items);
        }
        throwTypeMismatch(*this, "record");
    } else {
        const T* found = std::get_if<T>(&data);
        if (found) return *found;
        Value wanted;
        wanted.data = T{};  // the constructors would turn an empty list into null
        throwTypeMismatch(*this, typeNameOf(wanted));
    }
}

/// Returns argument `i`. Throws a RangeError if it is missing, and a CastError if it is no T.
template <class T>
T arg(const Args& args, size_t i) {
    if (i >= args.size()) throw RangeError("argument " + std::to_string(i + 1) + " is missing");
    return args[i].as<T>();
}
