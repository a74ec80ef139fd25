#pragma once
#include <lua.hpp>

#include <concepts>
#include <cstring>
#include <functional>
#include <initializer_list>
#include <limits>
#include <map>
#include <memory>
#include <type_traits>
#include <utility>

#include "platform/class.h"
#include "platform/object.h"
#include "platform/value.h"

// The last thing in a class's .cpp file, read by scripts, templates and UI packages alike:
//
//     static Define<AudioBack, AudioBase> audioBack("AudioBack", {
//         {"mPlayCurve",  &AudioBack::mPlayCurve},                 // a field, a method, a static one: the same form
//         {"GetInstance", getter(&AudioBack::GetInstance)},        // read-only property; two functions: also written
//         {"Play",        args<int>(&AudioBack::Play)},            // overloads: one row each, the first that fits wins
//         {"Play",        args<float>(&AudioBack::Play)},
//         {"new",         &make<AudioBack, int>},                  // AudioBack(5) in a script
//     });
//
// Only .cpp files with such a table include this header.

template <class T>
Class& classOf() {
    static Class known;
    return known;
}

/// A script handed over something else than what is due. The index is the one on the script engine's stack.
struct ScriptArgumentError : CastError {
    ScriptArgumentError(lua_State* L, int index, const char* expected);
    int index;
};
[[noreturn]] inline void refuse(lua_State* L, int index, const char* expected) {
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
        if (!lua_isboolean(L, i)) refuse(L, i, "boolean");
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
        if (!isWhole) refuse(L, i, "integer");
        if constexpr (sizeof(T) < sizeof(v))
            if (v < lua_Integer{std::numeric_limits<T>::min()} || v > lua_Integer{std::numeric_limits<T>::max()})
                refuse(L, i, "smaller integer");
        return static_cast<T>(v);
    }
    static void push(lua_State* L, T v) { lua_pushinteger(L, static_cast<lua_Integer>(v)); }
};

template <std::floating_point T>
struct Conv<T> {
    static bool fits(lua_State* L, int i) { return lua_type(L, i) == LUA_TNUMBER; }
    static T get(lua_State* L, int i) {
        if (lua_type(L, i) != LUA_TNUMBER) refuse(L, i, "number");
        return static_cast<T>(lua_tonumber(L, i));
    }
    static void push(lua_State* L, T v) { lua_pushnumber(L, v); }
};

int64_t readEnum(lua_State* L, int i, const EnumType& type);
template <class E>
    requires std::is_enum_v<E>
struct Conv<E> {
    static bool fits(lua_State* L, int i) { return lua_isinteger(L, i) || lua_type(L, i) == LUA_TSTRING; }
    static E get(lua_State* L, int i) { return static_cast<E>(readEnum(L, i, enumTypeOf<E>())); }
    static void push(lua_State* L, E v) { lua_pushinteger(L, static_cast<lua_Integer>(v)); }
};

