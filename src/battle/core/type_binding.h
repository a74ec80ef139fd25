#pragma once
#include "battle/core/battle_object.h"
#include "platform/class_binding.h"

/// Lets scripts read an owned scene object and assign another one. The old one returns to its pool.
template <class T>
struct Converter<OwningPooledRef<T>> : Converter<T*> {
    static void push(lua_State* L, const OwningPooledRef<T>& ref) { Converter<T*>::push(L, ref.get()); }
};

/// Binds a class whose objects only the battle creates. Scripts can use existing objects but not create any, because those would
/// have neither a unit nor a table row.
template <class T, class Parent = Object>
struct BattleClassBinding : ClassBinding<T, Parent> {
    BattleClassBinding(const char* name, std::vector<Member> rows) : ClassBinding<T, Parent>(name, std::move(rows)) {
        classOf<T>().make = nullptr;
    }
};

/// Registers a class for its type in the tables and binds it to scripts:
///     TypeBinding<Bullet_BoxRay> boxRay(EBulletType::BoxRay, "Bullet_BoxRay", {FIELDS(Bullet_BoxRay, mLength, mDelay)});
/// A class derived from another bound class names that as `Parent` and inherits its members. `T::BaseType` is the common base
/// class, for example of all bullets, and `T::TypeEnum` the enumeration of their types.
template <class T, class Parent = typename T::BaseType>
struct TypeBinding : BattleClassBinding<T, Parent> {
    using TypeEnum = typename T::TypeEnum;
    TypeBinding(TypeEnum type, const char* name, std::vector<Member> rows = {}) : TypeBinding({type}, name, std::move(rows)) {}
    TypeBinding(std::initializer_list<TypeEnum> types, const char* name, std::vector<Member> rows = {})
        : BattleClassBinding<T, Parent>(name, std::move(rows)) {
        for (const TypeEnum type : types) TypeRegistry<typename T::BaseType>::template add<T>(type, name);
    }
};

/// Binds a list that scripts can only read. They get a copy, because the battle may be going through the list:
///     readOnlyList<&Skill_ShiMingHongZhu::mTargetPosLst>("mTargetPosLst")
template <auto List, class Owner, class T>
Member readOnlyList(const char* name, PooledVector<T> Owner::*) {
    return {name, property(+[](Owner& self) { return std::vector<T>((self.*List).begin(), (self.*List).end()); })};
}
template <auto List>
Member readOnlyList(const char* name) {
    return readOnlyList<List>(name, List);
}

/// Binds a member of a part as if it belonged to the whole object:
///     forwardMember<&UnitMgr::mSpawner, &MonsterSpawner::mKillCount>("mKillCount")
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
    Whole* const whole = reinterpret_cast<Whole*>(4096);  // no object: any address but null serves to compute the offset
    char* const field = reinterpret_cast<char*>(&(whole->*Part.*Own));
    return {name, fieldType<T>, field - reinterpret_cast<char*>(static_cast<Object*>(whole))};
}
template <auto Part, auto Own>
Member forwardMember(const char* name) {
    return forwardMember<Part, Own>(name, Part, Own);
}
