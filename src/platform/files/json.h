#pragma once
#include <initializer_list>
#include <string>
#include <string_view>

#include "platform/value.h"

/// Parses JSON. Integers become int64, other numbers double, and maps keep their order. `//` comments are allowed.
/// Throws a FormatError with `file` and the position for invalid text, or if it is nested deeper than 100 levels.
Value parseJson(std::string_view text, const std::string& file);
/// Writes null, bools, numbers, strings, lists and maps; throws for other values. `indent` -1 writes a single line.
std::string toJson(const Value& value, int indent = -1);

// Access to parsed JSON. A wrong type throws, except where noted; null counts as a missing value.

/// Returns a map's member, or null if there is none or `map` is no map.
const Value& memberOf(const Value& map, std::string_view name);
const Args& listOf(const Value& list);    ///< empty for null
const ValueMap& mapOf(const Value& map);  ///< empty for null
/// Returns an integer or floating-point number as a double; `fallback` for null.
double numberOf(const Value& value, double fallback = 0);
std::string textOf(const Value& value, std::string_view fallback = {});
/// Throws a FormatError for keys outside of `known`: a misspelt key would have no effect.
void rejectUnknownKeys(const Value& map, std::initializer_list<std::string_view> known);
