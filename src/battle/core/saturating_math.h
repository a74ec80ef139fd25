#pragma once
#include <concepts>
#include <limits>
#include <type_traits>

#include "platform/value.h"

// Integer arithmetic that stops at the limits of the type. Values from scripts, tables and servers may be
// as large as their type allows.

template <std::integral T>
constexpr T addSaturated(T a, std::type_identity_t<T> b) {
    T result{};
    if (!__builtin_add_overflow(a, b, &result)) return result;
    return b > 0 ? std::numeric_limits<T>::max() : std::numeric_limits<T>::min();
}
/// Adds `more` to `number`, saturated, and returns the result.
template <std::integral T>
constexpr T addTo(T& number, std::type_identity_t<T> more) {
    return number = addSaturated(number, more);
}

/// Returns `mult` times `whole`, rounded toward 0.
inline int32_t scaled(float mult, int64_t whole) { return toInt(mult * static_cast<float>(whole)); }
/// Returns `whole` plus `mult` times `whole`: 0.5 adds half.
inline int32_t increasedBy(int32_t whole, float mult) { return toInt(int64_t{whole} + scaled(mult, whole)); }