template <>
struct Conv<std::string> {
    static bool fits(lua_State* L, int i) { return lua_type(L, i) == LUA_TSTRING; }
    static std::string get(lua_State* L, int i) {
        if (lua_type(L, i) != LUA_TSTRING) refuse(L, i, "string");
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

struct FloatsType {
    const char* name;
    const char* members;  ///< one letter each
};
void pushFloats(lua_State* L, const FloatsType& type, const float* from);
bool fitsFloats(lua_State* L, int i, const FloatsType& type);
/// Takes such a value, a table with its letters, or a sequence; colours also as "#24343A".
void readFloats(lua_State* L, int i, const FloatsType& type, float* into);

template <class T, const FloatsType& type>
struct FloatsConv {
    static bool fits(lua_State* L, int i) { return fitsFloats(L, i, type); }
    static T get(lua_State* L, int i) {
        T v;
        readFloats(L, i, type, reinterpret_cast<float*>(&v));
        return v;
    }
    static void push(lua_State* L, const T& v) { pushFloats(L, type, reinterpret_cast<const float*>(&v)); }
};
inline constexpr FloatsType vector2Type{"Vector2", "xy"}, vector3Type{"Vector3", "xyz"}, quatType{"Quaternion", "xyzw"},
    colorType{"Color", "rgba"}, rectType{"Rect", "xywh"};
template <>
struct Conv<Vec2> : FloatsConv<Vec2, vector2Type> {};
template <>
struct Conv<Vec3> : FloatsConv<Vec3, vector3Type> {};
template <>
struct Conv<Quat> : FloatsConv<Quat, quatType> {};
template <>
struct Conv<Color> : FloatsConv<Color, colorType> {};
template <>
struct Conv<Rect> : FloatsConv<Rect, rectType> {};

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
    std::shared_ptr<Object> kept;
};
Proxy* toProxy(lua_State* L, int i);  ///< null when something else stands there
void pushObject(lua_State* L, Object* object, const Class& declared, std::shared_ptr<Object> kept = nullptr);
/// The living object at `i`, which must be a `wanted`. A gone one throws.
Object& readObject(lua_State* L, int i, const Class& wanted);
bool fitsObject(lua_State* L, int i, const Class& wanted);
/// Sets the fields of `object` that the table at `i` names.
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
        auto kept = toProxy(L, i)->kept;
        if (!kept) refuse(L, i, "record that can be shared");
        return std::static_pointer_cast<T>(kept);
    }
    static void push(lua_State* L, const std::shared_ptr<T>& v) {
        pushObject(L, v.get(), classOf<T>(), std::const_pointer_cast<std::remove_const_t<T>>(v));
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
        if (!found && !lua_isnoneornil(L, i)) refuse(L, i, "message of another kind");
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
        if (!lua_isfunction(L, i)) refuse(L, i, "function");
        return ScriptCallback<R, A...>{Conv<ScriptValue>::get(L, i)};
    }
    static void push(lua_State* L, const std::function<R(A...)>& v) {  // only scripts' own functions go back
        const auto* own = v ? v.template target<ScriptCallback<R, A...>>() : nullptr;
        Conv<ScriptValue>::push(L, own ? own->function : ScriptValue());
    }
};

// ------------------------------------------------------------------ lists and maps: live, not copied

/// What a script can do with a list or a map, whatever it holds.
struct Collection {
    std::type_index type = typeid(void);
    bool isMap = false;
    size_t (*count)(const void* all) = nullptr;
    void (*pushAt)(lua_State* L, void* all, size_t index) = nullptr;  ///< of a map: key, then value
    bool (*find)(lua_State* L, void* all, int key) = nullptr;         ///< of a map: pushes the value
    void (*set)(lua_State* L, void* all, int key, int value) = nullptr;
    void (*add)(lua_State* L, void* all, int item) = nullptr;
    void (*removeAt)(void* all, size_t index) = nullptr;
    bool (*remove)(lua_State* L, void* all, int keyOrItem) = nullptr;
    bool (*contains)(lua_State* L, void* all, int keyOrItem) = nullptr;
    void (*clear)(void* all) = nullptr;
};
/// The collection at `all`, kept by `keep`, or a field of the object at stack index `owner`.
void pushCollection(lua_State* L, const Collection& type, void* all, std::shared_ptr<void> keep, int owner = 0);
/// Null when something else stands there; `keep` takes the ownership, if it is shared.
void* toCollection(lua_State* L, int i, std::type_index type, std::shared_ptr<void>* keep = nullptr);
void knowCollection(const Collection& type);  ///< so that a Value can hold one
/// Calls `take` with each item of the script's sequence or the list at `i` on top of the stack; false for other things.
bool eachItem(lua_State* L, int i, const std::function<void()>& take);
/// Pushes a script's table with the items of the list at `i` from 1 on, or of the map by their keys.
void pushAsTable(lua_State* L, int i);

/// A pointer into an ordered list at an index that a script gave.
size_t checkIndex(lua_State* L, int i, size_t count);

