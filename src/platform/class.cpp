/*
 * Keeps the process-wide registry of the classes and enumerations that scripts know. Each
 * `registerBinding` reserves a name and adds a description, which can then be found by script name
 * or by an object's C++ type. The registry holds pointers and string views, not copies, so a
 * registered description must keep its address and its name.
 */
#include "platform/class.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <unordered_map>
#include <unordered_set>

#include "platform/class_binding.h"
#include "platform/class_registry.h"

namespace {
// Filled during static initialisation, in any order.
struct Registry {
    std::vector<const Class*> classes;
    std::vector<const EnumType*> enums;
    std::unordered_map<std::type_index, const Class*> byType;
    std::unordered_map<std::string_view, const Class*> byName;
    std::unordered_set<std::string_view> names;  // of classes and enumerations, which are global variables of scripts
};
// Built at the first call, so bindings in other files can register before the globals of this one
// are initialised.
Registry& registry() {
    static Registry instance;
    return instance;
}

void reserveName(std::string_view name) {
    if (registry().names.insert(name).second) return;
    std::fprintf(stderr, "two classes or enumerations are registered under the name %s\n", std::string(name).c_str());
    // Ends the process without running destructors or exit handlers, since other globals may not
    // be initialised yet.
    std::_Exit(1);
}
}  // namespace

const std::vector<const Class*>& allClasses() { return registry().classes; }
const std::vector<const EnumType*>& allEnums() { return registry().enums; }

Member* storeSetter(Member setter) {
    // Never freed, so the returned pointers stay valid even while static objects are destroyed.
    static auto& setters = *new std::deque<Member>;  // a deque never moves its items
    return &setters.emplace_back(setter);
}

void registerBinding(Class& type) {
    for (Member& member : type.members) {
        member.owner = &type;
        if (member.setter) member.setter->owner = &type;
    }
    // Scripts must not create a second instance of a singleton: they could free it while others use it.
    if (std::ranges::any_of(type.members, [](const Member& member) { return std::string_view(member.name) == "GetInstance"; }))
        type.make = nullptr;
    reserveName(type.name);
    registry().byName[type.name] = &type;
    registry().classes.push_back(&type);
    registry().byType[type.type] = &type;
}
void registerBinding(EnumType& type) {
    reserveName(type.name);
    registry().enums.push_back(&type);
}

Class::Class() = default;
Class::~Class() = default;

// Starts at the class itself, so its own member hides one of the same name in a base.
const Member* Class::find(std::string_view member) const {
    for (const Class* at = this; at; at = at->base)
        for (const Member& row : at->members)
            if (row.name == member) return &row;
    return nullptr;
}

const Class* findClass(std::string_view name) {
    const auto found = registry().byName.find(name);
    return found == registry().byName.end() ? nullptr : found->second;
}

// Only the exact type counts: an object of an unregistered class gives null even if its base is
// registered.
const Class* dynamicClassOf(const Object& object) {
    const auto found = registry().byType.find(typeid(object));
    return found == registry().byType.end() ? nullptr : found->second;
}

std::string className(const Object& object) {
    if (const Class* type = dynamicClassOf(object)) return type->name;
    int status = 0;
    // `__cxa_demangle` allocates with malloc, hence `free`. If it fails, the mangled name is
    // returned.
    const std::unique_ptr<char, decltype(&std::free)> name(
        abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, &status), &std::free);
    return status == 0 ? name.get() : typeid(object).name();
}
