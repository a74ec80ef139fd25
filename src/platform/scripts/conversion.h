#pragma once
#include <lua.hpp>

#include <concepts>
#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <type_traits>

#include "platform/class.h"
#include "platform/scene/object.h"
#include "platform/value.h"

// How C++ values go to scripts and come back. Included through class_table.h.

template <class T>
Class& classOf() {
    static Class known;
    return known;
}

/// What stands at an index of the stack, in words for the line that refuses it: "SceneObject", "list", "number".
std::string typeNameAt(lua_State* L, int i);

/// A script handed over something else than what is due. The index is the one on the script engine's stack.
struct ScriptArgumentError : CastError {
    ScriptArgumentError(lua_State* L, int i, const char* expected)
        : CastError(std::string(expected) + " expected, got " + typeNameAt(L, i)), index(i) {}
    int index;
};
[[noreturn]] inline void throwArgumentError(lua_State* L, int index, const char* expected) {
    throw ScriptArgumentError(L, index, expected);
}

/// How one C++ type goes to scripts and comes back.
template <class T>
struct Conv;

// ------------------------------------------------------------------ numbers, texts, enums

template <>
struct Conv<bool> {
    static bool fits(lua_State* L, int i) { return lua_isboolean(L, i); }
    static bool get(lua_State* L, int i) {
        if (!lua_isboolean(L, i)) throwArgumentError(L, i, "boolean");
        return lua_toboolean(L, i);
    }
    static void push(lua_State* L, bool v) { lua_pushboolean(L, v); }
};

/// An integer, or a float without a fraction as in `10 / 2`. What does not fit into T is refused.
template <std::integral T>
struct Conv<T> {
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
struct Conv<T> {
    static bool fits(lua_State* L, int i) { return lua_type(L, i) == LUA_TNUMBER; }
    static T get(lua_State* L, int i) {
        if (lua_type(L, i) != LUA_TNUMBER) throwArgumentError(L, i, "number");
        return static_cast<T>(lua_tonumber(L, i));
    }
    static void push(lua_State* L, T v) { lua_pushnumber(L, v); }
};

int64_t readEnum(lua_State* L, int i, const EnumType& type);
template <class E>
    requires std::is_enum_v<E>
struct Conv<E> {
    static bool fits(lua_State* L, int i) { return Conv<int64_t>::fits(L, i) || lua_type(L, i) == LUA_TSTRING; }
    static E get(lua_State* L, int i) { return static_cast<E>(readEnum(L, i, enumTypeOf<E>())); }
    static void push(lua_State* L, E v) { lua_pushinteger(L, static_cast<lua_Integer>(v)); }
};

template <>
struct Conv<std::string> {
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
struct Conv<std::string_view> : Conv<std::string> {};
template <>
struct Conv<const char*> : Conv<std::string> {
    static void push(lua_State* L, const char* v) { lua_pushstring(L, v); }
};

template <class T>
struct Conv<std::optional<T>> {
    static bool fits(lua_State* L, int i) { return lua_isnoneornil(L, i) || Conv<T>::fits(L, i); }
    static std::optional<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return std::nullopt;
        return Conv<T>::get(L, i);
    }
    static void push(lua_State* L, const std::optional<T>& v) {
        if (v)
            Conv<T>::push(L, *v);
        else
            lua_pushnil(L);
    }
};

// ------------------------------------------------------------------ vectors and colours: copied, never shared

struct VectorType {
    const char* name;
    const char* members;  ///< one letter each
};
void pushVector(lua_State* L, const VectorType& type, const float* from);
bool fitsVector(lua_State* L, int i, const VectorType& type);
/// Takes such a value, a table with its letters, or a sequence; colours also as "#24343A".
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
struct Conv<Vec2> : VectorConverter<Vec2, vector2Type> {};
template <>
struct Conv<Vec3> : VectorConverter<Vec3, vector3Type> {};
template <>
struct Conv<Quat> : VectorConverter<Quat, quatType> {};
template <>
struct Conv<Color> : VectorConverter<Color, colorType> {};
template <>
struct Conv<Rect> : VectorConverter<Rect, rectType> {};

/// A sequence of {time, value} pairs.
template <>
struct Conv<Curve> {
    static bool fits(lua_State* L, int i) { return lua_istable(L, i); }
    static Curve get(lua_State* L, int i);
    static void push(lua_State* L, const Curve& v);
};

// ------------------------------------------------------------------ objects

/// What a script holds of a C++ object. It keeps records alive, and everything else not.
struct Proxy {
    const void* tag;
    const Class* type;
    Ref<Object> object;
    std::shared_ptr<Object> shared;
};
Proxy* toProxy(lua_State* L, int i);  ///< null when something else stands there
void pushObject(lua_State* L, Object* object, const Class& declared, std::shared_ptr<Object> kept = nullptr);
/// The living object at `i`, which must be a `wanted`. A gone one throws.
Object& readObject(lua_State* L, int i, const Class& wanted);
bool fitsObject(lua_State* L, int i, const Class& wanted);
/// Sets the fields of `object` that the table at `i` names. Records may hold records, a hundred deep.
void readFields(lua_State* L, int i, const Class& type, Object& object);

/// While a template is instantiated, texts name objects by their path from its root, and assets by their path within
/// the content. Both throw when nothing stands there.
extern SceneObject* (*resolveReference)(std::string_view path);
std::shared_ptr<Object> resolveAsset(std::string_view path);

template <class T>
    requires std::derived_from<T, Object>
struct Conv<T*> {
    static bool fits(lua_State* L, int i) { return lua_isnoneornil(L, i) || fitsObject(L, i, classOf<T>()); }
    static T* get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return nullptr;
        if constexpr (std::is_same_v<T, SceneObject> || std::derived_from<T, Component>)
            if (resolveReference && lua_type(L, i) == LUA_TSTRING) {
                SceneObject* object = resolveReference(lua_tostring(L, i));
                if constexpr (std::is_same_v<T, SceneObject>)
                    return object;
                else if (T* component = object->get<T>())
                    return component;
                throw CastError(std::string("no such component on ") + lua_tostring(L, i));
            }
        return static_cast<T*>(&readObject(L, i, classOf<T>()));
    }
    static void push(lua_State* L, const T* v) { pushObject(L, const_cast<T*>(v), classOf<T>()); }
};

