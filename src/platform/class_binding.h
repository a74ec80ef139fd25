#pragma once
#include <cstring>
#include <tuple>
#include <utility>

#include "platform/scripts/collection.h"

// Binds C++ classes to scripts, templates and UI packages. A binding is the last thing in the class's .cpp file:
//
//     static ClassBinding<AudioBack, AudioBase> audioBack("AudioBack", {
//         {"mPlayCurve",  &AudioBack::mPlayCurve},                 // fields, methods and static members look alike
//         FIELDS(AudioBack, mTime, mVolume),                       // several fields under their own names
//         {"GetInstance", property(&AudioBack::GetInstance)},      // read-only; a second function makes it writable
//         {"Play",        overload<int>(&AudioBack::Play)},        // one row per overload, the first that fits is called
//         {"Play",        overload<float>(&AudioBack::Play)},
//         {"new",         &constructor<AudioBack, int>},           // AudioBack(5) in a script
//         {"Halt",        method([](AudioBack& self) { ... })},    // a function that scripts call as a method
//     });
//
// A function returns its out parameters after its result. `void HandleHited(int& hurt, ...)` in a script:
//     local left = unit:HandleHited(100, 0, 1, 1)
//
// The precompiled header includes this file, so a change to it compiles the whole program again.

/// Pushes a field to the Lua stack, and writes a value from there to the field. `owner` is the stack index of the field's
/// object, or 0.
struct FieldType {
    void (*push)(lua_State* L, void* field, int owner);
    void (*write)(lua_State* L, int i, void* field);
};
template <class T>
constexpr FieldType fieldType{[](lua_State* L, void* field, [[maybe_unused]] int owner) {
                                  if constexpr (requires(T& t) { Converter<T>::pushField(L, t, owner); })
                                      Converter<T>::pushField(L, *static_cast<T*>(field), owner);
                                  else
                                      Converter<T>::push(L, *static_cast<const T*>(field));
                              },
                              [](lua_State* L, int i, void* field) {
                                  replaceValue(*static_cast<T*>(field), Converter<T>::get(L, i));
                              }};

template <class R>
int pushResult(lua_State* L, R&& result) {
    using T = std::decay_t<R>;
    if constexpr (std::derived_from<T, Object>) {
        static_assert(std::is_lvalue_reference_v<R>, "a script would keep an object that is gone at once");
        Converter<T*>::push(L, &result);
    } else {
        Converter<T>::push(L, std::forward<R>(result));
    }
    return 1;
}
/// Pushes two results: `local reader, length = ...`.
template <class A, class B>
int pushResult(lua_State* L, std::pair<A, B> result) {
    return pushResult(L, std::move(result.first)) + pushResult(L, std::move(result.second));
}
/// Converts a script's argument to a parameter of type A. Objects are passed by reference, everything else is copied.
template <class A>
struct ArgumentConverter : Converter<std::decay_t<A>> {};
template <class A>
    requires(std::is_lvalue_reference_v<A> && std::derived_from<std::decay_t<A>, Object>)
struct ArgumentConverter<A> {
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
constexpr Property<Get, Set> property(Get get, Set set = nullptr) {
    return {get, set};
}

/// A free function that scripts call as a method. Its first parameter is the object.
template <class F>
struct Extension {
    F function;
};
template <class F>
constexpr auto method(F function) {
    return Extension<decltype(+function)>{+function};
}

/// Selects one of several overloads by its parameter types.
template <class... A>
struct Overload {
    template <class R, class C>
    constexpr auto operator()(R (C::*f)(A...)) const { return f; }
    template <class R, class C>
    constexpr auto operator()(R (C::*f)(A...) const) const { return f; }
    template <class R>
    constexpr auto operator()(R (*f)(A...)) const { return f; }
};
template <class... A>
inline constexpr Overload<A...> overload{};

/// Creates an object for scripts; bound under the name "new".
template <class T, class... A>
std::shared_ptr<T> constructor(A... arguments) {
    return makeRecord<T>(std::move(arguments)...);
}

template <class F>
constexpr bool takesObject = false;
template <class R, class T>
constexpr bool takesObject<R (*)(T&)> = std::derived_from<T, Object>;

/// Copies a property's setter to an address that never changes.
Member* storeSetter(Member setter);

/// One member of a class binding: its name in scripts, and the C++ field or function.
struct Member {
    enum Kind : uint8_t { Field, StaticField, Method, StaticMethod, Getter, StaticGetter };
    using Call = int (*)(lua_State* L, const Member& member);
    using Fits = bool (*)(lua_State* L, const Member& member);

    const char* name;
    Kind kind;
    uint8_t argumentCount = 0;  ///< values on the stack, including the object of a method
    const Class* owner = nullptr;
    const FieldType* type = nullptr;
    ptrdiff_t offset = 0;      ///< of a field, in bytes from its `Object`
    void* pointer = nullptr;   ///< to a static field
    Call call = nullptr;
    Fits fits = nullptr;
    Member* setter = nullptr;  ///< null for a read-only property
    alignas(void*) unsigned char function[16]{};  ///< the pointer to the function or member function