template <class T>
struct Conv<std::vector<T>> {
    using List = std::vector<T>;
    static List& at(void* all) { return *static_cast<List*>(all); }
    static typename List::iterator search(lua_State* L, void* all, int item) {
        if constexpr (std::equality_comparable<T>) {
            if (Conv<T>::fits(L, item)) return std::find(at(all).begin(), at(all).end(), Conv<T>::get(L, item));
        }
        return at(all).end();
    }
    static const Collection& collection() {
        static const Collection known = [] {
            const Collection made{
                .type = typeid(List),
                .count = [](const void* all) { return static_cast<const List*>(all)->size(); },
                .pushAt = [](lua_State* L, void* all, size_t i) { Conv<T>::push(L, at(all)[i]); },
                .find = [](lua_State* L, void* all, int key) {
                    Conv<T>::push(L, at(all)[checkIndex(L, key, at(all).size())]);
                    return true;
                },
                .set = [](lua_State* L, void* all, int key, int value) {
                    at(all)[checkIndex(L, key, at(all).size())] = Conv<T>::get(L, value);
                },
                .add = [](lua_State* L, void* all, int item) { at(all).push_back(Conv<T>::get(L, item)); },
                .removeAt = [](void* all, size_t i) { at(all).erase(at(all).begin() + static_cast<ptrdiff_t>(i)); },
                .remove = [](lua_State* L, void* all, int item) {
                    const auto found = search(L, all, item);
                    if (found == at(all).end()) return false;
                    at(all).erase(found);
                    return true;
                },
                .contains = [](lua_State* L, void* all, int item) { return search(L, all, item) != at(all).end(); },
                .clear = [](void* all) { at(all).clear(); },
            };
            knowCollection(made);
            return made;
        }();
        return known;
    }
    static bool fits(lua_State* L, int i) {
        return lua_istable(L, i) || toCollection(L, i, typeid(List)) != nullptr;
    }
    static List get(lua_State* L, int i) {
        if (const void* all = toCollection(L, i, typeid(List))) return *static_cast<const List*>(all);
        List made;
        if (!eachItem(L, i, [&] { made.push_back(Conv<T>::get(L, -1)); })) refuse(L, i, "list");
        return made;
    }
    static void push(lua_State* L, List v) {
        const auto shared = std::make_shared<List>(std::move(v));
        pushCollection(L, collection(), shared.get(), shared);
    }
    static void pushField(lua_State* L, List& field, int owner) { pushCollection(L, collection(), &field, {}, owner); }
};

template <class K, class V>
struct Conv<OrderedMap<K, V>> {
    using Map = OrderedMap<K, V>;
    static Map& at(void* all) { return *static_cast<Map*>(all); }
    static const Collection& collection() {
        static const Collection known = [] {
            const Collection made{
                .type = typeid(Map),
                .isMap = true,
                .count = [](const void* all) { return static_cast<const Map*>(all)->size(); },
                .pushAt = [](lua_State* L, void* all, size_t i) {
                    const auto found = at(all).nth(i);
                    Conv<K>::push(L, found->first);
                    Conv<V>::push(L, found->second);
                },
                .find = [](lua_State* L, void* all, int key) {
                    if (!Conv<K>::fits(L, key)) return false;
                    const auto found = at(all).find(Conv<K>::get(L, key));
                    if (found == at(all).end()) return false;
                    Conv<V>::push(L, found->second);
                    return true;
                },
                .set = [](lua_State* L, void* all, int key, int value) {
                    at(all)[Conv<K>::get(L, key)] = Conv<V>::get(L, value);
                },
                .remove = [](lua_State* L, void* all, int key) {
                    return Conv<K>::fits(L, key) && at(all).erase(Conv<K>::get(L, key)) > 0;
                },
                .contains = [](lua_State* L, void* all, int key) {
                    return Conv<K>::fits(L, key) && at(all).count(Conv<K>::get(L, key)) > 0;
                },
                .clear = [](void* all) { at(all).clear(); },
            };
            knowCollection(made);
            return made;
        }();
        return known;
    }
    static bool fits(lua_State* L, int i) { return lua_istable(L, i) || toCollection(L, i, typeid(Map)) != nullptr; }
    static Map get(lua_State* L, int i) {
        if (const void* all = toCollection(L, i, typeid(Map))) return *static_cast<const Map*>(all);
        if (!lua_istable(L, i)) refuse(L, i, "map");
        Map made;
        i = lua_absindex(L, i);
        for (lua_pushnil(L); lua_next(L, i); lua_pop(L, 1)) made[Conv<K>::get(L, -2)] = Conv<V>::get(L, -1);
        return made;
    }
    static void push(lua_State* L, Map v) {
        const auto shared = std::make_shared<Map>(std::move(v));
        pushCollection(L, collection(), shared.get(), shared);
    }
    static void pushField(lua_State* L, Map& field, int owner) { pushCollection(L, collection(), &field, {}, owner); }
};

/// Shared lists and maps: an absent one is nil.
template <class T>
    requires requires { Conv<T>::collection(); }
struct Conv<std::shared_ptr<T>> {
    static bool fits(lua_State* L, int i) { return lua_isnoneornil(L, i) || Conv<T>::fits(L, i); }
    static std::shared_ptr<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return nullptr;
        std::shared_ptr<void> keep;
        if (toCollection(L, i, typeid(T), &keep) && keep) return std::static_pointer_cast<T>(keep);
        return std::make_shared<T>(Conv<T>::get(L, i));
    }
    static void push(lua_State* L, const std::shared_ptr<T>& v) {
        if (v)
            pushCollection(L, Conv<T>::collection(), v.get(), v);
        else
            lua_pushnil(L);
    }
};

