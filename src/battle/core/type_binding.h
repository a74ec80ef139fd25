#pragma once
#include "battle/core/battle_object.h"
#include "platform/class_binding.h"

/// A field that holds a thing of the scene. Another one in its place sends it back.
template <class T>
struct Conv<OwningPooledRef<T>> : Conv<T*> {
    static void push(lua_State* L, const OwningPooledRef<T>& thing) { Conv<T*>::push(L, thing.get()); }
};

/// The table of a class whose objects only the battle makes. Scripts reach those that are there: one of their own would have
/// neither unit nor row.
template <class T, class Parent = Object>
struct BattleClassBinding : ClassBinding<T, Parent> {
    BattleClassBinding(const char* name, std::vector<Member> rows) : ClassBinding<T, Parent>(name, std::move(rows)) { classOf<T>().make = nullptr; }
};

/// Makes a kind known, once and for all: its number in the tables, its name for scripts, and what they reach of it.
///     Kind<Bullet_BoxRay> boxRay(EBulletType::BoxRay, "Bullet_BoxRay", {FIELDS(Bullet_BoxRay, mLength, mDelay)});
/// One that grew out of another kind names that as its parent and has the rows of both.
template <class T, class Parent = typename T::Family>
struct TypeBinding : BattleClassBinding<T, Parent> {
    using Number = typename T::Number;
    TypeBinding(Number number, const char* name, std::vector<Member> rows = {}) : TypeBinding({number}, name, std::move(rows)) {}
    TypeBinding(std::initializer_list<Number> numbers, const char* name, std::vector<Member> rows = {})
        : BattleClassBinding<T, Parent>(name, std::move(rows)) {
        for (const Number number : numbers) TypeRegistry<typename T::Family>::template add<T>(number, name);
    }
};

/// A row that reaches through a member: scripts know what is in it as the whole's own.
///     through<&UnitMgr::mWaves, &Waves::mKillCount>("mKillCount")
template <auto Part, auto Own, class Whole, class P, class R, class... A>
Member forwardMember(const char* name, P Whole::*, R (P::*)(A...)) {
    return {name, method([](Whole& self, A... arguments) -> R { return (self.*Part.*Own)(static_cast<A&&>(arguments)...); })};
}
template <auto Part, auto Own, class Whole, class P, class R, class... A>
Member forwardMember(const char* name, P Whole::*, R (P::*)(A...) const) {
    return {name, method([](Whole& self, A... arguments) -> R { return (self.*Part.*Own)(static_cast<A&&>(arguments)...); })};
}
template <auto Part, auto Own, class Whole, class P, class T>
    requires(!std::is_function_v<T>)
Member forwardMember(const char* name, P Whole::*, T P::*) {
    Whole* const whole = reinterpret_cast<Whole*>(4096);
    return {name, fieldType<T>, reinterpret_cast<char*>(&(whole->*Part.*Own)) - reinterpret_cast<char*>(static_cast<Object*>(whole))};
}
template <auto Part, auto Own>
Member forwardMember(const char* name) {
    return forwardMember<Part, Own>(name, Part, Own);
}
