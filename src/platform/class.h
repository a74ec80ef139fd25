#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "platform/value.h"

class Component;
class SceneObject;
struct Member;

/// What scripts and templates know of a C++ class. The rows stand in the class's own .cpp, see class_table.h.
struct Class {
    std::string name;  ///< as scripts write it: "Lua.LuaUtil"
    std::type_index type = typeid(void);
    const Class* base = nullptr;
    std::vector<Member> members;
    std::unique_ptr<Object> (*make)() = nullptr;                   ///< null where templates cannot make one
    Component& (*addComponent)(SceneObject& object, bool held) = nullptr;  ///< components only

    bool is(const Class& other) const {
        for (const Class* at = this; at; at = at->base)
            if (at == &other) return true;
        return false;
    }
    const Member* find(std::string_view member) const;  ///< in the bases too; null without one
};

/// The class of this name; null without one.
const Class* findClass(std::string_view name);
/// The class of an object's own type, null where it has no table.
const Class* dynamicClassOf(const Object& object);
/// The object's first component of this class or one that derives from it; null without one.
Component* findComponent(const SceneObject& object, const Class& type);
/// For log lines: the name scripts use, else the C++ one.
std::string className(const Object& object);

/// Turns fields from JSON into a form that is quick to set; refuses names that the class does not have.
ScriptValue prepareFields(const Class& type, const Value& fields);
void applyFields(const ScriptValue& fields, const Class& type, Object& object);