    /// Binds a field whose offset and type are known only at run time.
    Member(const char* n, const FieldType& fieldType, ptrdiff_t fieldOffset)
        : name(n), kind(Field), type(&fieldType), offset(fieldOffset) {}
    template <class C, class T>
        requires(!std::is_function_v<T>)
    Member(const char* n, T C::*field) : name(n), kind(Field), type(&fieldType<T>) {
        // Only computes addresses. Null would not work: it stays null when it is cast to a base.
        C* c = reinterpret_cast<C*>(4096);
        offset = reinterpret_cast<char*>(&(c->*field)) - reinterpret_cast<char*>(static_cast<Object*>(c));
    }
    template <class T>
        requires(!std::is_function_v<T>)
    Member(const char* n, T* field) : name(n), kind(StaticField), type(&fieldType<T>), pointer(field) {}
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
        argumentCount = sizeof...(A);
    }
    template <class F>
    Member(const char* n, Extension<F> extension) : Member(n, extension.function) {
        kind = Method;
    }
    /// Binds a property, which is static unless its getter is a method or takes the object as its parameter.
    template <class Get, class Set>
    Member(const char* n, Property<Get, Set> property) : Member(n, property.get) {
        kind = kind == Method || takesObject<Get> ? Getter : StaticGetter;
        if constexpr (!std::is_null_pointer_v<Set>) setter = storeSetter(Member(n, property.set));
    }

   private:
    template <class C, class R, class... A>
    void setMethod(R (C::*f)(A...)) {
        static_assert(sizeof f <= sizeof function);
        std::memcpy(function, &f, sizeof f);
        call = &callMethod<C, R, A...>;
        fits = &fitsArguments<2, A...>;
        argumentCount = 1 + sizeof...(A);
    }
    template <int First, class... A>
    static bool fitsArguments(lua_State* L, const Member& member) {
        return [&]<size_t... I>(std::index_sequence<I...>) {
            return lua_gettop(L) == member.argumentCount && (ArgumentConverter<A>::fits(L, int(I) + First) && ...);
        }(std::index_sequence_for<A...>{});
    }
    template <class C, class R, class... A>
    static int callMethod(lua_State* L, const Member& member) {
        R (C::*f)(A...);
        std::memcpy(&f, member.function, sizeof f);
        C& self = static_cast<C&>(readObject(L, 1, *member.owner));
        return callWith<2, A...>(L, [&](A... arguments) -> R { return (self.*f)(static_cast<A&&>(arguments)...); });
    }
    template <class R, class... A>
    static int callStatic(lua_State* L, const Member& member) {
        R (*f)(A...);
        std::memcpy(&f, member.function, sizeof f);
        return callWith<1, A...>(L, f);
    }
    /// Calls `f` with the arguments from `First` on. Pushes its result, then its out parameters.
    template <int First, class... A, class F>
    static int callWith(lua_State* L, F f) {
        return [&]<size_t... I>(std::index_sequence<I...>) {
            std::tuple<decltype(ArgumentConverter<A>::get(L, 0))...> values{ArgumentConverter<A>::get(L, int(I) + First)...};
            int results = 0;
            if constexpr (std::is_void_v<std::invoke_result_t<F, A...>>)
                f(static_cast<A&&>(std::get<I>(values))...);
            else
                results = pushResult(L, f(static_cast<A&&>(std::get<I>(values))...));
            ((results += pushOutParameter<A>(L, std::get<I>(values))), ...);
            return results;
        }(std::index_sequence_for<A...>{});
    }
    template <class A, class T>
    static int pushOutParameter([[maybe_unused]] lua_State* L, [[maybe_unused]] T& value) {
        constexpr bool isObject = std::derived_from<std::decay_t<A>, Object>;
        if constexpr (!isObject && std::is_lvalue_reference_v<A> && !std::is_const_v<std::remove_reference_t<A>>)
            return pushResult(L, value);
        return 0;
    }
};

/// Adds a class to those that scripts and templates can use.
void registerBinding(Class& type);

/// Binds class T under `name`, in which dots mean nested tables. Create one static object per class; Base needs one, too.
template <class T, class Base = Object>
struct ClassBinding {
    ClassBinding(const char* name, std::vector<Member> rows) {
        Class& type = classOf<T>();
        type.name = name;
        type.type = typeid(T);
        if constexpr (!std::is_same_v<T, Object>) type.base = &classOf<Base>();
        type.members = std::move(rows);
        if constexpr (std::derived_from<T, Component> && std::is_default_constructible_v<T>) {
            type.addComponent = [](SceneObject& object, bool deferAwake) -> Component& {
                if (!deferAwake) return object.add<T>();
                auto* component = new T;
                object.attachDeferred(component, updatesOf<T>());
                return *component;
            };
        } else if constexpr (std::is_default_constructible_v<T>) {
            type.make = []() -> std::unique_ptr<Object> { return std::make_unique<T>(); };
        }
        registerBinding(type);
    }
};

/// Binds fields under their own names: FIELDS(Clock, mHour, mMinute) is {"mHour", &Clock::mHour}, {"mMinute", ...}.
/// Each scan of the list by the preprocessor expands one field; the macros below cause enough scans for 40 fields.
#define FIELDS(Class, ...) FIELDS_WALK(FIELDS_WALK(FIELDS_WALK(FIELDS_ROW(Class, __VA_ARGS__))))
#define FIELDS_ROW(Class, field, ...) {#field, &Class::field} __VA_OPT__(, FIELDS_NEXT FIELDS_HERE (Class, __VA_ARGS__))
#define FIELDS_NEXT() FIELDS_ROW
#define FIELDS_HERE ()
#define FIELDS_WALK(...) FIELDS_STEP(FIELDS_STEP(FIELDS_STEP(__VA_ARGS__)))
#define FIELDS_STEP(...) FIELDS_LAST(FIELDS_LAST(FIELDS_LAST(__VA_ARGS__)))
#define FIELDS_LAST(...) __VA_ARGS__

void registerBinding(EnumType& type);

/// Binds an enumeration: static EnumBinding<GameEvent> events("GameEvent", {{"ONMsg", 0}, ...}).
template <class E>
struct EnumBinding {
    EnumBinding(const char* name, std::vector<std::pair<const char*, int64_t>> members) {
        EnumType& type = enumTypeOf<E>();
        type.name = name;
        type.members = std::move(members);
        registerBinding(type);
    }
};
