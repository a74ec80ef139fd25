#pragma once
#include <cstdint>

// Declares an enumeration and its names for scripts from one list of members:
//
//     #define EUnitType_MEMBERS(X) X(Hero, 1) X(Monster, 2)
//     ENUM(EUnitType);                // in a header
//     static BIND_ENUM(EUnitType);  // in a .cpp file that includes class_binding.h

#define ENUM(E) enum class E : int32_t { E##_MEMBERS(ENUM_MEMBER) }
#define ENUM_MEMBER(name, value) name = value,
#define BIND_ENUM(E) EnumBinding<E> namesOf##E(#E, {E##_MEMBERS(ENUM_NAME)})
#define ENUM_NAME(name, value) {#name, value},