template <class T>
struct Conv<Ref<T>> {
    static bool fits(lua_State* L, int i) { return Conv<T*>::fits(L, i); }
    static Ref<T> get(lua_State* L, int i) { return Conv<T*>::get(L, i); }
    static void push(lua_State* L, Ref<T> v) { Conv<T*>::push(L, v.get()); }
};
template <class T>
struct Conv<PooledRef<T>> {
    static bool fits(lua_State* L, int i) { return Conv<T*>::fits(L, i); }
    static PooledRef<T> get(lua_State* L, int i) { return Conv<T*>::get(L, i); }
    static void push(lua_State* L, const PooledRef<T>& v) { Conv<T*>::push(L, v.get()); }
};

template <class T>
    requires std::derived_from<T, Object>
struct Conv<std::shared_ptr<T>> {
    static bool fits(lua_State* L, int i) {
        return lua_isnoneornil(L, i) || lua_istable(L, i) || fitsObject(L, i, classOf<T>());
    }
    static std::shared_ptr<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return nullptr;
        if constexpr (std::is_default_constructible_v<T>)
            if (lua_istable(L, i)) {  // a record written as a table
                auto made = std::make_shared<T>();
                readFields(L, i, classOf<T>(), *made);
                return made;
            }
        if (resolveReference && lua_type(L, i) == LUA_TSTRING) {
            auto asset = std::dynamic_pointer_cast<T>(resolveAsset(lua_tostring(L, i)));
            return asset ? asset : throw CastError(std::string(lua_tostring(L, i)) + " is an asset of another kind");
        }
        readObject(L, i, classOf<T>());
        auto kept = toProxy(L, i)->shared;
        if (!kept) throwArgumentError(L, i, "record that can be shared");
        return std::static_pointer_cast<T>(kept);
    }
    static void push(lua_State* L, const std::shared_ptr<T>& v) {
        pushObject(L, v.get(), classOf<T>(), std::const_pointer_cast<std::remove_const_t<T>>(v));
    }
};

