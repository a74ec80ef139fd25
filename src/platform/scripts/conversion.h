#pragma once
#include <lua.hpp>

#include <concepts>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <type_traits>

#include "platform/class.h"
#include "platform/loop.h"
#include "platform/value.h"

// Conversions between C++ values and the Lua stack. Included by class_binding.h.

/// The description of class T. Its `ClassBinding` fills it during static initialisation.
template <class T>
Class& classOf() {
    static Class type;
    return type;
}

/// Returns the type of the value at a stack index for error messages: "SceneObject", "list", "number".
std::string typeNameAt(lua_State* L, int i);

/// Thrown when a script passes an argument of the wrong type. `index` is its position on the Lua stack.
struct ScriptArgumentError : CastError {
    ScriptArgumentError(lua_State* L, int i, const char* expected)
        : CastError(std::string(expected) + " expected, got " + typeNameAt(L, i)), index(i) {}
    int index;
};
[[noreturn]] inline void throwArgumentError(lua_State* L, int index, const char* expected) {
    throw ScriptArgumentError(L, index, expected);
}

/// Converts one C++ type. `fits` tells whether the value at stack index `i` can be converted, which selects overloads;
/// `get` converts it or throws; `push` pushes a C++ value.
template <class T>
struct Converter;

// ------------------------------------------------------------------ numbers, strings, enumerations

template <>
struct Converter<bool> {
    static bool fits(lua_State* L, int i) { return lua_isboolean(L, i); }
    static bool get(lua_State* L, int i) {
        if (!lua_isboolean(L, i)) throwArgumentError(L, i, "boolean");
        return lua_toboolean(L, i);
    }
    static void push(lua_State* L, bool v) { lua_pushboolean(L, v); }
};

/// Accepts integers, and floats without a fraction such as the result of `10 / 2`. Throws if the number does not fit
/// into T.
template <std::integral T>
struct Converter<T> {
    static bool fits(lua_State* L, int i) {
        int isWhole = 0;
        if (lua_type(L, i) == LUA_TNUMBER) lua_tointegerx(L, i, &isWhole);
        return isWhole;
    }
    static T get(lua_State* L, int i) {
        int isWhole = 0;
        const lua_Integer v = lua_type(L, i) == LUA_TNUMBER ? lua_tointegerx(L, i, &isWhole) : 0;
        if (!isWhole) throwArgumentError(L, i, "integer");
        if constexpr (sizeof(T) < sizeof(v))
            if (v < lua_Integer{std::numeric_limits<T>::min()} || v > lua_Integer{std::numeric_limits<T>::max()})
                throwArgumentError(L, i, "smaller integer");
        return static_cast<T>(v);
    }
    static void push(lua_State* L, T v) { lua_pushinteger(L, static_cast<lua_Integer>(v)); }
};

template <std::floating_point T>
struct Converter<T> {
    static bool fits(lua_State* L, int i) { return lua_type(L, i) == LUA_TNUMBER; }
    static T get(lua_State* L, int i) {
        if (lua_type(L, i) != LUA_TNUMBER) throwArgumentError(L, i, "number");
        return static_cast<T>(lua_tonumber(L, i));
    }
    static void push(lua_State* L, T v) { lua_pushnumber(L, v); }
};

int64_t readEnum(lua_State* L, int i, const EnumType& type);
/// Reads an enumeration from a number or from the name of a member.
template <class E>
    requires std::is_enum_v<E>
struct Converter<E> {
    static bool fits(lua_State* L, int i) { return Converter<int64_t>::fits(L, i) || lua_type(L, i) == LUA_TSTRING; }
    static E get(lua_State* L, int i) { return static_cast<E>(readEnum(L, i, enumTypeOf<E>())); }
    static void push(lua_State* L, E v) { lua_pushinteger(L, static_cast<lua_Integer>(v)); }
};

template <>
struct Converter<std::string> {
    static bool fits(lua_State* L, int i) { return lua_type(L, i) == LUA_TSTRING; }
    static std::string get(lua_State* L, int i) {
        if (lua_type(L, i) != LUA_TSTRING) throwArgumentError(L, i, "string");
        size_t size = 0;
        const char* text = lua_tolstring(L, i, &size);
        return {text, size};
    }
    static void push(lua_State* L, std::string_view v) { lua_pushlstring(L, v.data(), v.size()); }
};
template <>
struct Converter<std::string_view> : Converter<std::string> {};
template <>
struct Converter<const char*> : Converter<std::string> {
    static void push(lua_State* L, const char* v) { lua_pushstring(L, v); }
};

template <class T>
struct Converter<std::optional<T>> {
    static bool fits(lua_State* L, int i) { return lua_isnoneornil(L, i) || Converter<T>::fits(L, i); }
    static std::optional<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return std::nullopt;
        return Converter<T>::get(L, i);
    }
    static void push(lua_State* L, const std::optional<T>& v) {
        if (v)
            Converter<T>::push(L, *v);
        else
            lua_pushnil(L);
    }
};

// ------------------------------------------------------------------ vectors and colours: copied, never shared

