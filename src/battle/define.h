#pragma once
#include "battle/transient.h"
#include "platform/class_table.h"

/// A field that holds a thing of the scene. Another one in its place sends it back.
template <class T>
struct Conv<Held<T>> : Conv<T*> {
    static void push(lua_State* L, const Held<T>& thing) { Conv<T*>::push(L, thing.get()); }
};

/// The table of a class whose objects only the battle makes. Scripts reach those that are there: one of their own would have
/// neither unit nor row.
template <class T, class Parent = Object>
struct DefineOfBattle : Define<T, Parent> {
    DefineOfBattle(const char* name, std::vector<Member> rows) : Define<T, Parent>(name, std::move(rows)) { classOf<T>().make = nullptr; }
};

/// Makes a kind known, once and for all: its number in the tables, its name for scripts, and what they reach of it.
///     Kind<Bullet_BoxRay> boxRay(EBulletType::BoxRay, "Bullet_BoxRay", {FIELDS(Bullet_BoxRay, mLength, mDelay)});
/// One that grew out of another kind names that as its parent and has the rows of both.
template <class T, class Parent = typename T::Family>
struct Kind : DefineOfBattle<T, Parent> {
    using Number = typename T::Number;
    Kind(Number number, const char* name, std::vector<Member> rows = {}) : Kind({number}, name, std::move(rows)) {}
    Kind(std::initializer_list<Number> numbers, const char* name, std::vector<Member> rows = {})
        : DefineOfBattle<T, Parent>(name, std::move(rows)) {
        for (const Number number : numbers) Kinds<typename T::Family>::template add<T>(number, name);
    }
};

/// A row that reaches through a member: scripts know what is in it as the whole's own.
///     through<&UnitMgr::mWaves, &Waves::mKillCount>("mKillCount")
template <auto Part, auto Own, class Whole, class P, class R, class... A>
Member through(const char* name, P Whole::*, R (P::*)(A...)) {
    return {name, method([](Whole& self, A... arguments) -> R { return (self.*Part.*Own)(static_cast<A&&>(arguments)...); })};
}
template <auto Part, auto Own, class Whole, class P, class R, class... A>
Member through(const char* name, P Whole::*, R (P::*)(A...) const) {
    return {name, method([](Whole& self, A... arguments) -> R { return (self.*Part.*Own)(static_cast<A&&>(arguments)...); })};
}
template <auto Part, auto Own, class Whole, class P, class T>
    requires(!std::is_function_v<T>)
Member through(const char* name, P Whole::*, T P::*) {
    Whole* const whole = reinterpret_cast<Whole*>(4096);
    return {name, fieldType<T>, reinterpret_cast<char*>(&(whole->*Part.*Own)) - reinterpret_cast<char*>(static_cast<Object*>(whole))};
}
template <auto Part, auto Own>
Member through(const char* name) {
    return through<Part, Own>(name, Part, Own);
}