template <class T>
struct Conv<RecordPtr<T>> : Conv<std::shared_ptr<T>> {
    static bool fits(lua_State* L, int i) { return !lua_isnoneornil(L, i) && Conv<std::shared_ptr<T>>::fits(L, i); }
    static RecordPtr<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) throwArgumentError(L, i, "record");
        return Conv<std::shared_ptr<T>>::get(L, i);
    }
};

// ------------------------------------------------------------------ messages

void pushMessage(lua_State* L, const std::shared_ptr<google::protobuf::Message>& message);
std::shared_ptr<google::protobuf::Message> readMessage(lua_State* L, int i);
void pushMessageList(lua_State* L, const MessageList& list);
MessageList readMessageList(lua_State* L, int i);
/// Makes the messages of a schema known to scripts, by the schema's file name. Called while the statics are made.
void defineMessages(const char* file);

template <class T>
    requires std::is_convertible_v<T*, google::protobuf::Message*>
struct Conv<std::shared_ptr<T>> {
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
struct Conv<MessageList> {
    static bool fits(lua_State* L, int i) { return lua_isuserdata(L, i) && !toProxy(L, i); }
    static MessageList get(lua_State* L, int i) { return readMessageList(L, i); }
    static void push(lua_State* L, const MessageList& v) { pushMessageList(L, v); }
};

// ------------------------------------------------------------------ any value, script values, callbacks

void pushValue(lua_State* L, const Value& value);
Value readValue(lua_State* L, int i);
Args readArgs(lua_State* L, int i);  ///< a sequence, a list, or nothing

template <>
struct Conv<Value> {
    static bool fits(lua_State*, int) { return true; }
    static Value get(lua_State* L, int i) { return readValue(L, i); }
    static void push(lua_State* L, const Value& v) { pushValue(L, v); }
};
template <>
struct Conv<ScriptValue> {
    static bool fits(lua_State* L, int i) { return lua_istable(L, i) || lua_isfunction(L, i) || lua_isnoneornil(L, i); }
    static ScriptValue get(lua_State* L, int i);
    static void push(lua_State* L, const ScriptValue& v);
};

/// Calls the function that `function` names with what `pushArguments` pushes; throws ScriptError. Leaves one result.
void callScript(const ScriptValue& function, int count, const std::function<void(lua_State*)>& pushArguments,
                const std::function<void(lua_State*)>& readResult);

template <class R, class... A>
struct ScriptCallback {
    ScriptValue function;
    R operator()(A... arguments) const {
        const auto push = [&](lua_State* L) { (Conv<std::decay_t<A>>::push(L, arguments), ...); };
        if constexpr (std::is_void_v<R>) {
            callScript(function, sizeof...(A), push, nullptr);
        } else {
            std::optional<R> result;
            callScript(function, sizeof...(A), push, [&](lua_State* L) { result = Conv<R>::get(L, -1); });
            return std::move(*result);
        }
    }
};
template <class R, class... A>
struct Conv<std::function<R(A...)>> {
    static bool fits(lua_State* L, int i) { return lua_isnoneornil(L, i) || lua_isfunction(L, i); }
    static std::function<R(A...)> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return nullptr;
        if (!lua_isfunction(L, i)) throwArgumentError(L, i, "function");
        return ScriptCallback<R, A...>{Conv<ScriptValue>::get(L, i)};
    }
    static void push(lua_State* L, const std::function<R(A...)>& v) {  // only scripts' own functions go back
        const auto* own = v ? v.template target<ScriptCallback<R, A...>>() : nullptr;
        Conv<ScriptValue>::push(L, own ? own->function : ScriptValue());
    }
};
