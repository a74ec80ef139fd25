#pragma once
#include <string>
#include <string_view>

#include "platform/value.h"

/// Reads a JSON text: lists, maps in their order, texts, whole numbers as int64 and others as double. `//` comments
/// are allowed. What is no JSON, or is nested deeper than 100 levels, throws a FormatError with `file` and the place.
Value parseJson(std::string_view text, const std::string& file);
/// The text of null, bool, numbers, texts, lists and maps; anything else throws.
std::string toJson(const Value& value, int indent = -1);

/// The member of a map, null where there is none or where `map` is no map.
const Value& memberOf(const Value& map, std::string_view name);
/// The items of a list that was read from JSON, the members of a map; none for null.
const Args& listOf(const Value& list);
const ValueMap& mapOf(const Value& map);
/// Whole and other numbers alike, `otherwise` for null.
double numberOf(const Value& value, double otherwise = 0);
std::string textOf(const Value& value, std::string_view otherwise = {});
