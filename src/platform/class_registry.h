#pragma once
#include <vector>

struct Class;
struct EnumType;

/// Every class and enumeration with a table, for the script engine that opens them.
const std::vector<const Class*>& allClasses();
const std::vector<const EnumType*>& allEnums();