// ------------------------------------------------------------------ rows

/// One conversion for one type of field.
struct FieldType {
    void (*push)(lua_State* L, void* field, int owner);
    void (*read)(lua_State* L, int i, void* field);
};
template <class T>
constexpr FieldType fieldType{[](lua_State* L, void* field, [[maybe_unused]] int owner) {
                                  if constexpr (requires(T& t) { Conv<T>::pushField(L, t, owner); })
                                      Conv<T>::pushField(L, *static_cast<T*>(field), owner);
                                  else
                                      Conv<T>::push(L, *static_cast<const T*>(field));
                              },
                              [](lua_State* L, int i, void* field) { *static_cast<T*>(field) = Conv<T>::get(L, i); }};

template <class R>
int pushResult(lua_State* L, R&& result) {
    using T = std::decay_t<R>;
    if constexpr (std::derived_from<T, Object>)
        Conv<T*>::push(L, &result);
    else
        Conv<T>::push(L, std::forward<R>(result));
    return 1;
}
template <class A>
struct ArgumentConv : Conv<std::decay_t<A>> {};
template <class A>
    requires(std::is_lvalue_reference_v<A> && std::derived_from<std::decay_t<A>, Object>)
struct ArgumentConv<A> {
    using T = std::remove_reference_t<A>;
    static bool fits(lua_State* L, int i) { return fitsObject(L, i, classOf<std::remove_const_t<T>>()); }
    static T& get(lua_State* L, int i) { return static_cast<T&>(readObject(L, i, classOf<std::remove_const_t<T>>())); }
};

template <class Get, class Set = std::nullptr_t>
struct Property {
    Get get;
    Set set;
};
template <class Get, class Set = std::nullptr_t>
constexpr Property<Get, Set> getter(Get get, Set set = nullptr) {
    return {get, set};
}

/// A free function that scripts call as a method: its first argument is the object.
template <class F>
struct Extension {
    F function;
};
template <class F>
constexpr auto method(F function) {
    return Extension<decltype(+function)>{+function};
}

/// Picks one overload by its arguments.
template <class... A>
struct ArgsOf {
    template <class R, class C>
    constexpr auto operator()(R (C::*f)(A...)) const { return f; }
    template <class R, class C>
    constexpr auto operator()(R (C::*f)(A...) const) const { return f; }
    template <class R>
    constexpr auto operator()(R (*f)(A...)) const { return f; }
};
template <class... A>
inline constexpr ArgsOf<A...> args{};

/// A constructor that scripts can call under the row name "new".
template <class T, class... A>
std::shared_ptr<T> make(A... arguments) {
    return std::make_shared<T>(std::move(arguments)...);
}

template <class F>
constexpr bool takesObject = false;
template <class R, class T>
constexpr bool takesObject<R (*)(T&)> = std::derived_from<T, Object>;

struct Member;
Member* keepSetter(Member setter);

/// One row: a name and what stands behind it.
struct Member {
    enum Kind : uint8_t { Field, StaticField, Method, StaticMethod, Getter, StaticGetter };
    using Call = int (*)(lua_State* L, const Member& member);
    using Fits = bool (*)(lua_State* L, const Member& member);

    const char* name;
    Kind kind;
    const Class* owner = nullptr;
    const FieldType* type = nullptr;
    ptrdiff_t offset = 0;    ///< of a field within its object
    void* place = nullptr;   ///< of a static field
    Call call = nullptr;
    Fits fits = nullptr;
    Member* setter = nullptr;  ///< of a property that can be written
    alignas(void*) unsigned char function[16]{};

