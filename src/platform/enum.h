#pragma once
#include <cstdint>

// An enumeration that scripts know, too, from one list of its members:
//
//     #define EUnitType_MEMBERS(X) X(Hero, 1) X(Monster, 2)
//     ENUM(EUnitType);             // in a header
//     static DEFINE_ENUM(EUnitType);  // in a .cpp, with class_table.h

#define ENUM(E) enum class E : int32_t { E##_MEMBERS(ENUM_MEMBER) }
#define ENUM_MEMBER(name, value) name = value,
#define DEFINE_ENUM(E) EnumBinding<E> namesOf##E(#E, {E##_MEMBERS(ENUM_NAME)})
#define ENUM_NAME(name, value) {#name, value},
