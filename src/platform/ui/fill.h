#pragma once
#include <functional>
#include <vector>

#include "platform/value.h"

namespace ui {
class Element;

/// What puts fields back to what they were, the last one first.
using Undo = std::vector<std::function<void()>>;

/// Shows values on an element. A table names fields of the element, controllers (with a page, its number, or true
/// and false for the second and the first) and children, for which it holds a table again or the one value that the child
/// is there for: its text, picture or number, or true and false for seen and hidden. A single value is such a one for the element itself. Throws a FormatError that
/// names what is unknown, after everything else was set.
void fill(Element& element, const Value& values, Undo* undo = nullptr);
}  // namespace ui