    /// A field whose place and type are only known at run time.
    Member(const char* n, const FieldType& fieldType, ptrdiff_t fieldOffset)
        : name(n), kind(Field), type(&fieldType), offset(fieldOffset) {}
    template <class C, class T>
        requires(!std::is_function_v<T>)
    Member(const char* n, T C::*field) : name(n), kind(Field), type(&fieldType<T>) {
        C* c = reinterpret_cast<C*>(4096);
        offset = reinterpret_cast<char*>(&(c->*field)) - reinterpret_cast<char*>(static_cast<Object*>(c));
    }
    template <class T>
        requires(!std::is_function_v<T>)
    Member(const char* n, T* field) : name(n), kind(StaticField), type(&fieldType<T>), place(field) {}
    template <class C, class R, class... A>
    Member(const char* n, R (C::*f)(A...)) : name(n), kind(Method) { setMethod<C, R, A...>(f); }
    template <class C, class R, class... A>
    Member(const char* n, R (C::*f)(A...) const) : name(n), kind(Method) {
        setMethod<C, R, A...>(reinterpret_cast<R (C::*)(A...)>(f));
    }
    template <class R, class... A>
    Member(const char* n, R (*f)(A...)) : name(n), kind(StaticMethod) {
        std::memcpy(function, &f, sizeof f);
        call = &callStatic<R, A...>;
        fits = &fitsArguments<1, A...>;
    }
    template <class F>
    Member(const char* n, Extension<F> extension) : Member(n, extension.function) {
        kind = Method;
    }
    /// A getter is a method without arguments, or a function of the object; without an object it is static.
    template <class Get, class Set>
    Member(const char* n, Property<Get, Set> property) : Member(n, property.get) {
        kind = kind == Method || takesObject<Get> ? Getter : StaticGetter;
        if constexpr (!std::is_null_pointer_v<Set>) setter = keepSetter(Member(n, property.set));
    }

   private:
    template <class C, class R, class... A>
    void setMethod(R (C::*f)(A...)) {
        static_assert(sizeof f <= sizeof function);
        std::memcpy(function, &f, sizeof f);
        call = &callMethod<C, R, A...>;
        fits = &fitsArguments<2, A...>;
    }
    template <int First, class... A>
    static bool fitsArguments([[maybe_unused]] lua_State* L, const Member&) {
        return [&]<size_t... I>(std::index_sequence<I...>) {
            return lua_gettop(L) == First - 1 + int(sizeof...(A)) && (ArgumentConv<A>::fits(L, int(I) + First) && ...);
        }(std::index_sequence_for<A...>{});
    }
    template <class C, class R, class... A>
    static int callMethod(lua_State* L, const Member& member) {
        R (C::*f)(A...);
        std::memcpy(&f, member.function, sizeof f);
        C& self = static_cast<C&>(readObject(L, 1, *member.owner));
        return [&]<size_t... I>(std::index_sequence<I...>) {
            if constexpr (std::is_void_v<R>) {
                (self.*f)(ArgumentConv<A>::get(L, int(I) + 2)...);
                return 0;
            } else {
                return pushResult(L, (self.*f)(ArgumentConv<A>::get(L, int(I) + 2)...));
            }
        }(std::index_sequence_for<A...>{});
    }
    template <class R, class... A>
    static int callStatic(lua_State* L, const Member& member) {
        R (*f)(A...);
        std::memcpy(&f, member.function, sizeof f);
        return [&]<size_t... I>(std::index_sequence<I...>) {
            if constexpr (std::is_void_v<R>) {
                f(ArgumentConv<A>::get(L, int(I) + 1)...);
                return 0;
            } else {
                return pushResult(L, f(ArgumentConv<A>::get(L, int(I) + 1)...));
            }
        }(std::index_sequence_for<A...>{});
    }
};

void defineClass(Class& type);

template <class T, class Base = Object>
struct Define {
    Define(const char* name, std::vector<Member> rows) {
        Class& type = classOf<T>();
        type.name = name;
        type.type = typeid(T);
        if constexpr (!std::is_same_v<T, Object>) type.base = &classOf<Base>();
        type.members = std::move(rows);
        if constexpr (std::derived_from<T, Component> && std::is_default_constructible_v<T>) {
            type.addTo = [](SceneObject& object, bool held) -> Component& {
                if (!held) return object.add<T>();
                auto* made = new T;
                object.attachHeld(made, stepsOf<T>());
                return *made;
            };
        } else if constexpr (std::is_default_constructible_v<T>) {
            type.make = [] () -> std::unique_ptr<Object> { return std::make_unique<T>(); };
        }
        defineClass(type);
    }
};

void defineEnum(EnumType& type);

/// Gives an enumeration its name and members: DefineEnum<GameEvent> events("GameEvent", {{"ONMsg", 0}, ...}).
template <class E>
struct DefineEnum {
    DefineEnum(const char* name, std::vector<std::pair<const char*, int64_t>> members) {
        EnumType& type = enumTypeOf<E>();
        type.name = name;
        type.members = std::move(members);
        defineEnum(type);
    }
};
