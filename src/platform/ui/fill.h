#pragma once
#include <functional>
#include <vector>

#include "platform/value.h"

namespace ui {
class Element;

/// Functions that restore earlier field values. Call them in reverse order.
using Undo = std::vector<std::function<void()>>;

/// Sets an element from a table. A key is one of these:
/// - a field of the element
/// - a controller; the value is a page's name or index, or a bool for page 1 or 0
/// - a child; the value is such a table, or a single value
///
/// A single value sets `url`, `value`, `numItems` or `text`, the first of these that the element has; a bool sets
/// `visible`. Throws a FormatError for an unknown key, after everything else was set. `undo` collects functions that
/// restore the earlier values.
void fill(Element& element, const Value& values, Undo* undo = nullptr);
}  // namespace ui
