#pragma once
#include <vector>

struct Class;
struct EnumType;

/// All classes and enumerations with a binding, in the order of registration. The script engine creates their tables.
const std::vector<const Class*>& allClasses();
const std::vector<const EnumType*>& allEnums();
