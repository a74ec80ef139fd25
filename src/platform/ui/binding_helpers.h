#pragma once
#include "platform/class_binding.h"
#include "platform/ui/event.h"

// Rows that the class tables of the user interface share.
namespace ui {

/// An event of a dispatcher.
#define UI_EVENT(name) \
    { #name, property(+[](Dispatcher& of) -> Listener& { return of.on(#name); }) }

template <class Field>
struct FieldParts;
template <class Owner, class Value>
struct FieldParts<Value Owner::*> {
    using O = Owner;
    using V = Value;
};

/// A field whose changes call a function of its owner.
template <auto Field, auto Changed, class Parts = FieldParts<decltype(Field)>>
auto watched() {
    return property(+[](typename Parts::O& owner) { return owner.*Field; },
                  +[](typename Parts::O& owner, typename Parts::V value) {
                      owner.*Field = std::move(value);
                      (owner.*Changed)();
                  });
}

/// What a script shows as text may be a number too.
#define UI_TEXT(name, get, set) \
    { #name, property(get, +[](Element& of, const ::Value& value) { (of.*set)(toText(value)); }) }
}  // namespace ui
