#pragma once
#include "platform/class_binding.h"
#include "platform/ui/event.h"

// Helpers for the class bindings of UI elements.
namespace ui {

/// Binds an event of a dispatcher: scripts read its handler list, as in `button.onClick:Add(f)`.
#define UI_EVENT(name) \
    { #name, property(+[](Dispatcher& of) -> HandlerList& { return of.on(#name); }) }

/// The class and the type of a pointer to a member.
template <class Field>
struct FieldParts;
template <class Owner, class Value>
struct FieldParts<Value Owner::*> {
    using O = Owner;
    using V = Value;
};

/// Binds a field and calls the member function `Changed` after each assignment.
template <auto Field, auto Changed, class Parts = FieldParts<decltype(Field)>>
auto watched() {
    return property(+[](typename Parts::O& owner) { return owner.*Field; },
                    +[](typename Parts::O& owner, typename Parts::V value) {
                        replaceValue(owner.*Field, std::move(value));
                        (owner.*Changed)();
                    });
}

/// Binds a text property. Scripts may also assign a number.
#define UI_TEXT(name, get, set) \
    { #name, property(get, +[](Element& of, const ::Value& value) { (of.*set)(toText(value)); }) }
}  // namespace ui