/// A type that consists of up to four floats.
struct VectorType {
    const char* name;
    const char* members;  ///< one letter for each float: "xyz"
};
void pushVector(lua_State* L, const VectorType& type, const float* from);
bool fitsVector(lua_State* L, int i, const VectorType& type);
/// Reads a vector, a table with its members, or a sequence; a colour also from "#24343A". Missing members of a table
/// stay unchanged.
void readVectorValue(lua_State* L, int i, const VectorType& type, float* into);

template <class T, const VectorType& type>
struct VectorConverter {
    static bool fits(lua_State* L, int i) { return fitsVector(L, i, type); }
    static T get(lua_State* L, int i) {
        T v;
        readVectorValue(L, i, type, reinterpret_cast<float*>(&v));
        return v;
    }
    static void push(lua_State* L, const T& v) { pushVector(L, type, reinterpret_cast<const float*>(&v)); }
};
inline constexpr VectorType vector2Type{"Vector2", "xy"}, vector3Type{"Vector3", "xyz"}, quatType{"Quaternion", "xyzw"},
    colorType{"Color", "rgba"}, rectType{"Rect", "xywh"};
template <>
struct Converter<Vec2> : VectorConverter<Vec2, vector2Type> {};
template <>
struct Converter<Vec3> : VectorConverter<Vec3, vector3Type> {};
template <>
struct Converter<Quat> : VectorConverter<Quat, quatType> {};
template <>
struct Converter<Color> : VectorConverter<Color, colorType> {};
template <>
struct Converter<Rect> : VectorConverter<Rect, rectType> {};

/// A sequence of {time, value} pairs.
template <>
struct Converter<Curve> {
    static bool fits(lua_State* L, int i) { return lua_istable(L, i); }
    static Curve get(lua_State* L, int i);
    static void push(lua_State* L, const Curve& v);
};

// ------------------------------------------------------------------ objects

/// The userdata that represents a C++ object in scripts. Keeps shared objects alive, but no others.
struct Proxy {
    const void* tag;
    const Class* type;
    Ref<Object> object;
    std::shared_ptr<Object> shared;
};
Proxy* toProxy(lua_State* L, int i);  ///< null if it is another value
/// Pushes an object, or nil for null. `declared` is used if the object's own type has no binding. `shared` shares the
/// ownership with scripts.
void pushObject(lua_State* L, Object* object, const Class& declared, std::shared_ptr<Object> shared = nullptr);
/// Returns the object at `i`. Throws if it is not a `wanted`, or was destroyed.
Object& readObject(lua_State* L, int i, const Class& wanted);
bool fitsObject(lua_State* L, int i, const Class& wanted);
/// Sets the fields of `object` that the table at `i` names. Records can be nested up to 100 levels.
void writeFields(lua_State* L, int i, const Class& type, Object& object);

/// True if the value at `i` is a string in the fields of a template. Such a string can name an object by its path from the root
/// of the template, and an asset by its path in the content. The strings of scripts never do.
bool isTemplatePath(lua_State* L, int i);
/// Return what is at this path, or throw.
SceneObject& objectInTemplate(std::string_view path);
std::shared_ptr<Object> resolveAsset(std::string_view path);

template <class T>
    requires std::derived_from<T, Object>
struct Converter<T*> {
    static bool fits(lua_State* L, int i) { return lua_isnoneornil(L, i) || fitsObject(L, i, classOf<T>()); }
    static T* get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return nullptr;
        if constexpr (std::is_same_v<T, SceneObject> || std::derived_from<T, Component>)
            if (isTemplatePath(L, i)) {
                SceneObject& object = objectInTemplate(lua_tostring(L, i));
                if constexpr (std::is_same_v<T, SceneObject>)
                    return &object;
                else if (T* component = object.get<T>())
                    return component;
                throw CastError(std::string("no such component on ") + lua_tostring(L, i));
            }
        return static_cast<T*>(&readObject(L, i, classOf<T>()));
    }
    static void push(lua_State* L, const T* v) { pushObject(L, const_cast<T*>(v), classOf<T>()); }
};

template <class T>
struct Converter<Ref<T>> {
    static bool fits(lua_State* L, int i) { return Converter<T*>::fits(L, i); }
    static Ref<T> get(lua_State* L, int i) { return Converter<T*>::get(L, i); }
    static void push(lua_State* L, Ref<T> v) { Converter<T*>::push(L, v.get()); }
};
template <class T>
struct Converter<PooledRef<T>> {
    static bool fits(lua_State* L, int i) { return Converter<T*>::fits(L, i); }
    static PooledRef<T> get(lua_State* L, int i) { return Converter<T*>::get(L, i); }
    static void push(lua_State* L, const PooledRef<T>& v) { Converter<T*>::push(L, v.get()); }
};

template <class T>
    requires std::derived_from<T, Object>
