#pragma once
#include "platform/class_table.h"

/// The table of a class whose objects only the battle makes. Scripts reach those that are there: one of their own would have
/// neither unit nor row.
template <class T, class Base = Object>
struct DefineOfBattle : Define<T, Base> {
    DefineOfBattle(const char* name, std::vector<Member> rows) : Define<T, Base>(name, std::move(rows)) { classOf<T>().make = nullptr; }
};
