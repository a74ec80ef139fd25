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

/// The description of a C++ class for scripts, templates and UI packages. A `ClassBinding` at the end of the class's .cpp
/// file fills it, see class_binding.h.
struct Class {
    Class();  // defined where `Member` is complete
    ~Class();
    std::string name;  ///< the name in scripts: "Lua.LuaUtil"
    std::type_index type = typeid(void);
    const Class* base = nullptr;
    std::vector<Member> members;
    std::unique_ptr<Object> (*make)() = nullptr;  ///< null for components, singletons and classes without a default constructor
    /// Null for all but components. With `deferAwake`, the first hooks wait for `SceneObject::runAwake`.
    Component& (*addComponent)(SceneObject& object, bool deferAwake) = nullptr;

    bool is(const Class& other) const {
        for (const Class* at = this; at; at = at->base)
            if (at == &other) return true;
        return false;
    }
    const Member* find(std::string_view member) const;  ///< searches the bases too; null if there is no such member
};

/// Returns the class with this script name, or null.
const Class* findClass(std::string_view name);
/// Returns the class of the object's dynamic type, or null if that type has no binding.
const Class* dynamicClassOf(const Object& object);
/// Returns the object's first component of this class or a derived one, or null.
Component* findComponent(const SceneObject& object, const Class& type);
/// Returns the script name of the object's class, or its C++ name if it has no binding. For log lines.
std::string className(const Object& object);

/// Converts fields from JSON to a form that is quick to set. Throws a FormatError if the class lacks one of them.
ScriptValue prepareFields(const Class& type, const Value& fields);
/// Sets the prepared fields on `object`, in no particular order. Throws a FormatError at the first invalid value. `roots` are the
/// objects of a template without parent; with them, strings in the fields can refer to objects and assets.
void applyFields(const ScriptValue& fields, const Class& type, Object& object, const std::vector<SceneObject*>* roots = nullptr);