struct Converter<std::shared_ptr<T>> {
    static bool fits(lua_State* L, int i) {
        return lua_isnoneornil(L, i) || lua_istable(L, i) || fitsObject(L, i, classOf<T>());
    }
    static std::shared_ptr<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return nullptr;
        if constexpr (std::is_default_constructible_v<T>)
            if (lua_istable(L, i)) {  // creates a record from a table of fields
                auto record = makeRecord<T>();
                writeFields(L, i, classOf<T>(), *record);
                return record;
            }
        if (isTemplatePath(L, i)) {
            auto asset = std::dynamic_pointer_cast<T>(resolveAsset(lua_tostring(L, i)));
            return asset ? asset : throw CastError(std::string(lua_tostring(L, i)) + " is an asset of another kind");
        }
        readObject(L, i, classOf<T>());
        auto shared = toProxy(L, i)->shared;
        if (!shared) throwArgumentError(L, i, "record that can be shared");
        return std::static_pointer_cast<T>(shared);
    }
    static void push(lua_State* L, const std::shared_ptr<T>& v) {
        pushObject(L, v.get(), classOf<T>(), std::const_pointer_cast<std::remove_const_t<T>>(v));
    }
};

template <class T>
struct Converter<RecordPtr<T>> : Converter<std::shared_ptr<T>> {
    static bool fits(lua_State* L, int i) { return !lua_isnoneornil(L, i) && Converter<std::shared_ptr<T>>::fits(L, i); }
    static RecordPtr<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) throwArgumentError(L, i, "record");
        return Converter<std::shared_ptr<T>>::get(L, i);
    }
};

// ------------------------------------------------------------------ protocol messages

void pushMessage(lua_State* L, const std::shared_ptr<google::protobuf::Message>& message);
std::shared_ptr<google::protobuf::Message> readMessage(lua_State* L, int i);
void pushMessageList(lua_State* L, const MessageList& list);
MessageList readMessageList(lua_State* L, int i);
/// Makes all messages of a schema file available to scripts. Call during static initialisation.
void registerMessages(const char* file);

template <class T>
    requires std::is_convertible_v<T*, google::protobuf::Message*>
struct Converter<std::shared_ptr<T>> {
    static bool fits(lua_State* L, int i) { return lua_isuserdata(L, i) && !toProxy(L, i); }
    static std::shared_ptr<T> get(lua_State* L, int i) {
        auto found = std::dynamic_pointer_cast<T>(readMessage(L, i));
        if constexpr (requires { T::descriptor(); })
            if (!found && !lua_isnoneornil(L, i)) throwArgumentError(L, i, T::descriptor()->name().c_str());
        return found;
    }
    static void push(lua_State* L, const std::shared_ptr<T>& v) { pushMessage(L, v); }
};
template <>
struct Converter<MessageList> {
    static bool fits(lua_State* L, int i) { return lua_isuserdata(L, i) && !toProxy(L, i); }
    static MessageList get(lua_State* L, int i) { return readMessageList(L, i); }
    static void push(lua_State* L, const MessageList& v) { pushMessageList(L, v); }
};

// ------------------------------------------------------------------ values of any type, script values, callbacks

void pushValue(lua_State* L, const Value& value);
Value readValue(lua_State* L, int i);
Args readArgs(lua_State* L, int i);  ///< a sequence, a list or nil

template <>
struct Converter<Value> {
    static bool fits(lua_State*, int) { return true; }
    static Value get(lua_State* L, int i) { return readValue(L, i); }
    static void push(lua_State* L, const Value& v) { pushValue(L, v); }
};
template <>
struct Converter<ScriptValue> {
    static bool fits(lua_State* L, int i) { return lua_istable(L, i) || lua_isfunction(L, i) || lua_isnoneornil(L, i); }
    static ScriptValue get(lua_State* L, int i);
    static void push(lua_State* L, const ScriptValue& v);
};

/// Calls a script function with the `count` arguments that `pushArguments` pushes. `readResult` reads the result from
/// the top of the stack; null ignores it. Throws a ScriptError.
void callScript(const ScriptValue& function, int count, const std::function<void(lua_State*)>& pushArguments,
                const std::function<void(lua_State*)>& readResult);

/// A script function that C++ code holds as a std::function.
template <class R, class... A>
struct ScriptCallback {
    ScriptValue function;
    R operator()(A... arguments) const {
        const auto push = [&](lua_State* L) { (Converter<std::decay_t<A>>::push(L, arguments), ...); };
        if constexpr (std::is_void_v<R>) {
            callScript(function, sizeof...(A), push, nullptr);
        } else {
            std::optional<R> result;
            callScript(function, sizeof...(A), push, [&](lua_State* L) { result = Converter<R>::get(L, -1); });
            return std::move(*result);
        }
    }
};
template <class R, class... A>
struct Converter<std::function<R(A...)>> {
    static bool fits(lua_State* L, int i) { return lua_isnoneornil(L, i) || lua_isfunction(L, i); }
    static std::function<R(A...)> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return nullptr;
        if (!lua_isfunction(L, i)) throwArgumentError(L, i, "function");
        return ScriptCallback<R, A...>{Converter<ScriptValue>::get(L, i)};
    }
    /// Pushes the function if it came from a script, and nil for a C++ function.
    static void push(lua_State* L, const std::function<R(A...)>& v) {
        const auto* own = v ? v.template target<ScriptCallback<R, A...>>() : nullptr;
        Converter<ScriptValue>::push(L, own ? own->function : ScriptValue());
    }
};
