#include "platform/ui/fill.h"

#include "platform/class.h"
#include "platform/ui/controller.h"
#include "platform/ui/group.h"
#include "platform/scripts/lua_internal.h"

namespace ui {
namespace {
/// Returns the name of the field that a single value sets.
const char* mainField(lua_State* L, const Class& type) {
    if (lua_isboolean(L, -1)) return "visible";
    for (const char* name : {"url", "value", "numItems", "text"})
        if (type.find(name)) return name;
    throw FormatError(type.name + " needs a table of fields");
}

// The functions below read the value from the top of the Lua stack and leave it there.

void set(lua_State* L, Element& element, const Class& type, const Member& member, Undo* undo) {
    if (undo) {
        pushField(L, member, type, element);
        undo->push_back([target = Ref<Element>(&element), &type, &member, before = referenceTo(L, -1)] {
            if (!target) return;
            withValueOnStack(before, [&](lua_State* state) { writeField(state, -1, member, type, *target); });
        });
        lua_pop(L, 1);
    }
    writeField(L, -1, member, type, element);
}

void fillFrom(lua_State* L, Element& element, Undo* undo);

void setNamed(lua_State* L, Element& element, const Class& type, const std::string& name, Undo* undo) {
    const auto* group = dynamic_cast<const Group*>(&element);
    Element* child = group ? group->child(name) : nullptr;
    if (child && lua_istable(L, -1)) return fillFrom(L, *child, undo);  // before a field with the child's name
    if (const Member* member = type.find(name); member && isField(*member)) return set(L, element, type, *member, undo);
    if (group) {
        if (Controller* controller = group->controller(name)) {
            if (undo)
                undo->push_back([target = Ref<Controller>(controller), before = controller->selected()] {
                    if (target) target->select(before);
                });
            if (lua_type(L, -1) == LUA_TSTRING) return controller->selectPage(lua_tostring(L, -1));
            return controller->select(lua_isboolean(L, -1) ? lua_toboolean(L, -1) : Converter<int>::get(L, -1));
        }
        if (child) return fillFrom(L, *child, undo);
    }
    throw FormatError(type.name + " has neither a field, a controller nor a child \"" + name + "\"");
}

/// Sets all entries, in any order, then throws the first error.
void fillFrom(lua_State* L, Element& element, Undo* undo) {
    const Class& type = *dynamicClassOf(element);
    if (!lua_istable(L, -1)) return setNamed(L, element, type, mainField(L, type), undo);
    luaL_checkstack(L, 8, "nested too deeply");
    std::string firstError;
    const int table = lua_absindex(L, -1);
    const auto setAll = [&] {
        for (lua_pushnil(L); lua_next(L, table); lua_pop(L, 1)) {
            try {
                if (lua_type(L, -2) != LUA_TSTRING) throw FormatError(type.name + " needs names as keys");
                setNamed(L, element, type, lua_tostring(L, -2), undo);
            } catch (const std::exception& error) {
                if (firstError.empty()) firstError = error.what();
                lua_settop(L, table + 2);
            }
        }
    };
    if (auto* group = dynamic_cast<Group*>(&element))
        group->arrangeAfter(setAll);
    else
        setAll();
    if (!firstError.empty()) throw FormatError(firstError);
}
}  // namespace

void fill(Element& element, const Value& values, Undo* undo) {
    if (values.isNull()) return;
    withValueOnStack(values, [&](lua_State* L) { fillFrom(L, element, undo); });
}
}  // namespace ui
